/*
 * Checks that splits known to the market but not told by a broker's file, or by typed positions,
 * are asked about once and lead to the right figures when the answer is entered. A test first sets
 * the splits that the market knows, then fills an empty account, asks, and enters the proposed
 * answers through the same builder as the manual form. Asking again must then bring nothing new.
 * Further cases cover files whose own row already speaks of the split, clearly or not.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { questionsOf } from "../core/journal/questions";
import { transactionStore } from "../core/journal/transactionStore";
import { typedAlone } from "../core/portfolio/holdings/typedAlone";
import { currentEntries } from "../core/portfolio/journal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { buildManualTransaction } from "../features/journal/form/buildManualTransaction";
import { emptyManualTxForm } from "../features/journal/form/manualTxForm";
import { findUntoldSplits } from "../features/journal/questions/findUntoldSplits";
import { proposedFor } from "../features/journal/questions/proposedFor";
import { brokerFile } from "../testing/brokerFiles";
import { RATES, setKnownSplits } from "../testing/knownMarket";
import {
  enter,
  expectShown,
  type Figures,
  readFile,
  startWithEmptyAccount,
  typeFigures,
} from "../testing/tellApplication";
import {
  type Broker,
  buy,
  makeHistory,
  pay,
  randomOf,
  SECURITIES,
  split,
  truthOf,
} from "../testing/trueHistory";

/*
 * The files of some brokers tell no splits. Whoever adds those that he is asked about ends with what
 * is true, and isn't asked again.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

/**
 * Shared by all tests of the file and never reset, so that no two calls fall on the same day.
 */
let day = 0;
/** The market is asked once a day, and each history has splits of its own. */
async function questions() {
  day += 1;
  const typed = portfolioStore.getState();
  // Date.UTC carries days past the end of a month over, so the 32nd call falls on 1 February 2027.
  const now = new Date(Date.UTC(2027, 0, day));
  const journal = currentEntries();
  // Positions that were typed count here beside the journal; without them, a split of shares that
  // no entry mentions would go unnoticed.
  const entries = [...journal, ...typedAlone(journal, typed)];
  const untoldSplits = await findUntoldSplits(entries, typed.marketSymbols, now);
  return questionsOf(journal, { ...transactionStore.getState(), untoldSplits });
}

const BROKERS: readonly Broker[] = ["fortuneo", "trading212"];
const SEEDS = Array.from({ length: 10 }, (_, index) => index + 1);

describe.each(BROKERS)("splits of which %s says nothing", (broker) => {
  test.each(SEEDS)("seed %i", async (seed) => {
    const history = makeHistory(randomOf(seed), [broker], { sellsOut: true });
    // The market knows exactly the splits of this history, while the file read below leaves them
    // out.
    setKnownSplits(history.filter((operation) => operation.type === "SPLIT"));
    await startWithEmptyAccount();
    await readFile(brokerFile(broker, history) ?? "");

    const asked = await questions();
    for (const question of asked) {
      // The question's proposal overrides the empty form, and nothing is corrected by hand: what
      // is proposed must itself be the true split.
      await enter(buildManualTransaction({ ...emptyManualTxForm(), ...proposedFor(question) }));
    }
    const { shares, gains, ...money } = truthOf(history);
    // Names the splits that were asked about, to go along with the comparison of the figures.
    const story = asked.map(({ day, security }) => `${day} ${security?.ticker}`).join("\n");
    expectShown(
      {
        ...money,
        shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur]),
        gains: [...gains.values()],
      },
      story,
    );
    // Falls on a new day, so the market is asked afresh and the splits just entered have to be
    // recognised as known.
    expect(await questions()).toEqual([]);
  });
});

test("shares that were typed before a split are asked about, and then counted anew", async () => {
  const { total } = SECURITIES;
  const bought = [pay("2025-07-02", 1000), buy("2025-07-10", total, [20, 40])];
  setKnownSplits([split("2025-09-10", total, [1, 10], {})]);
  await startWithEmptyAccount();
  await typeFigures(truthOf(bought), "2025-08-01", ({ symbol }) => symbol);
  // The other questions are kept for the last check, which demands that there were none.
  const [question, ...others] = await questions();
  if (!question) throw new Error("nothing is asked");
  await enter(buildManualTransaction({ ...emptyManualTxForm(), ...proposedFor(question) }));
  const money = { cashEur: 200, contributionsEur: 1000, gains: [] };
  // 20 shares at 40 € become 200 by the split of 1 to 10. Their cost stays 800 €, and 200 € of the
  // 1000 € paid in remain as cash.
  expectShown({ ...money, shares: [[200, 800]] }, "");
  expect([...others, ...(await questions())]).toEqual([]);
});

test("shares added before a split at what they once cost don't pass for those after it", async () => {
  const { total } = SECURITIES;
  const bought = [pay("2025-07-02", 1000), buy("2025-07-10", total, [20, 40])];
  setKnownSplits([split("2025-09-10", total, [10, 11], {})]);
  await startWithEmptyAccount();
  await typeFigures(truthOf(bought), "2025-08-01", ({ symbol }) => symbol);
  const [line] = portfolioStore.getState().positions;
  if (!line) throw new Error("nothing was typed");
  // The price that the market has for that day, counted in the shares of today.
  const added = { ...line, asOf: "2025-08-14", quantite: 5, prixRevient: RATES.USD };
  await portfolioStore.getState().addPosition(added);
  // As the arrays must be of equal length, this also demands that there is just one question.
  expect(await questions()).toMatchObject([{ day: "2025-09-10" }]);
});

