/*
 * Renders the card in a memory router against the real stores and checks its session counts, its
 * opening by address and its list of Claude models. openCard returns the router and a user, so
 * that a test can navigate or click after the first render.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { createMemoryRouter, RouterProvider } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../../core/settings/normalize";
import { newsSourceStatsStore } from "../news";
import { DataSourcesCard } from "./DataSourcesCard";

const scrollIntoView = vi.fn();

beforeEach(() => {
  Element.prototype.scrollIntoView = scrollIntoView;
  // The store lives as long as the module, so counts recorded by one test would otherwise show up
  // in the next.
  newsSourceStatsStore.setState({ countsByProvenance: {}, fetchEvents: 0 });
});

function openCard(address = "/parametres") {
  const routes = [{ path: "/parametres", element: <DataSourcesCard /> }];
  const router = createMemoryRouter(routes, { initialEntries: [address] });
  render(<RouterProvider router={router} />);
  return { router, user: userEvent.setup() };
}

const header = () => screen.getByRole("button", { name: /Sources de données/ });
const rowOf = (source: string) => screen.getByText(source).closest("div");

test("the articles gathered since the start are counted for each source, as they come", async () => {
  const { user } = openCard();
  await user.click(header());
  expect(header()).not.toHaveTextContent("article");
  expect(screen.queryByText(/Stats de session/)).toBeNull();
  // The total is 3 + 2 + 1 = 6: "elsewhere" has no row of its own but still counts in the header.
  const counts = { "google-news-fr": 3, "bing-news": 2, elsewhere: 1 };
  act(() => newsSourceStatsStore.getState().recordFetch(counts));
  expect(header()).toHaveTextContent("6 articles cette session");
  expect(screen.getByText(/Stats de session/).parentElement).toHaveTextContent("1 fetch · 6");
  expect(rowOf("Google News RSS")).toHaveTextContent("3 articles");
  expect(rowOf("Bing News RSS")).toHaveTextContent("2 articles");
});

test("an address that names the card opens it, also after the user has closed it", async () => {
  const { router, user } = openCard("/parametres#sources-de-donnees");
  expect(header()).toHaveAttribute("aria-expanded", "true");
  // The scroll waits on a 100 ms timer, hence waitFor instead of a direct check.
  await waitFor(() => expect(scrollIntoView).toHaveBeenCalled());
  await user.click(header());
  expect(header()).toHaveAttribute("aria-expanded", "false");
  // The hash is the same as before; the added query is what makes the address differ and the
  // card's effect run again.
  await act(() => router.navigate("/parametres?tab=about#sources-de-donnees"));
  expect(header()).toHaveAttribute("aria-expanded", "true");
});

test.each([
  ["anthropic", 3],
  ["ollama", 0],
])("with %s the card lists %i models of Claude", async (aiProvider, count) => {
  portfolioStore.setState({ settings: { ...DEFAULT_SETTINGS, aiProvider } });
  const { user } = openCard();
  await user.click(header());
  expect(screen.queryAllByText(/Claude (Haiku|Sonnet|Opus) 5\.5/)).toHaveLength(count);
});
