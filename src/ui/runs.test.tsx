/*
 * Runs the hooks for asynchronous work without a screen. Promises are settled by hand or by a fake
 * clock, so that overlapping runs, failures and expiry happen in a fixed order.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { createKeptAnswers, useKeptAnswer } from "./useKeptAnswer";
import { useLatestRun } from "./useLatestRun";
import { useSubmitOnce } from "./useSubmitOnce";

test("only the newest run counts, and none after the screen is gone", () => {
  const { result, unmount } = renderHook(() => useLatestRun());
  // Each call starts a run and returns a check for that run; starting another turns the earlier
  // check false.
  const isFirstLatest = result.current();
  expect(isFirstLatest()).toBe(true);
  const isSecondLatest = result.current();
  expect([isFirstLatest(), isSecondLatest()]).toEqual([false, true]);
  unmount();
  expect(isSecondLatest()).toBe(false);
});

test("a second click while saving does nothing, and a failure frees the button", async () => {
  // Replaced by the `reject` of the newest save, so the test chooses when it fails.
  let fail = (_: Error) => {};
  const save = vi.fn(
    () =>
      new Promise<void>((_, reject) => {
        fail = reject;
      }),
  );
  const { result } = renderHook(() => useSubmitOnce(save));
  let saving: Promise<void> = Promise.resolve();
  // Both calls come before React draws again, so a guard that relied on the drawn `busy` would let
  // the second through.
  act(() => {
    saving = result.current.submit();
    void result.current.submit();
  });
  expect(save).toHaveBeenCalledOnce();
  expect(result.current.busy).toBe(true);

  fail(new Error("disque plein"));
  await act(() => expect(saving).rejects.toThrow("disque plein"));
  expect(result.current.busy).toBe(false);
  act(() => void result.current.submit());
  expect(save).toHaveBeenCalledTimes(2);
});

test("screens share one request and its answer for a while, and a failure is asked again", async () => {
  vi.useFakeTimers();
  try {
    // An answer that isn't final, here "soon", is shown but asked for again by the next screen.
    const answers = createKeptAnswers<string>({ keptMs: 1000, isFinal: (text) => text !== "soon" });
    const load = vi.fn(async () => "first");
    const show = (key: string | null) =>
      renderHook((shown: string | null) => useKeptAnswer(answers, shown, load), {
        initialProps: key,
      });
    const settle = () => act(() => vi.advanceTimersByTimeAsync(0));

    // Two screens share the request for "a"; a null key asks for nothing.
    const [screen] = [show("a"), show("a"), show(null)];
    expect(screen.result.current).toEqual({ data: null, loading: true, error: null });
    await settle();
    expect(show("a").result.current).toEqual({ data: "first", loading: false, error: null });
    expect(load).toHaveBeenCalledTimes(1);

    load.mockRejectedValueOnce(new Error("down"));
    screen.rerender("b");
    await settle();
    // After the failure for "b", the data of "a" stays beside the error.
    expect(screen.result.current).toEqual({ data: "first", loading: false, error: "down" });
    load.mockResolvedValueOnce("soon");
    show("b");
    await settle();
    load.mockResolvedValueOnce("whole");
    const late = show("b");
    await settle();
    expect(late.result.current.data).toBe("whole");

    vi.advanceTimersByTime(1001);
    show("a");
    await settle();
    // One load for "a", three for "b" (failed, "soon", "whole"), and one for "a" again, as 1001 ms
    // exceed `keptMs`.
    expect(load).toHaveBeenCalledTimes(5);
  } finally {
    vi.useRealTimers();
  }
});
