/*
 * Runs a sector analysis through the rendered section, with a relay that refuses everything, and
 * checks what was sent. The instrument on show isn't held, while another of its sector is.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { expect, test, vi } from "vitest";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../../core/settings/normalize";
import { relay } from "../../../platform/relayClient";
import { position, valuedPosition } from "../../../testing/positions";
import { SectorAnalysisSection } from "./SectorAnalysisSection";

test("a sector's analysis covers the security on show beside those held, with news of the sector's name", async () => {
  // The refusal also meets the first request, the one without positions, so the test shows that
  // the analysis is still asked for after it.
  const post = vi.spyOn(relay, "post").mockResolvedValue({ success: false, error: "quota" });
  vi.spyOn(console, "error").mockReturnValue();
  portfolioStore.setState({
    settings: { ...DEFAULT_SETTINGS, apiKeys: { gemini: "key" } },
    positions: [position({ ticker: "NEM", secteur: "or" })],
  });
  const shown = valuedPosition({ ticker: "GFI", secteur: "or" });
  const news = { articles: [], loading: false, fetchedAt: undefined, refresh: () => {} };
  render(<SectorAnalysisSection line={shown} news={news} />, { wrapper: MemoryRouter });
  await userEvent.click(screen.getByRole("button", { name: /lancer/i }));
  await screen.findByText(/quota/);
  // Matching an array demands exactly these two requests in this order, while further fields in a
  // body are ignored. GFI comes first because it isn't held.
  expect(post.mock.calls.map(([, body]) => body)).toMatchObject([
    { secteurLabel: "Or" },
    { secteurLabel: "Or", positions: [{ ticker: "GFI" }, { ticker: "NEM" }] },
  ]);
});
