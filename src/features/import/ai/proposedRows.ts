import type { Account } from "../../../core/accounts/records";
import { envelopeOfAccountType, findAccount } from "../../../core/accounts/rules";
import { groupBy } from "../../../core/format/groupBy";
import { newId } from "../../../core/format/newId";
import { withoutBinaryTail } from "../../../core/format/numbers";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { isPartOfOther } from "../../../core/portfolio/lines/renamedLines";
import type { Position } from "../../../core/portfolio/records";
import { CURRENCY_CODES } from "../../../core/reference/currencies";
import {
  BUILTIN_SECTORS,
  type Sector,
  UNCATEGORIZED_SECTOR_ID,
} from "../../../core/reference/sectors";
import { plainName } from "../../../core/reference/securities";
import { manualTicker } from "../../../core/reference/tickerKinds";
import { isRecord } from "../../../core/storage/storedValues";
import type { AiImportAnswer } from "../../ai/client";
import type { AccountList } from "../lists/forecastList";
import { isPence } from "../toolbox/numbers";

export const AI_IMPORT_CURRENCIES = CURRENCY_CODES;

/** A position as the model gave it: any part may be missing, or be something else. */
type AiImportPosition = Partial<
  Record<
    | "ticker"
    | "nom"
    | "quantite"
    | "prixRevient"
    | "cours"
    | "devise"
    | "type"
    | "secteur"
    | "compte",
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
  /** What one share is worth, where no market tells it. */
  cours: string;
  devise: string;
  type: "ACTION" | "ETF";
  secteur: string;
  accountId: string;
}

const textOf = (value: unknown) => (typeof value === "string" ? value.trim() : "");

/** Prices in London are in pence: the same money in pounds. */
const isInPence = (devise: unknown) => isPence(textOf(devise));

/** "52,40 €" and "10 parts" are figures: what stands around them is their unit. */
function amountOf(value: unknown, perUnit = 1): string {
  const [figure = ""] = /[-+\u2212]?\s?[.,]?\d(.*\d)?/.exec(textOf(value)) ?? [];
  const amount = typeof value === "number" ? value : parseAmount(figure);
  return amountToText(amount === null ? null : withoutBinaryTail(amount / perUnit));
}

/** The first active account of the envelope that the model names, or the default one. */
function accountFor(envelope: unknown, active: readonly Account[], standard: Account): Account {
  const isOf = ({ type }: Account) => envelopeOfAccountType(type) === envelope;
  return isOf(standard) ? standard : (active.find(isOf) ?? standard);
}

/** What the model read under a symbol or name that it has given before, and that says otherwise. */
interface LeftOut {
  kept: AiImportRow;
  row: AiImportRow;
}

export interface ProposedRows {
  rows: AiImportRow[];
  leftOut: LeftOut[];
}

/** Without a symbol, as many funds are, the names tell. */
function isRepeated(row: AiImportRow, earlier: AiImportRow): boolean {
  const hasSameName = plainName(row.nom) !== "" && plainName(row.nom) === plainName(earlier.nom);
  const isOneSymbol = row.ticker.toUpperCase() === earlier.ticker.toUpperCase();
  return row.ticker && earlier.ticker ? isOneSymbol : hasSameName;
}

/** The same security of the same envelope is one row: the first answer's. */
export function proposeRows(
  answers: readonly AiImportAnswer[],
  active: readonly Account[],
  standard: Account,
): ProposedRows {
  const positions = answers.flatMap(({ success, positions: found }): AiImportPosition[] =>
    success && Array.isArray(found) ? found.filter(isRecord) : [],
  );
  const rows: AiImportRow[] = [];
  const envelopes = new Map<AiImportRow, unknown>();
  const leftOut: LeftOut[] = [];
  for (const { ticker, nom, quantite, prixRevient, cours, devise, ...about } of positions) {
    const perUnit = isInPence(devise) ? 100 : 1;
    const row: AiImportRow = {
      id: newId("row"),
      selected: true,
      ticker: textOf(ticker),
      nom: textOf(nom),
      quantite: amountOf(quantite),
      prixRevient: amountOf(prixRevient, perUnit),
      cours: amountOf(cours, perUnit),
      devise: isInPence(devise) ? "GBP" : textOf(devise).toUpperCase(),
      type: about.type === "ETF" ? "ETF" : "ACTION",
      secteur: textOf(about.secteur),
      accountId: accountFor(about.compte, active, standard).id,
    };
    const kept = rows.find(
      (earlier) => envelopes.get(earlier) === about.compte && isRepeated(row, earlier),
    );
    if (!kept) {
      rows.push(row);
      envelopes.set(row, about.compte);
    } else if (kept.quantite !== row.quantite || !isPartOfOther(kept.nom, row.nom)) {
      leftOut.push({ kept, row });
    }
  }
  return { rows, leftOut };
}

export function notesOf(answers: readonly AiImportAnswer[]): string {
  const notes = answers.map((answer) => textOf(answer.notes)).filter((text) => text !== "");
  return [...new Set(notes)].join(" · ");
}

const isPositive = (text: string) => (parseAmount(text) ?? 0) > 0;

/** A currency that the application doesn't know must not pass for euros. */
export function isIncomplete(row: AiImportRow): boolean {
  const { ticker, nom, quantite, prixRevient, cours, devise } = row;
  // What has no symbol has no quote either: somebody must say what it is worth.
  const isValued = ticker.trim() !== "" || isPositive(cours);
  return !(
    nom.trim() !== "" &&
    isValued &&
    isPositive(quantite) &&
    isPositive(prixRevient) &&
    AI_IMPORT_CURRENCIES.includes(devise)
  );
}

interface Portfolio {
  accounts: readonly Account[];
  customSectors: readonly Sector[];
}

export const isTaken = (row: AiImportRow) => row.selected && !isIncomplete(row);

/** Nothing where its account has gone. */
function lineOf(row: AiImportRow, { accounts, customSectors }: Portfolio): Position | undefined {
  const account = findAccount(accounts, row.accountId);
  if (!account) return undefined;
  const sectors = [...BUILTIN_SECTORS, ...customSectors];
  const isKnownSector = sectors.some(({ id }) => id === row.secteur);
  const createdAt = new Date().toISOString();
  const ticker = row.ticker.trim().toUpperCase();
  const coursManuel = parseAmount(row.cours) ?? undefined;
  return {
    ticker: ticker || manualTicker(row.id),
    nom: row.nom.trim(),
    type: row.type,
    quantite: parseAmount(row.quantite) ?? 0,
    prixRevient: parseAmount(row.prixRevient) ?? 0,
    devise: row.devise,
    stopLoss: null,
    compte: envelopeOfAccountType(account.type),
    compteId: account.id,
    createdAt,
    secteur: isKnownSector ? row.secteur : UNCATEGORIZED_SECTOR_ID,
    ...(!ticker &&
      coursManuel !== undefined && {
        valorisationManuelle: true,
        coursManuel,
        coursManuelDate: createdAt,
      }),
  };
}

/** What the pictures say of each account. */
export function listsOf(rows: readonly AiImportRow[], portfolio: Portfolio): AccountList[] {
  const named = rows.flatMap((row) => {
    const line = lineOf(row, portfolio);
    return line ? [{ row, line }] : [];
  });
  const byAccount = groupBy(named, ({ row }) => row.accountId);
  return Array.from(byAccount, ([accountId, own]) => ({
    accountId,
    snapshot: own.filter(({ row }) => isTaken(row)).map(({ line }) => ({ given: line, line })),
    others: own.filter(({ row }) => !isTaken(row)).map(({ line }) => line),
  }));
}