describe("a split that a row tells and the market knows is one event", () => {
  const { total } = SECURITIES;
  const BOURSE_DIRECT = "Date;Désignation;Titre;ISIN;Qté;Cours;Débit (€);Crédit (€)";
  const BANK = "Date;Opération;Libellé;ISIN;Quantité;Cours;Montant";
  const answer = async () => {
    const asked = await questions();
    for (const question of asked) {
      const entry = buildManualTransaction({ ...emptyManualTxForm(), ...proposedFor(question) });
      // Ties the entry to its question, so that an unread row which led to it counts as answered
      // too.
      await enter({ ...entry, answers: question.id });
    }
    return asked.map(({ kind }) => kind);
  };
  // The files in these cases hold no deposits, so contributions are 0 and purchases push the cash
  // below zero.
  const money = (cashEur: number) => ({ cashEur, contributionsEur: 0 });

  interface Case {
    name: string;
    rows: string[];
    /**
     * So many old shares become so many new ones: [10, 11] turns 10 into 11.
     */
    ratio: readonly [from: number, to: number];
    asked: string[];
    figures: Figures;
  }

  // The first and third cases tell one story: 4 shares for 400 € become 40 at 10 € each, and
  // selling 10 at 12 € gains 120 − 100 = 20 €, leaving 30 that cost 300 €. In the second and
  // fourth, 24 × 11 / 10 = 26.4, of which 26 whole shares are held at the unchanged cost of 2400
  // €.
  test.each<Case>([
    {
      name: "that tells the shares",
      rows: [
        BOURSE_DIRECT,
        `06/01/2025;ACHAT COMPTANT;TOTALENERGIES;${total.isin};4;100,00;400,00;`,
        `06/06/2025;DIVISION;TOTALENERGIES;${total.isin};36;;;`,
        `01/09/2025;VENTE COMPTANT;TOTALENERGIES;${total.isin};10;12,00;;120,00`,
      ],
      ratio: [1, 10],
      asked: [],
      figures: { ...money(-280), shares: [[30, 300]], gains: [20] },
    },
    {
      name: "that gives shares",
      rows: [
        BOURSE_DIRECT,
        `06/01/2025;ACHAT COMPTANT;TOTALENERGIES;${total.isin};24;100,00;2400,00;`,
        `06/06/2025;ATTRIBUTION;TOTALENERGIES;${total.isin};2;;;`,
      ],
      ratio: [10, 11],
      asked: [],
      figures: { ...money(-2400), shares: [[26, 2400]], gains: [] },
    },
    {
      name: "that nobody can read",
      rows: [
        BANK,
        `06/01/2025;Achat;TOTALENERGIES;${total.isin};4;100,00;-400,00`,
        `06/06/2025;Opération OST;TOTALENERGIES;${total.isin};36;;`,
        `01/09/2025;Vente;TOTALENERGIES;${total.isin};-10;12,00;120,00`,
      ],
      ratio: [1, 10],
      asked: ["split"],
      figures: { ...money(-280), shares: [[30, 300]], gains: [20] },
    },
    {
      name: "that isn't there: whoever held whole shares gets whole ones",
      rows: [BANK, `06/01/2025;Achat;TOTALENERGIES;${total.isin};24;100,00;-2400,00`],
      ratio: [10, 11],
      asked: ["split"],
      figures: { ...money(-2400), shares: [[26, 2400]], gains: [] },
    },
  ])("a row $name", async ({ rows, ratio, asked, figures }) => {
    // The market's date is four days after that of the row, 6 June, and the two must still be
    // matched. Counted twice, a split of 1 to 10 would make 400 shares out of 4.
    setKnownSplits([split("2025-06-10", total, ratio, {})]);
    await startWithEmptyAccount();
    await readFile(rows.join("\n"));
    // For the unreadable row the split takes the place of the question about the row itself: one
    // question, not two.
    expect(await answer()).toEqual(asked);
    expect(await questions()).toEqual([]);
    expectShown(figures, "");
  });

  test("of which the user has said that there is nothing to enter", async () => {
    // The market knows no split at first, so the row is asked about as unread. The split set
    // further down appears after the user has dismissed that question, and mustn't raise the
    // matter again.
    setKnownSplits([]);
    await startWithEmptyAccount();
    await readFile(
      [
        BANK,
        `06/01/2025;Achat;TOTALENERGIES;${total.isin};4;100,00;-400,00`,
        `06/06/2025;Opération OST;TOTALENERGIES;${total.isin};36;;`,
      ].join("\n"),
    );
    const [question] = await questions();
    if (question?.kind !== "unread") throw new Error("the row isn't asked about");
    await transactionStore.getState().dismissQuestion(question);
    setKnownSplits([split("2025-06-10", total, [1, 10], {})]);
    // A dismissed question may stay in the list; what counts is that no open one is left.
    expect((await questions()).filter(({ isDismissed }) => !isDismissed)).toEqual([]);
  });
});
