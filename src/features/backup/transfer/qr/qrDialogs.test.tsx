/*
 * Runs the export and import dialogs against the real encryption and chunking, and checks the
 * texts for camera failures. Pictures and camera are mocked: an image's source carries the text of
 * its code, and the code reader only records its arguments, through which the tests feed texts to
 * the dialog. Buttons and messages are found by their French wording.
 */
import { act, fireEvent, render, screen, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { bytesToBase64 } from "../../../../core/crypto/base64";
import { portfolioStore } from "../../../../core/portfolio/portfolioStore";
import { dialogStore } from "../../../../core/requests/dialogs";
import { storage } from "../../../../core/storage/storage";
import { position } from "../../../../testing/positions";
import { startCodeReader } from "../codeReader";
import { cameraErrorMessage } from "./cameraErrorMessage";
import { QrExportDialog } from "./QrExportDialog";
import { QrImportDialog } from "./QrImportDialog";
import { encryptAndChunk } from "./qrPayload";

// A page without a screen draws no picture and has no camera: the texts go straight across.
vi.mock("../qrImage", () => ({ makeQrImage: async (text: string) => `data:,${text}` }));
// Resolves at once, so the dialog takes the camera as running; the spy keeps the callback and the
// signal for startCamera.
vi.mock("../codeReader", () => ({ startCodeReader: vi.fn(async () => {}), refocus: vi.fn() }));

// The import test expects an empty device, so nothing saved by an earlier test may remain.
beforeEach(() => localStorage.clear());
// Done here and not at the end of a test, so that a failure midway doesn't leave fake timers or
// the demo mode to the next.
afterEach(() => {
  vi.useRealTimers();
  portfolioStore.setState({ isDemoMode: false });
});

const click = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
const shownCode = () => screen.getByRole("img", { name: /^QR code/ }).getAttribute("src") ?? "";

/** Holds texts in front of the running camera. */
async function startCamera() {
  click("Démarrer la caméra");
  // Texts handed over before the scanning state would be dropped.
  await screen.findByText(/En attente du 1er QR/);
  // The latest call belongs to the camera just started, even when an earlier one was cancelled in
  // the same test.
  const [, onText, signal] = vi.mocked(startCodeReader).mock.lastCall ?? [];
  return {
    show: (...texts: string[]) =>
      act(() => {
        for (const text of texts) onText?.(text);
      }),
    signal,
  };
}

function decryptWith(pin: string) {
  fireEvent.change(screen.getByLabelText(/saisissez maintenant le PIN/), {
    target: { value: pin },
  });
  click("Déchiffrer");
}

test("codes turn until they are paused, and a new PIN makes them useless", async () => {
  // Figures that differ from line to line compress badly, so the backup takes several codes and
  // the controls appear.
  const positions = Array.from({ length: 40 }, (_, index) =>
    position({ ticker: `T${index * 7919}`, quantite: (index + 1) ** 3, prixRevient: index ** 5 }),
  );
  await storage.save("portfolio", { positions });
  render(<QrExportDialog onClose={() => {}} />);
  click("Générer un PIN");
  click("Générer les QR");
  await screen.findByText("Contient 40 positions (snapshot, sans transactions)");
  click("Pause");
  click("Aller au QR 1");
  // Only now, while paused: generating the codes was awaited on real timers, and resuming starts
  // the rotation on the fake clock.
  vi.useFakeTimers();
  click("Reprendre");
  const total = screen.getAllByRole("button", { name: /^Aller au QR/ }).length;
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));
  expect(shownCode()).toContain(`KVNv3:M:${total}:00:`);
  wait(2500);
  expect(shownCode()).toContain(`KVNv3:M:${total}:01:`);
  fireEvent.click(screen.getByRole("radio", { name: "Lente" }));
  // One millisecond short of the slow turn, so the code must not have changed yet.
  wait(3999);
  expect(shownCode()).toContain(`:01:`);
  // With 5 codes this waits 12001 ms: the first millisecond completes the turn to code 2, the
  // other three turns lead over 3 and 4 back to 0.
  wait(1 + 4000 * (total - 2));
  expect(shownCode()).toContain(`:00:`);
  click("Pause");
  wait(60_000);
  expect(shownCode()).toContain(`:00:`);
  click("Régénérer le PIN");
  expect(screen.queryByRole("img", { name: /^QR code/ })).toBeNull();
});

test("the demonstration shows no codes", async () => {
  portfolioStore.setState({ isDemoMode: true });
  render(<QrExportDialog onClose={() => {}} />);
  click("Générer un PIN");
  click("Générer les QR");
  // A request to the user is raised instead of codes, and the button must come back ready for use.
  expect(dialogStore.getState().current).not.toBeNull();
  expect(await screen.findByRole("button", { name: "Générer les QR" })).toBeEnabled();
});

test("codes are read in any order; what comes too late is dropped", async () => {
  // Random bytes don't compress: these 1200 become 1600 characters of base64, enough to need more
  // than one code.
  const notes = bytesToBase64(crypto.getRandomValues(new Uint8Array(1200)));
  const portfolio = {
    positions: [position({ notes })],
  };
  const backup = { version: 3, exported: "2026-05-10T08:00:00Z", scope: "portfolio", portfolio };
  const texts = await encryptAndChunk(JSON.stringify(backup), "012345");
  const [first = "", ...others] = texts;
  render(<QrImportDialog onClose={() => {}} onImportSuccess={() => {}} />);
  const left = await startCamera();
  // The web address comes first and must not count: one code is read, not two.
  left.show("https://example.org", first);
  expect(screen.getByRole("status")).toHaveTextContent(`1 / ${texts.length} QR scannés`);
  click("Annuler");
  expect(left.signal?.aborted).toBe(true);
  // The cancelled camera's callback can still be called; in the idle state its texts change
  // nothing.
  left.show(...others);
  expect(screen.getByRole("button", { name: "Démarrer la caméra" })).toBeVisible();

  const { show, signal } = await startCamera();
  // Reversed, then all once more: neither the order nor the repeats may alter the count.
  show(...others.toReversed(), ...others);
  expect(within(screen.getByRole("list")).getAllByTitle(/reçu$/)).toHaveLength(others.length);
  // The first text completes the series, so the one after it meets a state that no longer scans.
  show(first, "KVNv3:M:2:00:late");
  expect(signal?.aborted).toBe(true);
  // The space is dropped, which leaves six digits: enough to submit, but not the PIN 012345.
  decryptWith("54 3210");
  expect(await screen.findByRole("alert")).toHaveTextContent("PIN incorrect ou QR corrompu.");

  click("Réessayer");
  const again = await startCamera();
  // The error dropped the chunks, so every code has to be shown again.
  again.show(...texts);
  // The seventh digit is cut off, which leaves the right PIN.
  decryptWith("0123456");
  expect(await screen.findByText("Cet appareil est vide", { exact: false })).toBeVisible();
  expect(screen.getByRole("dialog")).toHaveTextContent("Positions : 1");
  expect(screen.getByRole("button", { name: "Confirmer l'import" })).toBeEnabled();
});

// Written as String(error) gives them, name first. The third fits by its "https" whatever the
// case; the last fits no cause, so its own text is shown as the detail.
test.each([
  ["NotAllowedError: Permission denied", "Permission caméra refusée"],
  ["NotFoundError: Requested device not found", "Aucune caméra détectée"],
  ["SecurityError: only over HTTPS", "refusé hors HTTPS"],
  ["NotReadableError: in use", "Détail : NotReadableError: in use"],
])("the camera's failure %s is explained", (failure, text) => {
  expect(cameraErrorMessage(failure)).toContain(text);
});
