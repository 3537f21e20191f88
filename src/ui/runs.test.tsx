import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useLatestRun } from "./useLatestRun";
import { useSubmitOnce } from "./useSubmitOnce";

test("only the newest run counts, and none after the screen is gone", () => {
  const { result, unmount } = renderHook(() => useLatestRun());
  const isFirstLatest = result.current();
  expect(isFirstLatest()).toBe(true);
  const isSecondLatest = result.current();
  expect([isFirstLatest(), isSecondLatest()]).toEqual([false, true]);
  unmount();
  expect(isSecondLatest()).toBe(false);
});

test("a second click while saving does nothing, and a failure frees the button", async () => {
  let fail = (_: Error) => {};
  const save = vi.fn(
    () =>
      new Promise<void>((_, reject) => {
        fail = reject;
      }),
  );
  const { result } = renderHook(() => useSubmitOnce(save));
  let saving: Promise<void> = Promise.resolve();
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
