import { singleSpaced } from "../../toolbox/cells";

export type MovementKind =
  | "DIVIDEND"
  | "INTEREST"
  | "FEE"
  /** Money paid in or out. */
  | "transfer"
  /** Tax withheld on a dividend: a row of its own, before or after it. */
  | "withheldTax"
  /** French or Spanish tax, or stamp duty: the purchase itself stands in the other file. */
  | "purchaseTax"
  | "capitalPaidBack"
  /** For shares that were taken over, or for a fraction of one. */
  | "moneyForShares"
  /** One side of an exchange between currencies. */
  | "exchange"
  /** Told in the other file, or between two pockets of the account. */
  | "nothing";

/** The first that matches decides. */
const DESCRIPTIONS: [RegExp, MovementKind][] = [
  [/transactiekosten|transaction (fee|cost)|third party fees|frais degiro de courtage/i, "nothing"],
  [/^(fx (credit|debit)|op[ée]ration de change|valuta (credit|debit)|wisselkoers)/i, "exchange"],
  [/currency conversion|conversion de devise/i, "exchange"],
  [/cash sweep|geldmarktfond|compte esp[èe]ces|cash account|processed flatex/i, "nothing"],
  [
    /^(ajustement fractionnement|fractionnement d.actions|(stock )?split|changement isin)/i,
    "nothing",
  ],
  [/^(isin change|fusion|merger|spin-off|delisting|modification instrument)/i, "nothing"],
  [/^r[èe]glement esp[èe]ces/i, "moneyForShares"],
  [/^remboursement de capital|^(capital return|return of capital)/i, "capitalPaidBack"],
  [/transaction tax|stamp duty|taxe sur les transactions|droits? de timbre/i, "purchaseTax"],
  [/frais d.op[ée]ration sur titres|pass-through fee/i, "FEE"],
  [/withholding|dividendbelasting|dividend tax|retenue|imp[ôo]ts? sur dividende/i, "withheldTax"],
  [/dividend|fund distribution/i, "DIVIDEND"],
  [/interest|rente|int[ée]r[êe]t/i, "INTEREST"],
  [/frais de connexion|connection fee|custody|operating cost|degiro (annual|jaarlijkse)/i, "FEE"],
  [/deposit|d[ée]p[ôo]t|storting|versement|funding|withdrawal|opname|retrait/i, "transfer"],
];

/** Also of a fund whose name speaks of dividends: "Buy 3 High Dividend Yield@50 EUR". */
function isCashSideOfTrade(description: string): boolean {
  if (/^(buy|sell|koop|verkoop|aankoop|achat|vente) [\d.,]*\d/i.test(description)) return true;
  const trade = /\b(buy|sell|aankoop|verkoop|achat|vente)\b/i.exec(description);
  return trade !== null && /\bshares?\b/i.test(description.slice(trade.index));
}

/** What an account statement's description means; nothing for one that nobody knows. */
export function kindOf(description: string): MovementKind | undefined {
  const text = singleSpaced(description);
  if (isCashSideOfTrade(text)) return "nothing";
  return DESCRIPTIONS.find(([pattern]) => pattern.test(text))?.[1];
}
