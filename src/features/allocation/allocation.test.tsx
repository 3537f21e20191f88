/*
 * Checks the figures behind the allocation charts and the behaviour of the sector dialog. The
 * history tests feed small price tables to the builders and compare whole results, so each
 * expected number can be worked out by hand. The dialog tests render it with a replaced store
 * action and made-up element sizes, then act as a user would. The line helper supplies positions
 * to both groups, and each test overrides just the fields that matter to it.
 */
import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { endingAtDemoPrice } from "../../core/valuation/demoHistory";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { valuedPosition } from "../../testing/positions";
import { axisDay, compactTickDigits, roundTicks } from "../../ui/charts/chartParts";
import { buildSectorHistory, buildTotalHistory, type Histories } from "./history";
import { SectorDrilldownDialog } from "./SectorDrilldownDialog";

/**
 * One unit worth 100 euros in the sector "energie", unless fields says otherwise; fields is spread
 * last so that it wins.
 */
function line(ticker: string, fields: Partial<ValuedPosition> = {}): ValuedPosition {
  return valuedPosition({
    ticker,
    nom: ticker,
    quantite: 1,
    compte: "CTO",
    compteId: "cto",
    secteur: "energie",
    valeurTotaleEUR: 100,
    plusValueEUR: 0,
    plusValuePct: 0,
    ...fields,
  });
}

const closes = (prices: Record<string, number>) =>
  Object.entries(prices).map(([date, prix]) => ({ date, prix }));

describe("the value of past days", () => {
  // The gaps matter: "TTE.PA" has no price on 7 March, and "NEW" has none before 13 March.
  const histories: Histories = {
    BTC: closes({ "2026-03-06": 100, "2026-03-07": 110, "2026-03-13": 120 }),
    "TTE.PA": closes({ "2026-03-06": 50, "2026-03-13": 60 }),
    NEW: closes({ "2026-03-13": 10 }),
  };
  const positions = [
    line("BTC", { secteur: "crypto", coursActuelDevise: "USD" }),
    line("TTE.PA", { quantite: 2 }),
    line("NEW", { secteur: "sante" }),
  ];
  // Euros for one unit of the currency, so a BTC price of 100 dollars counts as 50.
  const rates = { EUR: 1, USD: 0.5 };

  test("keeps the last price over a closed day, and counts nothing before the first where there is one", () => {
    const valuedByHand = line("BTC", { valorisationManuelle: true, coursActuelEUR: 1000 });
    const atCost = line("UNKNOWN", { quoteDisponible: false, coursActuelEUR: 2000 });
    // The two added lines have no history and count 1,000 and 2,000 on each day. On 6 March BTC
    // adds 50 and two TTE.PA add 100, which makes 3,150. On 7 March BTC adds 55 and TTE.PA keeps
    // its 100. On 13 March the three add 60, 120 and 10.
    expect(buildTotalHistory(histories, [...positions, valuedByHand, atCost], rates)).toEqual([
      { date: "2026-03-06", prix: 3150 },
      { date: "2026-03-07", prix: 3155 },
      { date: "2026-03-13", prix: 3190 },
    ]);
    // Without rates the result is empty, not a total that leaves out the conversion.
    expect(buildTotalHistory(histories, positions, null)).toEqual([]);
  });

  test("begin with the first session when the period begins on a weekend", () => {
    const sinceSunday: Histories = {
      BTC: closes({ "2026-03-08": 100, "2026-03-09": 110 }),
      "TTE.PA": closes({ "2026-03-09": 60 }),
    };
    // 8 March 2026 is a Sunday on which only BTC has a price, so that day is dropped. The next
    // gives 110 × 0.5 + 2 × 60 = 175.
    expect(buildTotalHistory(sinceSunday, positions, rates)).toEqual([
      { date: "2026-03-09", prix: 175 },
    ]);
  });

  test("by sector begins at 100 on the first day on which all have a price", () => {
    // A closed line with no quantity; its sector "or" must not appear in the result.
    const sold = line("BTC", { secteur: "or", quantite: 0, isClosed: true });
    const { data, dataPct } = buildSectorHistory(histories, [...positions, sold], rates);
    // 13 March is the first day with a price for all three, and each sector's value on it becomes
    // its 100.
    expect(data).toEqual([{ date: "2026-03-13", crypto: 60, energie: 120, sante: 10 }]);
    expect(dataPct).toEqual([{ date: "2026-03-13", crypto: 100, energie: 100, sante: 100 }]);
  });
});

