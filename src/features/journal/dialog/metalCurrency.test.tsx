/*
 * Runs the security-choice hook on its own and checks which currency a picked search result puts
 * into the form.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useSecurityChoice } from "./useSecurityChoice";

vi.mock("../../../core/market/marketData", () => ({
  // Answers USD for both tickers, so the EUR expected for XAU.GRAM can't come from this lookup.
  fetchTickerInfo: async (ticker: string) => ({ ticker, nom: null, devise: "USD", type: "ACTION" }),
}));

test.each([
  ["XAU.GRAM", "EUR"],
  ["NVDA", "USD"],
])("%s found by the search is paid in %s", async (ticker, currency) => {
  const change = vi.fn();
  const { result } = renderHook(() => useSecurityChoice(change, () => {}));
  await act(() =>
    result.current.pick({ ticker, nom: ticker, exchange: "", type: null, industry: null }),
  );
  expect(change).toHaveBeenLastCalledWith(expect.objectContaining({ deviseInstrument: currency }));
});
