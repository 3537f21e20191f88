/*
 * Runs restoreWithSafety against the real stores, with a fake localStorage, a stubbed page reload
 * and a mocked saveFile. Each test starts from a device that holds the single position OWN and
 * offers it a backup with NEW and NEW2, so the stored tickers tell whether the restore took place.
 * The cases cover refusals, a failed safety copy, damaged content, a failed write and a restore
 * out of the demonstration.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { saveFile } from "../../core/files/saveFile";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { dialogStore } from "../../core/requests/dialogs";
import { storage } from "../../core/storage/storage";
import { type FakeLocalStorage, installLocalStorage } from "../../testing/browserStorage";
import { restoreWithSafety } from "./restoreFlow";

vi.mock("../../core/files/saveFile", () => ({ saveFile: vi.fn() }));

const own = { positions: [{ ticker: "OWN" }], accounts: [], isDemoMode: false };
const backup = {
  version: 3,
  exported: "2026-05-10T08:00:00.000Z",
  scope: "portfolio",
  portfolio: { positions: [{ ticker: "NEW" }, { ticker: "NEW2" }] },
};

let local: FakeLocalStorage;
const reload = vi.fn();

beforeEach(async () => {
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockImplementation(() => {});
  }
  vi.stubGlobal("location", { reload });
  // The same mock serves all tests, so calls counted in an earlier one must go.
  reload.mockClear();
  // "native-saved" also spares the tests the one-second wait that follows a "web-download".
  vi.mocked(saveFile).mockReset().mockResolvedValue({ kind: "native-saved", filename: "copy" });
  local = installLocalStorage();
  local.setItem("kvn:portfolio", JSON.stringify(own));
  local.setItem("kvn:settings", JSON.stringify({ autoUpdateAuLancement: false }));
});

const storedTickers = () =>
  JSON.parse(local.getItem("kvn:portfolio") ?? "{}").positions.map(
    ({ ticker }: { ticker: string }) => ticker,
  );

/** Answers the questions that come up, and gives their titles. */
function answer(...answers: boolean[]): string[] {
  // Filled while the restore runs, so the caller reads it only after awaiting the outcome. The
  // call itself must come before the restore, or the first question would be missed.
  const titles: string[] = [];
  const stop = dialogStore.subscribe(({ current, _resolveConfirm }) => {
    if (!current || titles.length === answers.length) return;
    titles.push(current.title);
    // Unsubscribes before the last answer is given, so that a later question is not answered by
    // this listener.
    if (titles.length === answers.length) stop();
    _resolveConfirm(current.id, answers[titles.length - 1] ?? false);
  });
  return titles;
}

test("a refusal, a failed copy that stops, and a foreign file change nothing", async () => {
  answer(false);
  expect(await restoreWithSafety(backup)).toEqual({ status: "cancelled" });

  vi.mocked(saveFile).mockRejectedValue(new Error("plus de place"));
  // Yes to the restore, then no to going on without the copy, which the rejected save brings up.
  const titles = answer(true, false);
  expect(await restoreWithSafety(backup)).toEqual({ status: "cancelled" });
  expect(titles).toEqual(["Restaurer cette sauvegarde ?", "Restaurer sans copie de sécurité ?"]);

  // Needs no prepared answers: the version is refused in validation, before any question.
  const newer = await restoreWithSafety({ ...backup, version: 4 });
  expect(newer).toMatchObject({ status: "failed", message: expect.stringContaining('"4"') });
  expect(storedTickers()).toEqual(["OWN"]);
  expect(reload).not.toHaveBeenCalled();
});

test("without the copy that it requires, a restore fails and asks nothing", async () => {
  vi.mocked(saveFile).mockRejectedValue(new Error("plus de place"));
  // With confirm given, a dialog could only come from the failed copy. "required" throws there
  // instead of asking, and the reason becomes the message.
  const options = { confirm: async () => true, safetyCopy: "required" } as const;
  const outcome = await restoreWithSafety(backup, options);
  expect(outcome).toEqual({ status: "failed", message: "plus de place" });
  expect(dialogStore.getState().current).toBeNull();
  expect(storedTickers()).toEqual(["OWN"]);
});

test("half a portfolio is refused, and unreadable records are told before", async () => {
  // A journal that isn't a list fails the whole backup, so the user isn't even asked.
  const damaged = { ...backup, transactions: { id: "1" } };
  const confirm = vi.fn(async () => false);
  expect(await restoreWithSafety(damaged, { confirm })).toMatchObject({
    status: "failed",
    message: expect.stringContaining('"transactions" invalide'),
  });
  expect(confirm).not.toHaveBeenCalled();
  // One unreadable thing in each of five documents makes the 5 expected below. "usage" has the
  // wrong form altogether and counts as one. Such records don't block the restore, they are only
  // announced.
  const records = {
    portfolio: { positions: [{ ticker: "A", nom: "A", quantite: null }] },
    transactions: [{ id: "without a date" }],
    liabilities: [3],
    reconciliation: { months: ["x"] },
    usage: "x",
  };
  await restoreWithSafety({ ...backup, scope: "full", ...records }, { confirm });
  expect(confirm).toHaveBeenCalledWith(expect.objectContaining({ unusable: 5 }));
});

test("a failed restore lets the other writes go on", async () => {
  // Storage fills up only once the copy is saved, so the failure falls on the write of the
  // restored documents, when other writes are already being held.
  vi.mocked(saveFile).mockImplementation(async () => {
    local.isFull = true;
    return { kind: "native-saved", filename: "copy" };
  });
  const confirm = async () => true;
  const outcome = await restoreWithSafety(backup, { confirm });
  expect(outcome).toEqual({ status: "failed", message: expect.stringMatching(/plein/) });
  local.isFull = false;
  // Goes through only if the failed restore has released its hold on writes.
  await storage.save("thematic_history", [1]);
  expect(await storage.load("thematic_history")).toEqual([1]);
});

test("in the demonstration the copy holds the user's own data, and the backup survives the next start", async () => {
  // Loads OWN and then sets it aside for the demonstration's data, which takes its place in
  // storage.
  await portfolioStore.getState().init();
  await portfolioStore.getState().enterDemoMode();
  expect(storedTickers()).not.toContain("OWN");

  const outcome = await restoreWithSafety(backup, { confirm: async () => true });
  // What the running page still wants to write is of the replaced data.
  void portfolioStore.getState().setLiquidites("PEA", 1);
  // Leaves the late write time to reach storage if it weren't held. The tickers checked below
  // would then no longer be those of the backup.
  await new Promise((resolve) => setTimeout(resolve, 20));

  expect(outcome).toEqual({ status: "restored" });
  expect(reload).toHaveBeenCalledOnce();
  const [copy] = vi.mocked(saveFile).mock.calls[0] ?? [];
  // The demonstration is left before the copy is made, so the copy holds OWN and not the
  // demonstration's positions.
  expect(JSON.parse(String(copy)).portfolio.positions).toMatchObject([{ ticker: "OWN" }]);
  expect(storedTickers()).toEqual(["NEW", "NEW2"]);
  // Data still kept aside would be put back at the next start, over the restored portfolio.
  expect(local.getItem("kvn:pre_demo_backup")).toBeNull();
});
