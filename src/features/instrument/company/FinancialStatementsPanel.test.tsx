/*
 * Checks that the period and source switches of the statements panel still work after a failed and
 * after an empty answer. The mocked fetch fails, answers empty, fails and answers empty again, and
 * each step uses up the next answer, so the order of the clicks matters.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { fetchFinancials } from "../../../core/market/marketData";
import { FinancialStatementsPanel } from "./FinancialStatementsPanel";

// Vitest hoists this above the imports, so the panel gets the mock too.
vi.mock("../../../core/market/marketData", () => ({ fetchFinancials: vi.fn() }));

/**
 * Three empty lists lead to the message that nothing is published. Two sources are needed, or the
 * source switch wouldn't appear.
 */
const published = {
  ticker: "AI.PA",
  resultat: [],
  bilan: [],
  tresorerie: [],
  devise: "EUR",
  source: "yahoo",
  sourcesDisponibles: ["yahoo", "edgar"],
};

test("after a failed or an empty answer the other period and source can still be chosen", async () => {
  const asked = vi.mocked(fetchFinancials);
  asked.mockRejectedValueOnce(new Error("timeout")).mockResolvedValueOnce(published);
  asked.mockRejectedValueOnce(new Error("timeout")).mockResolvedValueOnce(published);
  render(<FinancialStatementsPanel ticker="AI.PA" />);
  expect(await screen.findByText(/n'ont pas pu être récupérés/)).toBeVisible();
  await userEvent.click(screen.getByRole("radio", { name: "Trimestriel" }));
  expect(await screen.findByText(/Aucun état financier publié/)).toBeVisible();
  await userEvent.click(screen.getByTestId("financials-source-edgar"));
  expect(await screen.findByText(/n'ont pas pu être récupérés/)).toBeVisible();
  // This button is still there because the data of the earlier answer outlive the failure.
  await userEvent.click(screen.getByTestId("financials-source-yahoo"));
  expect(await screen.findByText(/Aucun état financier publié/)).toBeVisible();
  // The period stays "quarterly" while the source changes, and there is no fifth request.
  expect(asked.mock.calls.map(([, period, source]) => [period, source])).toEqual([
    ["annual", "auto"],
    ["quarterly", "auto"],
    ["quarterly", "edgar"],
    ["quarterly", "yahoo"],
  ]);
});
