/*
 * Runs the update hook with a mocked relay but real settings and check state, to see when it asks,
 * what it offers and what it remembers. Each test puts the settings in place, mounts the hook
 * through startCheck and reads the update from its result. The check state lies in localStorage,
 * so a second startCheck within a test meets the attempt or the dismissal of the first.
 */
import { act, renderHook } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { DOWNLOAD_PAGES } from "../../platform/product";
import { relay } from "../../platform/relayClient";
import { readUpdateCheckState, writeUpdateCheckState } from "./checkState";
import { useUpdateCheck } from "./useUpdateCheck";

const request = vi.spyOn(relay, "get");

function setSettings(updateCheckOptOut: boolean, _settingsLoaded = true): void {
  const settings = { ...DEFAULT_SETTINGS, updateCheckOptOut };
  act(() => portfolioStore.setState({ settings, _settingsLoaded }));
}

async function startCheck() {
  const { result } = renderHook(useUpdateCheck);
  await act(async () => {}); // the answer arrives
  return result;
}

beforeEach(() => {
  localStorage.clear();
  // The version is so high that it counts as newer than the running one.
  request.mockReset().mockResolvedValue({ version: "v99.1.0" });
});

test("nothing is asked before the settings allow it, and then once a day", async () => {
  setSettings(false, false);
  const result = await startCheck();
  expect(request).not.toHaveBeenCalled();
  await act(async () => setSettings(false));
  expect(result.current.update?.version).toBe("99.1.0");
  setSettings(true);
  expect(result.current.update).toBeNull();
  await act(async () => setSettings(false));
  await startCheck();
  // Opting in again and mounting a second hook both run the effect anew, but the stored time of
  // the first check holds them back.
  expect(request).toHaveBeenCalledTimes(1);
});

test("the link speaks the language of the settings, which the interface takes up a little later", async () => {
  const settings = { ...DEFAULT_SETTINGS, langue: "en" as const };
  portfolioStore.setState({ settings, _settingsLoaded: true });
  expect((await startCheck()).current.update?.notesUrl).toBe(DOWNLOAD_PAGES.en);
});

test("a failed check counts as the day's one", async () => {
  setSettings(false);
  request.mockRejectedValue(new Error("offline"));
  expect((await startCheck()).current.update).toBeNull();
  expect(Date.now() - readUpdateCheckState().lastCheckAt).toBeLessThan(10_000);
});

test("a dismissed version never comes back, a later one does", async () => {
  setSettings(false);
  const result = await startCheck();
  act(() => result.current.dismiss());
  expect(result.current.update).toBeNull();
  // Only the time is reset. The dismissed version stays stored, so the next hook does ask again
  // and still withholds 99.1.0.
  writeUpdateCheckState({ lastCheckAt: 0 });
  expect((await startCheck()).current.update).toBeNull();
  writeUpdateCheckState({ lastCheckAt: 0 });
  request.mockResolvedValue({ version: "99.1.1" });
  expect((await startCheck()).current.update?.version).toBe("99.1.1");
});
