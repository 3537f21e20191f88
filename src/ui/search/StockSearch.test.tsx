/*
 * Drives the search box with a mocked market search and a fake clock, so that the pause after
 * typing and the order of answers are exact. The helpers build rows and read the list through its
 * roles, as assistive technology would. The last tests render the advice for empty results and the
 * market chip by themselves, without any search.
 */
import { act, fireEvent, render, screen, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { searchTickers } from "../../core/market/marketData";
import type { SearchResult, SearchRewrite } from "../../core/market/records";
import { MarketFlag } from "./MarketFlag";
import { StockSearch } from "./StockSearch";
import { StockSearchNoResults } from "./StockSearchNoResults";

// Vitest lifts this above the imports, so the components receive the mock as well.
vi.mock("../../core/market/marketData", () => ({ searchTickers: vi.fn() }));
const searchMock = vi.mocked(searchTickers);

/**
 * The name starts with "Name" because `tickers` cuts the text of an option there.
 */
const row = (ticker: string, exchange: string | null = null): SearchResult => ({
  ticker,
  exchange,
  nom: `Name of ${ticker}`,
  type: "EQUITY",
  industry: null,
});
const answer = (results: SearchResult[], rewrites: SearchRewrite[] = []) => ({
  results,
  rewrites,
  query: "",
});

beforeEach(() => {
  vi.useFakeTimers();
  // Also drops answers queued with `Once` that a test didn't use up, which would otherwise go to
  // the next one.
  searchMock.mockReset();
});

afterEach(() => vi.useRealTimers());

const box = () => screen.getByRole("combobox");
/**
 * Gives what stands before "Name"; a row with a name of its own comes back whole.
 */
const tickers = () =>
  screen.queryAllByRole("option").map((option) => option.textContent?.split("Name")[0]);
/**
 * Throws unless exactly one option is selected.
 */
const chosen = () => screen.getByRole("option", { selected: true }).textContent;

/**
 * Puts the whole text in at once, then lets `restMs` pass. 300 ms are enough for a search to
 * start, 200 aren't. The asynchronous advance also lets the mock's promises settle.
 */
async function type(text: string, restMs = 300) {
  fireEvent.change(box(), { target: { value: text } });
  await act(() => vi.advanceTimersByTimeAsync(restMs));
}

test("asks once typing rests, and drops an answer to an older query", async () => {
  // Holds the pending searches by query, to be answered out of order.
  const answers: Record<string, (rows: SearchResult[]) => void> = {};
  searchMock.mockImplementation(
    (query) =>
      new Promise((resolve) => {
        answers[query] = (rows) => resolve(answer(rows));
      }),
  );
  render(<StockSearch onSelect={() => {}} />);
  await type("a");
  await type("ai", 200);
  await type("air");
  // "a" rested long enough but is a single letter, and "ai" was replaced after 200 ms; neither is
  // asked for.
  expect(searchMock.mock.calls).toEqual([["air"]]);
  await type("airb");
  await act(async () => answers.airb?.([row("AIR.PA")]));
  // The answer to "air" comes after that to "airb" and must not overwrite it.
  await act(async () => answers.air?.([row("OLD")]));
  expect(tickers()).toEqual(["AIR.PA"]);
  // Back to one letter, the list closes although rows had been found.
  await type("a");
  expect(box()).toHaveAttribute("aria-expanded", "false");
});

test("the keys move over the rows and choose one", async () => {
  searchMock.mockResolvedValue(answer([row("A"), row("B.DE"), row("C.PA"), row("BTC-USD")]));
  const onSelect = vi.fn();
  render(<StockSearch onSelect={onSelect} preferPEA />);
  // A change event doesn't move the focus; without this the check that choosing gives it up would
  // prove nothing.
  box().focus();
  await type("abc");
  // `preferPEA` reorders the answer: Paris first, then the other European listing, then the rest.
  expect(tickers()).toEqual(["C.PA", "B.DE", "A", "BTC-USD"]);
  const press = (key: string) => fireEvent.keyDown(box(), { key });
  // The first row is chosen from the start, and the keys stop at both ends: Up stays on it, and
  // five times Down over four rows ends on the last.
  press("ArrowUp");
  expect(chosen()).toContain("C.PA");
  for (let time = 0; time < 5; time += 1) press("ArrowDown");
  expect(chosen()).toContain("BTC-USD");
  press("ArrowUp");
  press("Enter");
  // One step up from "BTC-USD" is "A", and the caller gets the entire row.
  expect(onSelect.mock.calls).toEqual([[row("A")]]);
  expect(box()).toHaveValue("");
  expect(box()).not.toHaveFocus();
  expect(screen.queryByRole("listbox")).toBeNull();
});

test("Enter doesn't choose from the rows of an older query", async () => {
  searchMock.mockResolvedValue(answer([row("AI.PA")]));
  const onSelect = vi.fn();
  render(<StockSearch onSelect={onSelect} />);
  await type("ai");
  // After 100 ms the search for "airbus" hasn't begun, so the rows at hand still belong to "ai".
  await type("airbus", 100);
  fireEvent.keyDown(box(), { key: "Enter" });
  expect(onSelect).not.toHaveBeenCalled();
});

test("Escape and a press outside close the list, and the box opens it again", async () => {
  searchMock.mockResolvedValue(answer([row("A")]));
  render(<StockSearch onSelect={() => {}} />);
  await type("abc");
  fireEvent.keyDown(box(), { key: "Escape" });
  expect(tickers()).toEqual([]);
  // Escape kept the text and its rows: the focus shows them again without a new search.
  fireEvent.focus(box());
  expect(tickers()).toEqual(["A"]);
  // Lets timers set by the opening run before the press; the one after the click does the same for
  // the closing.
  await act(() => vi.advanceTimersByTimeAsync(1));
  fireEvent.pointerDown(document.body);
  fireEvent.click(document.body);
  await act(() => vi.advanceTimersByTimeAsync(1));
  expect(tickers()).toEqual([]);
  fireEvent.click(screen.getByRole("button", { name: "Effacer" }));
  expect(box()).toHaveValue("");
  expect(box()).toHaveFocus();
});

test("proposes what it finds under a name that it was given", async () => {
  // Just the exact name has a row, so the full text with "Prime 2027" finds nothing and shorter
  // forms must be tried.
  searchMock.mockImplementation(async (name) => answer(name === "L'Oréal" ? [row("OR.PA")] : []));
  render(<StockSearch onSelect={() => {}} initialQuery="L'Oréal Prime 2027" />);
  // Each round has its own `act`, so that an empty answer can be drawn and the next search
  // scheduled before the clock moves on.
  for (let time = 0; time < 3; time += 1) await act(() => vi.advanceTimersByTimeAsync(300));
  expect(searchMock).toHaveBeenCalledTimes(3);
  expect(tickers()).toEqual(["OR.PA"]);
});

test("what is held is offered before the market, and without it", async () => {
  // The single letter "c" uses up neither of these: the rows go to "mc" and the failure to
  // "corum".
  searchMock.mockResolvedValueOnce(answer([row("MC.PA"), row("CORUM.PA")]));
  searchMock.mockRejectedValueOnce(new Error("Pas de réseau"));
  const scpi = { ...row("manual:1"), nom: "SCPI Corum Origin", type: null };
  const onSelect = vi.fn();
  const held = { heading: "Dans ce compte", rows: [row("MC.PA"), scpi] };
  render(<StockSearch onSelect={onSelect} held={held} />);
  fireEvent.focus(box());
  expect(tickers()).toEqual(["MC.PA", "SCPI Corum Origin"]);
  await type("c");
  await type("mc");
  // MC.PA is both held and found on the market, yet is listed once.
  expect(tickers()).toEqual(["MC.PA", "CORUM.PA"]);
  await type("corum");
  expect(screen.getByRole("alert")).toHaveTextContent("Pas de réseau");
  fireEvent.keyDown(box(), { key: "Enter" });
  // The search failed, but the held row matches "corum" by its name and can still be chosen.
  expect(onSelect.mock.calls).toEqual([[scpi]]);
});

test("a failed search says why without opening the list", async () => {
  // The second rejection isn't an `Error` and has no message, so the general text stands in for
  // it.
  searchMock.mockRejectedValueOnce(new Error("Pas de réseau")).mockRejectedValueOnce("?");
  render(<StockSearch onSelect={() => {}} />);
  await type("abc");
  expect(screen.getByRole("alert")).toHaveTextContent("❌ Pas de réseau");
  expect(box()).toHaveAttribute("aria-expanded", "false");
  fireEvent.keyDown(box(), { key: "Enter" });
  expect(box()).toHaveAttribute("aria-expanded", "true");
  await type("abcd");
  expect(screen.getByRole("alert")).toHaveTextContent("Erreur de recherche");
});

test("says under which ticker an instrument was found, and helps when none was", async () => {
  // The second rewrite changes nothing, as `from` equals `to`, and so isn't mentioned.
  const rewrites = [
    { reason: "bloomberg_to_yahoo", from: "700:hk", to: "0700.HK" },
    { reason: "isin_to_yahoo", from: "unseen", to: "unseen" },
  ];
  searchMock.mockResolvedValueOnce(answer([row("0700.HK")], rewrites));
  searchMock.mockResolvedValueOnce(answer([]));
  render(<StockSearch onSelect={() => {}} />);
  await type("700:hk");
  expect(screen.getByText(/Format Bloomberg/)).toHaveTextContent("700:hk reconnu");
  expect(screen.queryByText(/unseen/)).toBeNull();
  await type("<b>Vador");
  // The query is shown as typed; its tag stays text and doesn't become an element.
  expect(screen.getByText(/Aucun résultat/)).toHaveTextContent("<b>Vador");
});

// The form of the query picks the advice: a colon, six digits, an ISIN, or else a hint about
// spelling.
test.each([
  ["603993:xx", /Notation Bloomberg/],
  ["603993", /action chinoise.*603993\.SS/],
  ["FR0000120271", /ISIN détecté/],
  ["Vador", /Vérifiez l'orthographe/],
])("advice for %s", (query, advice) => {
  const { container } = render(<StockSearchNoResults query={query} />);
  expect(container).toHaveTextContent(advice);
});

test("a number of five digits gets no advice of its own", () => {
  const { container } = render(<StockSearchNoResults query="60399" />);
  expect(container).not.toHaveTextContent(/chinoise|orthographe|détecté/);
});

// An unknown code gives way to the ticker's suffix. The "flag" variant keeps the full name for
// screen readers.
test.each([
  [{ exchange: "PAR", ticker: "TTE.PA" }, "Euronext Paris", "🇫🇷Paris"],
  [{ exchange: "???", ticker: "TTE.PA" }, "Euronext Paris", "🇫🇷Paris"],
  [{ exchange: "PAR", variant: "flag" as const }, "Euronext Paris", "🇫🇷"],
])("the market of %o", (props, name, text) => {
  render(<MarketFlag {...props} />);
  expect(screen.getByRole("img", { name })).toHaveTextContent(text);
});

test("a market that nobody knows shows its code, or nothing", () => {
  const { container, rerender } = render(<MarketFlag exchange="CCC" ticker="BTC-USD" />);
  expect(within(container).getByText("CCC")).toBeVisible();
  // `rerender` drops `exchange`, and the ticker alone leads to no market.
  rerender(<MarketFlag ticker="BTC-USD" />);
  expect(container).toBeEmptyDOMElement();
});
