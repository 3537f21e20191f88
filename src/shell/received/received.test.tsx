/*
 * Follows a file from the platform to its end: the receivers put it into pendingFileStore, and
 * PendingFileHandler takes it out for a restore or for the broker import. The restore itself is
 * mocked, so the tests see only whether and with what it was called, while detection, decryption
 * and dialogs are the real ones. The first three tests set the store directly and render the
 * handler. The last two call the receivers without it, so the file stays pending and can be looked
 * at.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { encryptBackup } from "../../core/crypto/pinContainer";
import { restoreWithSafety } from "../../features/backup/restoreFlow";
import { brokerImportStore } from "../../features/requests/openers";
import { vaultStore } from "../../features/vault/vaultStore";
import type { DesktopBridge } from "../../platform/desktopBridge";
import type { ReceivedIntent } from "../../platform/nativeBridge";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { PendingFileHandler } from "./PendingFileHandler";
import { pendingFileStore } from "./pendingFile";
import { desktopFileOpen, receiveIntent } from "./receivers";

vi.mock("../../features/backup/restoreFlow", () => ({ restoreWithSafety: vi.fn() }));

const backup = { version: 3, exported: "2026-05-10T08:00:00.000Z", scope: "portfolio" };
/**
 * The actions can be taken out once: they go through the store's own set, and no setState here
 * replaces them.
 */
const { setPendingFile, clear } = pendingFileStore.getState();
const pendingFile = () => pendingFileStore.getState().pendingFile;
const jsonFile = (content: unknown) => new File([JSON.stringify(content)], "kvn.kvnbackup");

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The reset also forgets the calls of the test before, on which the counts below depend.
  vi.mocked(restoreWithSafety).mockReset().mockResolvedValue({ status: "cancelled" });
  vaultStore.setState({ status: "no-vault" });
  // The identity of the last received intent is kept here. Left over, it would make the same
  // intent count as handled already.
  sessionStorage.clear();
  clear();
});

afterEach(() => {
  vi.unstubAllGlobals();
});

function renderHandler() {
  render(
    <>
      <DialogHost />
      <PendingFileHandler />
    </>,
  );
}

test("a backup waits for the vault to open and is handled once, however often it locks", async () => {
  let settle = (_: { status: "cancelled" }) => {};
  // The restore stays unfinished until settle is called, so the file is still pending while the
  // vault locks and unlocks around it.
  vi.mocked(restoreWithSafety).mockReturnValue(
    new Promise((resolve) => {
      settle = resolve;
    }),
  );
  vaultStore.setState({ status: "locked" });
  renderHandler();
  act(() => setPendingFile(jsonFile(backup)));
  // Nothing signals that a call did not happen, so the test gives the effect and the lazy import
  // 20 ms in which to go wrong.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(restoreWithSafety).not.toHaveBeenCalled();

  for (const status of ["unlocked", "locked", "unlocked"] as const) {
    act(() => vaultStore.setState({ status }));
    // From the second round on this passes at once, as the first call still counts. A repeated
    // restore is caught by the count at the end.
    await waitFor(() => expect(restoreWithSafety).toHaveBeenCalledWith(backup));
  }
  await act(async () => settle({ status: "cancelled" }));
  await waitFor(() => expect(pendingFile()).toBeNull());
  expect(restoreWithSafety).toHaveBeenCalledOnce();
});

test("an encrypted backup asks for its code; a wrong one and a failed restore are told", async () => {
  const file = jsonFile(await encryptBackup(JSON.stringify(backup), "123456"));
  vi.mocked(restoreWithSafety).mockResolvedValue({ status: "failed", message: "plus de place" });
  renderHandler();
  for (const [pin, message] of [
    ["000000", /PIN incorrect/],
    ["123456", /plus de place/],
  ] as const) {
    // The same File object is set in both rounds. That works because the store was cleared in
    // between, which made the handler forget it.
    act(() => setPendingFile(file));
    await userEvent.type(await screen.findByLabelText("Code PIN"), `${pin}{Enter}`);
    expect(await screen.findByText(message, {}, { timeout: 5_000 })).toBeVisible();
    await userEvent.click(screen.getByRole("button", { name: "OK" }));
    await waitFor(() => expect(pendingFile()).toBeNull());
  }
  // Two rounds but one restore: the wrong PIN fails in the decryption, before restoreWithSafety is
  // reached.
  expect(restoreWithSafety).toHaveBeenCalledOnce();
});

test("a broker's file goes to the import, and a newer one takes its place there", async () => {
  renderHandler();
  for (const name of ["releve.csv", "autre.csv"]) {
    const file = new File(["date;montant"], name);
    act(() => setPendingFile(file));
    await waitFor(() => expect(brokerImportStore.getState().shown).toEqual({ file }));
    await waitFor(() => expect(pendingFile()).toBeNull());
  }
});

test("on the desktop an opened file is received, and an unreadable one only noted", async () => {
  let open: Parameters<NonNullable<DesktopBridge["onOpenedFile"]>>[0] = () => {};
  vi.stubGlobal("kvnDesktop", {
    onOpenedFile: (callback: typeof open) => {
      open = callback;
    },
  });
  desktopFileOpen();
  // The empty name makes the receiver fall back to its default file name.
  open({ name: "", dataBase64: btoa("{}") });
  const received = pendingFile();
  expect(received?.name).toBe("sauvegarde.kvnbackup");
  expect(await received?.text()).toBe("{}");
  // The decoding throws inside the receiver, which warns and leaves the store alone, so the file
  // received before is still the pending one.
  open({ name: "x", dataBase64: "no base64!" });
  expect(pendingFile()).toBe(received);
});

test("a shared file is received once, until the user shares it anew", async () => {
  const intent: ReceivedIntent = { url: "file:///cache/relev%C3%A9.csv", type: "text/csv" };
  const readFile = vi.fn(async (_: { path: string }) => ({ data: "data:text/csv;base64,YTti" }));
  vi.stubGlobal("kvnNative", {
    intents: { checkReceived: async () => intent },
    files: { readFile },
  });
  // The second call starts while the first still awaits checkReceived and returns at the
  // isReceiving flag, so the file is read once.
  await Promise.all([receiveIntent(), receiveIntent({ isAnnounced: true })]);
  // The path is passed on decoded: %C3%A9 in the URL has become é.
  expect(readFile).toHaveBeenCalledExactlyOnceWith({ path: "file:///cache/relevé.csv" });
  expect(pendingFile()).toMatchObject({ name: "import", type: "text/csv" });
  expect(await pendingFile()?.text()).toBe("a;b");

  // Although announced, it is ignored: the identity is the stored one and the file from it still
  // waits.
  await receiveIntent({ isAnnounced: true }); // the event of the same sharing
  clear();
  // Nothing waits any more, but without an announcement the known identity is enough to ignore it.
  await receiveIntent(); // the user comes back from another application
  expect(readFile).toHaveBeenCalledOnce();
  // Announced, and with nothing pending, the same intent counts as a new sharing and is read a
  // second time.
  await receiveIntent({ isAnnounced: true });
  expect(readFile).toHaveBeenCalledTimes(2);
});