test("the demonstration's last day is worth its own prices", () => {
  const quotes = { NVDA: { prix: 128 } } as never;
  const history = closes({ "2026-03-06": 150, "2026-03-07": 200 });
  portfolioStore.setState({ isDemoMode: true, quotes });
  // The last close of 200 has to end at 128, a factor of 0.64, so the 150 before it becomes 96 and
  // the curve keeps its shape.
  expect(endingAtDemoPrice("NVDA", history)).toEqual(
    closes({ "2026-03-06": 96, "2026-03-07": 128 }),
  );
  portfolioStore.setState({ isDemoMode: false });
  // toBe asks for the very same array: outside the demonstration nothing is copied.
  expect(endingAtDemoPrice("NVDA", history)).toBe(history);
});

// With one decimal, values between 1,002,000 and 1,078,000 would all read 1.0 or 1.1 million, so
// the narrow range needs three. From 7,000 to 14,000 one is enough.
test.each([
  { name: "a portfolio around a million", values: [1_002_000, 1_078_000], digits: 3 },
  { name: "one that hardly moves", values: [22_100, 23_200], digits: 2 },
  { name: "one that has doubled", values: [7_000, 14_000], digits: 1 },
  { name: "a single day", values: [500], digits: 3 },
  { name: "no day", values: [], digits: 1 },
])("the axis of $name has $digits decimals", ({ values, digits }) => {
  expect(compactTickDigits(values)).toBe(digits);
});

// The outer ticks enclose the values, as 0.78 and 0.83 do for 0.7835 to 0.823. A lone value of 2
// gets room on both sides.
test.each([
  { values: [0.7835, 0.823], ticks: [0.78, 0.79, 0.8, 0.81, 0.82, 0.83] },
  { values: [-0.5, 4], ticks: [-2, 0, 2, 4] },
  { values: [8_230, 9_140], ticks: [8_000, 8_500, 9_000, 9_500] },
  { values: [2], ticks: [1.5, 2, 2.5] },
])("$values stand between round numbers", ({ values, ticks }) => {
  expect(roundTicks(values).values).toEqual(ticks);
});

describe("a sector's lines", () => {
  // Takes the place of the store's own action, so that a change of sector can be read from its
  // arguments.
  const updatePosition = vi.fn(async () => {});
  const onSelect = vi.fn();
  beforeEach(() => {
    updatePosition.mockClear();
    portfolioStore.setState({ customSectors: [], updatePosition });
    // Nothing has a size here, and only what is in sight is drawn.
    vi.spyOn(Element.prototype, "clientHeight", "get").mockReturnValue(500);
    vi.spyOn(HTMLElement.prototype, "offsetHeight", "get").mockReturnValue(50);
  });

  function open(sectorKey: string, positions: ValuedPosition[]) {
    render(
      <SectorDrilldownDialog
        sectorKey={sectorKey}
        onClose={() => {}}
        allPositions={positions}
        onSelectPosition={onSelect}
      />,
    );
    return userEvent.setup();
  }

  test("show the sector that the quotes brought, and move in their own account", async () => {
    // The only line in "technologie", so a single row is expected; its account id differs from the
    // helper's "cto".
    const other = line("AAPL", { secteur: "technologie", compteId: "second" });
    const user = open("technologie", [other, line("TTE.PA")]);
    const [row] = screen.getAllByRole("listitem");
    if (!row) throw new Error("no line");
    const choice = within(row).getByRole("combobox");
    expect(choice).toHaveValue("technologie");

    await user.selectOptions(choice, "robotique");
    const changes = { secteur: "robotique", type: "ACTION", nom: "AAPL" };
    // The account id goes along as the last argument, as the account type "CTO" alone would not
    // tell two such accounts apart.
    expect(updatePosition).toHaveBeenCalledExactlyOnceWith("AAPL", "CTO", changes, "second");

    await user.click(within(row).getByRole("button"));
    expect(onSelect).toHaveBeenCalledWith(other);
  });

  test("are drawn only as far as they are in sight", () => {
    // At 500 high and 50 a row about ten lines fit, so even with the spare ones T100 is far out of
    // sight.
    const lines = Array.from({ length: 300 }, (_, index) => line(`T${index}`));
    open("energie", lines);
    expect(screen.getByText("T0")).toBeVisible();
    expect(screen.queryByText("T100")).toBeNull();
  });

  test("of a metal keep their place", () => {
    // The line still has the helper's sector "energie", yet it is found under its own metal key,
    // and it offers no choice of sector.
    open("metal:XAU.GRAM", [line("XAU.GRAM", { type: "METAL" })]);
    expect(screen.getAllByRole("listitem")).toHaveLength(1);
    expect(screen.queryByRole("combobox")).toBeNull();
  });
});

test("days on an axis can't be read as months", () => {
  // With the month written out, 12 April can't be taken for 4 December.
  expect(axisDay("2026-04-12")).toBe("12 avr.");
});
