import type { Account } from "../../../core/accounts/records";
import { envelopeOfAccountType, findAccount } from "../../../core/accounts/rules";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import type { Position } from "../../../core/portfolio/records";
import { CURRENCY_CODES } from "../../../core/reference/currencies";
import {
  BUILTIN_SECTORS,
  type Sector,
  UNCATEGORIZED_SECTOR_ID,
} from "../../../core/reference/sectors";
import { isRecord } from "../../../core/storage/storedValues";
import type { AiImportAnswer } from "../../ai/client";

export const AI_IMPORT_CURRENCIES = CURRENCY_CODES;

/** A position as the model gave it: any part may be missing, or be something else. */
type AiImportPosition = Partial<
  Record<
    "ticker" | "nom" | "quantite" | "prixRevient" | "devise" | "type" | "secteur" | "compte",
    unknown
  >
>;

/** One line of the review: what the model read, and what the user makes of it. */
export interface AiImportRow {
  id: string;
  selected: boolean;
  ticker: string;
  nom: string;
  /** Amounts as typed. */
  quantite: string;
  prixRevient: string;
  devise: string;
  type: "ACTION" | "ETF";
  secteur: string;
  accountId: string;
}

const textOf = (value: unknown) => (typeof value === "string" ? value.trim() : "");

function amountOf(value: unknown): string {
  return amountToText(typeof value === "number" ? value : parseAmount(textOf(value)));
}

/** The first active account of the envelope that the model names, or the default one. */
function accountFor(envelope: unknown, active: readonly Account[], standard: Account): Account {
  const isOf = ({ type }: Account) => envelopeOfAccountType(type) === envelope;
  return isOf(standard) ? standard : (active.find(isOf) ?? standard);
}

/** The same security of the same envelope is one row: the first answer's. */
export function proposeRows(
  answers: readonly AiImportAnswer[],
  active: readonly Account[],
  standard: Account,
): AiImportRow[] {
  const positions = answers.flatMap(({ success, positions: found }): AiImportPosition[] =>
    success && Array.isArray(found) ? found.filter(isRecord) : [],
  );
  const rows = new Map<string, AiImportRow>();
  for (const { ticker: symbol, nom, quantite, prixRevient, devise, ...about } of positions) {
    const ticker = textOf(symbol);
    const key = `${ticker.toUpperCase()}-${textOf(about.compte)}`;
    if (rows.has(key)) continue;
    rows.set(key, {
      id: `${ticker}-${rows.size}`,
      selected: true,
      ticker,
      nom: textOf(nom),
      quantite: amountOf(quantite),
      prixRevient: amountOf(prixRevient),
      devise: textOf(devise).toUpperCase(),
      type: about.type === "ETF" ? "ETF" : "ACTION",
      secteur: textOf(about.secteur),
      accountId: accountFor(about.compte, active, standard).id,
    });
  }
  return [...rows.values()];
}

export function notesOf(answers: readonly AiImportAnswer[]): string {
  const notes = answers.map((answer) => textOf(answer.notes)).filter((text) => text !== "");
  return [...new Set(notes)].join(" · ");
}

const isPositive = (text: string) => (parseAmount(text) ?? 0) > 0;

/** A currency that the application doesn't know must not pass for euros. */
export function isIncomplete({ ticker, nom, quantite, prixRevient, devise }: AiImportRow): boolean {
  const isNamed = ticker.trim() !== "" && nom.trim() !== "";
  return !(
    isNamed &&
    isPositive(quantite) &&
    isPositive(prixRevient) &&
    AI_IMPORT_CURRENCIES.includes(devise)
  );
}

interface Portfolio {
  accounts: readonly Account[];
  customSectors: readonly Sector[];
}

/** Nothing for a row that isn't chosen or doesn't say enough. */
export function lineOf(
  row: AiImportRow,
  { accounts, customSectors }: Portfolio,
): Position | undefined {
  const account = findAccount(accounts, row.accountId);
  if (!row.selected || isIncomplete(row) || !account) return undefined;
  const sectors = [...BUILTIN_SECTORS, ...customSectors];
  const isKnownSector = sectors.some(({ id }) => id === row.secteur);
  return {
    ticker: row.ticker.trim().toUpperCase(),
    nom: row.nom.trim(),
    type: row.type,
    quantite: parseAmount(row.quantite) ?? 0,
    prixRevient: parseAmount(row.prixRevient) ?? 0,
    devise: row.devise,
    stopLoss: null,
    compte: envelopeOfAccountType(account.type),
    compteId: account.id,
    createdAt: new Date().toISOString(),
    secteur: isKnownSector ? row.secteur : UNCATEGORIZED_SECTOR_ID,
  };
}

export const linesOf = (rows: readonly AiImportRow[], portfolio: Portfolio): Position[] =>
  rows.flatMap((row) => lineOf(row, portfolio) ?? []);
