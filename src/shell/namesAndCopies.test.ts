import { afterEach, expect, test, vi } from "vitest";
import { transactionStore } from "../core/journal/transactionStore";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { brokerFile, download, formsOf } from "../testing/brokerFiles";
import { setDay } from "../testing/clock";
import { copyByCodes } from "../testing/copiedByCodes";
import { currentHoldings } from "../testing/holdings";
import { setKnownSplits } from "../testing/knownMarket";
import { position } from "../testing/positions";
import {
  expectShown,
  readFile,
  startWithEmptyAccount,
  typeFigures,
} from "../testing/tellApplication";
import {
  type Broker,
  buy,
  dayAt,
  exchange,
  type Operation,
  pay,
  SECURITIES,
  sell,
  split,
  truthOf,
} from "../testing/trueHistory";

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const read = (...about: Parameters<typeof brokerFile>) => readFile(brokerFile(...about) ?? "");
const { total, atosBefore, atos } = SECURITIES;
const figuresOf = (history: readonly Operation[]) => {
  const { shares, gains, ...money } = truthOf(history);
  return {
    ...money,
    shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur] as const),
    gains: [...gains.values()],
  };
};

const tenMore = async (day: string, prixRevient: number) => {
  setDay(day);
  const held = { ticker: total.symbol, nom: total.name, quantite: 10, prixRevient };
  const line = position({ ...held, compte: "CTO", compteId: "cto" });
  await portfolioStore.getState().addPosition(line, { isPaidIn: true });
};

test.each([true, false])("positions typed on several days stay %s", async (isPaidInTyped) => {
  await startWithEmptyAccount();
  await tenMore("2025-03-01", 50);
  if (isPaidInTyped) await portfolioStore.getState().setAccountApportsNets("cto", 500);
  await tenMore("2025-03-02", 140);
  const later = [sell("2025-06-02", total, [10, 130]), pay("2025-11-02", 100)];
  await read("saxo", [pay("2025-03-12", 100), ...later]);
  expectShown({ shares: [[10, 950]], cashEur: 1500, contributionsEur: 2100, gains: [350] }, "");
});

const readAll = async (broker: Broker, history: readonly Operation[]) => {
  for (const form of formsOf(broker)) {
    const file = download(form, history);
    if (file) await readFile(file);
  }
};
test("after an exchange", async () => {
  for (const broker of ["saxo", "tradeRepublic", "trading212", "degiro"] as const) {
    const history = [
      pay("2025-01-02", 5000),
      buy("2025-01-10", atosBefore, [100, 10]),
      exchange("2025-03-10", [atosBefore, atos], { quantity: 100, ratio: [10, 1], priceEur: 100 }),
    ];
    const later = [pay("2025-06-20", 1), sell("2025-07-10", atos, [5, 700])];
    await startWithEmptyAccount();
    await readAll(broker, history);
    await copyByCodes("2025-05-01");
    await readAll(broker, later);
    expectShown(figuresOf([...history, ...later]), broker);
    await readAll(broker, [...history, ...later]);
    expectShown(figuresOf([...history, ...later]), broker);
  }
});
test("after a split", async () => {
  for (const broker of ["saxo", "tradeRepublic"] as const) {
    const history = [
      pay("2025-01-02", 5000),
      buy("2025-01-10", total, [100, 10]),
      split("2025-03-10", total, [1, 2], { [broker]: 100 }),
    ];
    setKnownSplits([history[2] as never]);
    const later = [pay("2025-06-20", 1), sell("2025-07-10", total, [50, 700])];
    await startWithEmptyAccount();
    await readAll(broker, history);
    await copyByCodes("2025-05-01");
    await readAll(broker, [...history, ...later]);
    expectShown(figuresOf([...history, ...later]), broker);
  }
});
