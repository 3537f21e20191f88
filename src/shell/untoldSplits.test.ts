import { afterEach, describe, expect, test, vi } from "vitest";
import { questionsOf } from "../core/journal/questions";
import { transactionStore } from "../core/journal/transactionStore";
import { currentEntries } from "../core/portfolio/journal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { buildManualTransaction } from "../features/journal/form/buildManualTransaction";
import { emptyManualTxForm } from "../features/journal/form/manualTxForm";
import { findUntoldSplits } from "../features/journal/questions/findUntoldSplits";
import { proposedFor } from "../features/journal/questions/proposedFor";
import { brokerFile } from "../testing/brokerFiles";
import { setKnownSplits } from "../testing/knownMarket";
import { enter, expectShown, readFile, startWithEmptyAccount } from "../testing/tellApplication";
import { type Broker, makeHistory, randomOf, truthOf } from "../testing/trueHistory";

/*
 * The files of some brokers tell no splits. Whoever adds those that he is asked about ends with what
 * is true, and isn't asked again.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

let day = 0;
/** The market is asked once a day, and each history has splits of its own. */
async function questions() {
  day += 1;
  const { marketSymbols } = portfolioStore.getState();
  const now = new Date(Date.UTC(2027, 0, day));
  const untoldSplits = await findUntoldSplits(currentEntries(), marketSymbols, now);
  return questionsOf([], { ...transactionStore.getState(), untoldSplits });
}

const BROKERS: readonly Broker[] = ["fortuneo", "trading212"];
const SEEDS = Array.from({ length: 10 }, (_, index) => index + 1);

describe.each(BROKERS)("splits of which %s says nothing", (broker) => {
  test.each(SEEDS)("seed %i", async (seed) => {
    const history = makeHistory(randomOf(seed), [broker], { sellsOut: true });
    setKnownSplits(history.filter((operation) => operation.type === "SPLIT"));
    await startWithEmptyAccount();
    await readFile(brokerFile(broker, history) ?? "");

    const asked = await questions();
    for (const question of asked) {
      await enter(buildManualTransaction({ ...emptyManualTxForm(), ...proposedFor(question) }));
    }
    const { shares, gains, ...money } = truthOf(history);
    const story = asked.map(({ day, security }) => `${day} ${security?.ticker}`).join("\n");
    expectShown(
      {
        ...money,
        shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur]),
        gains: [...gains.values()],
      },
      story,
    );
    expect(await questions()).toEqual([]);
  });
});
