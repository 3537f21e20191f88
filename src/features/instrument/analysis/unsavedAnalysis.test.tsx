/*
 * Checks for both kinds of analysis that a failed save doesn't cost the user the result: the text
 * must appear together with an alert that gives the reason. The relay and the storage are replaced
 * by spies, while the sections and stores are the real ones.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { expect, test, vi } from "vitest";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../../core/settings/normalize";
import { storage } from "../../../core/storage/storage";
import { relay } from "../../../platform/relayClient";
import { valuedPosition } from "../../../testing/positions";
import { DeepAnalysisSection } from "./DeepAnalysisSection";
import { SectorAnalysisSection } from "./SectorAnalysisSection";

const news = { articles: [], loading: false, fetchedAt: undefined, refresh: () => {} };
/**
 * Keeps the helper's default ticker, which the sector case relies on: its answer speaks of TTE.PA,
 * and the section shows only the entry that matches its line.
 */
const line = valuedPosition({ secteur: "energie" });

test.each([
  {
    kind: "share",
    section: <DeepAnalysisSection line={line} news={news} isFund={false} />,
    analyse: { synthese: "Paid for", verdict: "hold" },
  },
  {
    kind: "sector",
    section: <SectorAnalysisSection line={line} news={news} />,
    analyse: { analyses: [{ ticker: "TTE.PA", signal: "hold", justification: "Paid for" }] },
  },
])("a $kind's paid analysis that couldn't be saved is shown, and says so", async (sent) => {
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(relay, "get").mockResolvedValue({ articles: [] });
  // One answer serves every post, so it carries both an empty list of articles and the analysis.
  vi.spyOn(relay, "post").mockResolvedValue({ success: true, articles: [], analyse: sent.analyse });
  portfolioStore.setState({ settings: { ...DEFAULT_SETTINGS, apiKeys: { gemini: "key" } } });
  render(<MemoryRouter>{sent.section}</MemoryRouter>);
  // Storage starts to fail only after the section is rendered, so that the write of the run is
  // what meets the error.
  vi.spyOn(storage, "change").mockRejectedValue(new Error("disque plein"));
  await userEvent.click(screen.getByRole("button", { name: /lancer/i }));
  expect(await screen.findByText(/Paid for/)).toBeVisible();
  expect(screen.getByRole("alert")).toHaveTextContent(/n'a pas pu être enregistré.*disque plein/);
});
