/*
 * Checks the two dialogs and the restore hook against a stubbed fetch, which records each request
 * and answers as the test decides. The camera is replaced by a function through which a test hands
 * over codes itself. What matters in most cases is which requests went out, in which order, and
 * that none went out too early.
 */
import { render, renderHook, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createVault } from "../../../../core/crypto/vaultKeys";
import { dialogStore } from "../../../../core/requests/dialogs";
import { setUnlockedVault } from "../../../../core/storage/vaultHolders";
import { installLocalStorage } from "../../../../testing/browserStorage";
import { LanJoinDialog } from "./LanJoinDialog";
import { LanTransferHostDialog } from "./LanTransferHostDialog";
import { generateLanSecrets, serializePairingCode } from "./pairingCode";
import { useReceivedRestore } from "./ReceivedPortfolio";

/**
 * Mocks are moved above the imports, so what their factories use has to be hoisted with them.
 */
const camera = vi.hoisted(() => ({ read: (_text: string) => {} }));
// Each render stores the current callback, and it stays callable after the camera is gone. That is
// how a test delivers a code too late.
vi.mock("../CodeCamera", () => ({
  CodeCamera: ({ onText }: { onText: (text: string) => void }) => {
    camera.read = onText;
    return null;
  },
}));
vi.mock("../qrImage", () => ({ makeQrImage: async () => "data:," }));

const { token, key } = generateLanSecrets();
const codeText = serializePairingCode({ v: 1, h: "10.0.0.5", p: 49_200, t: token, k: key });
let asked: string[] = [];
/**
 * By default no request is ever answered, which holds a transfer in its working state.
 */
let answer: (request: string) => unknown = () => new Promise(() => {});

beforeEach(() => {
  installLocalStorage();
  asked = [];
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("fetch", async (url: string, { method }: RequestInit) => {
    asked.push(`${method} ${url}`);
    return new Response(JSON.stringify(await answer(`${method} ${url}`)));
  });
});

afterEach(() => {
  setUnlockedVault(null);
  vi.unstubAllGlobals();
});

test("a code in front of the camera is used once, and one that was given up not at all", async () => {
  render(<LanJoinDialog direction="pull" onClose={() => {}} />);
  const scan = () => userEvent.click(screen.getByRole("button", { name: "Scanner le code" }));
  await scan();
  await userEvent.click(screen.getByRole("button", { name: "Annuler" }));
  // The scan was cancelled, so this reading has to be ignored although the callback still exists.
  camera.read(codeText);
  await scan();
  expect(asked).toEqual([]);
  camera.read(codeText);
  // The second reading follows at once, before the dialog has rendered anew; the single request
  // below shows that it was dropped.
  camera.read(codeText);
  expect(await screen.findByText("Transfert en cours…")).toBeVisible();
  expect(asked).toEqual(["GET http://10.0.0.5:49200/transfer"]);
});

test("a text that is no code is refused where it was typed, and nothing is asked", async () => {
  render(<LanJoinDialog direction="push" onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText("Code de l'autre appareil"), "bonjour");
  await userEvent.click(screen.getByRole("button", { name: "Envoyer le portefeuille" }));
  expect(await screen.findByRole("alert")).toHaveTextContent("Ce code n'est pas un transfert KVN");
  expect(screen.getByLabelText("Code de l'autre appareil")).toHaveValue("bonjour");
  expect(asked).toEqual([]);
});

test("a damaged document here is named before a received portfolio replaces it", async () => {
  setUnlockedVault((await createVault("1234")).vault);
  localStorage.setItem("kvn:transactions", "kvnv1:AAAA:AAAA");
  const { result } = renderHook(() => useReceivedRestore());
  // Not awaited, because the restore stops at a question that nobody answers here. The hook's own
  // confirm agrees at once, so the dialog found below comes from another step.
  void result.current.restore({ version: 3, exported: "2026-12-01", scope: "portfolio" });
  await waitFor(() =>
    expect(dialogStore.getState().current).toMatchObject({
      message: expect.stringContaining("journal des transactions"),
    }),
  );
});

test("who closes the dialog while the door opens finds it closed again", async () => {
  // Replaced by the resolver of the POST once that request arrives, so the test decides when the
  // listener opens.
  let open = (_answer: unknown) => {};
  const hosts = [{ address: "10.0.0.5" }];
  answer = (request) =>
    request.startsWith("POST")
      ? new Promise((resolve) => {
          open = resolve;
        })
      : { success: true, hosts };
  const props = { onClose: () => {}, onSwitchToJoin: () => {} };
  const { unmount } = render(<LanTransferHostDialog mode="receive" {...props} />);
  await userEvent.click(screen.getByRole("button", { name: "Recevoir un portefeuille" }));
  // The POST has to be under way before the dialog goes; otherwise open would still be the empty
  // function.
  await waitFor(() => expect(asked).toContain("POST /api/transfer/session"));
  unmount();
  open({ success: true, hosts, port: 49_200, expiresAt: Date.now() + 90_000 });
  // Closing waits its turn behind the opening, so the DELETE goes out only after the POST has been
  // answered, and must be the last request.
  await waitFor(() => expect(asked.at(-1)).toBe("DELETE /api/transfer/session"));
});
