import { groupBy } from "../../../core/format/groupBy";
import { ownValue } from "../../../core/format/ownValue";
import type { TransactionType } from "../../../core/journal/records";
import type { UnknownWord, WordMeanings } from "../records";
import { hasWord, normalizeHeader } from "../toolbox/cells";
import { ARRIVAL_WORDS } from "../toolbox/shares";

/** What a word says; "transfer" is of money, in the direction of its sign, unless the row has shares. */
export type Operation = TransactionType | "transfer" | "purchaseTax" | "arrival";

/** The first that names one of its words decides: "Frais sur achat" is a fee. */
const KEYWORDS: [Operation, readonly string[]][] = [
  [
    "purchaseTax",
    [
      "ttf",
      "taxe transaction financiere",
      "taxe transactions financieres",
      "taxe sur les transactions financieres",
      "financial transaction tax",
    ],
  ],
  [
    "FEE",
    ["fee", "fees", "frais", "droits de garde", "commission", "gebuhr", "gebuhren", "kosten"],
  ],
  [
    "DIVIDEND",
    [
      "dividend",
      "dividends",
      "dividende",
      "dividendes",
      "dividenduitkering",
      "distribution",
      "coupon",
      "coupons",
    ],
  ],
  ["INTEREST", ["interest", "interet", "interets", "zinsen", "rente"]],
  ["SELL", ["sell", "sale", "vente", "verkauf", "cession", "verkoop", "rachat"]],
  [
    "BUY",
    [
      "buy",
      "purchase",
      "achat",
      "kauf",
      "acquisition",
      "aankoop",
      "souscription",
      "savings plan",
      "sparplan",
    ],
  ],
  ["arrival", ARRIVAL_WORDS],
  ["CASH_DEPOSIT", ["deposit", "versement", "apport", "depot", "einzahlung", "storting", "top up"]],
  ["CASH_WITHDRAWAL", ["withdrawal", "retrait", "auszahlung", "opname"]],
  ["transfer", ["virement", "vir", "wire", "transfer", "uberweisung", "overboeking"]],
];
const LETTERS = new Map<string, Operation>([
  ["b", "BUY"],
  ["s", "SELL"],
]);

/** Whatever the words around it say. */
export const firstNamedIn = (text: string) =>
  LETTERS.get(text.trim().toLowerCase()) ?? KEYWORDS.find(([, words]) => hasWord(text, words))?.[0];

/** They turn an operation round, or pay it in shares: the word beside them says too little. */
const CHANGING = [
  "annulation",
  "annule",
  "annulee",
  "extourne",
  "contrepassation",
  "storno",
  "stornierung",
  "cancel",
  "cancelled",
  "canceled",
  "cancellation",
  "reversal",
  "en actions",
  "en titres",
  "stock dividend",
];

/** The operation that a bank's words name, or nothing where they leave it open. */
function operationNamedIn(text: string): Operation | undefined {
  // What follows is the sender's own text.
  if (/^vir\b/.test(normalizeHeader(text))) return "transfer";
  return hasWord(text, CHANGING) ? undefined : firstNamedIn(text);
}

/** For a word that tells of no movement. */
export const NOTHING = "nothing";

export function operationOf(
  text: string,
  meanings: WordMeanings = {},
): Operation | typeof NOTHING | undefined {
  const given = ownValue(meanings, normalizeHeader(text));
  return (given as Operation | undefined) ?? operationNamedIn(text);
}

/** Those that nobody but the user understands, the most frequent first: each stands for all of its rows. */
export function unknownWords(texts: readonly string[]): UnknownWord[] {
  const unknown = texts.filter((text) => firstNamedIn(text) === undefined);
  const words = Array.from(groupBy(unknown, normalizeHeader), ([key, [text = "", ...others]]) => {
    return { text, key, rowCount: others.length + 1 };
  });
  return words.sort((a, b) => b.rowCount - a.rowCount);
}

/** Money that was paid out, or shares that it bought: beside shares the word leaves it open. */
export const isReinvested = (text: string) =>
  hasWord(text, ["reinvesti", "reinvestis", "reinvestissement", "reinvested", "reinvestment"]);

/** What was kept back of a dividend is none: it would lower the income to declare. */
export const isTax = (text: string) =>
  hasWord(text, [
    "impot",
    "impots",
    "taxe",
    "taxes",
    "tax",
    "prelevement",
    "prelevements",
    "retenue",
    "withholding",
    "steuer",
    "dividendbelasting",
  ]);

export const isGivenBack = (text: string) =>
  hasWord(text, ["remboursement", "rembourse", "refund", "retrocession"]);

/** A column of operations begins its cells with them: a fund may have "Distribution" in its name. */
export function beginsWithOperation(text: string): boolean {
  const [first = ""] = normalizeHeader(text).split(/[^a-z0-9]+/);
  return first.length > 1 && firstNamedIn(first) !== undefined;
}

const NOT_EXECUTED = [
  "non",
  "not",
  "annule",
  "annulee",
  "expire",
  "expiree",
  "rejete",
  "rejetee",
  "refuse",
  "refusee",
  "en cours",
  "en attente",
  "cancelled",
  "canceled",
  "expired",
  "rejected",
  "pending",
  "open",
  "failed",
  "storniert",
  "abgelaufen",
];
const EXECUTED = [
  "execute",
  "executee",
  "executed",
  "effectue",
  "effectuee",
  "servi",
  "servie",
  "filled",
  "settled",
  "complete",
  "completed",
  "closed",
  "done",
  "execution",
  "realise",
  "realisee",
  "termine",
  "terminee",
  "traite",
  "traitee",
  "valide",
  "validee",
  "ausgefuhrt",
  "uitgevoerd",
];

const IN_PART = ["partiel", "partielle", "partiellement", "partial", "partially"];

/** Whether the text is about an order at all: a column of this name may hold anything. */
export const isStateOfOrder = (status: string) =>
  hasWord(status, NOT_EXECUTED) || hasWord(status, EXECUTED);

/** Whether an order was executed, as far as its status says so. */
export function isExecuted(status: string): boolean | undefined {
  if (hasWord(status, NOT_EXECUTED)) return false;
  return hasWord(status, EXECUTED) && !hasWord(status, IN_PART) ? true : undefined;
}
