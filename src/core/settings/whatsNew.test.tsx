/*
 * Plays starts of the program against an emptied local storage and reads the announcement through
 * the mounted hook, which follows changes by event.
 */
import { act, renderHook } from "@testing-library/react";
import { beforeEach, expect, it } from "vitest";
import { APP_VERSION } from "../../platform/product";
import { clearWhatsNewFlag, markVersionLaunched, useHasUnseenChanges } from "./whatsNew";

beforeEach(() => localStorage.clear());

it("announces nothing on a new device", () => {
  expect(markVersionLaunched(false)).toBe(false);
  expect(renderHook(useHasUnseenChanges).result.current).toBe(false);
});

it("announces an update once, until the news are read", () => {
  const { result } = renderHook(useHasUnseenChanges);
  // A first start that only records 4.2.0; the next one runs under APP_VERSION and so counts as an
  // update.
  markVersionLaunched(false, "4.2.0");
  act(() => void markVersionLaunched(true));
  expect(result.current).toBe(true);
  act(clearWhatsNewFlag);
  expect(result.current).toBe(false);
  expect(markVersionLaunched(true)).toBe(false);
});

it("counts a device with settings and no version as updated", () => {
  expect(markVersionLaunched(true, APP_VERSION)).toBe(true);
});
