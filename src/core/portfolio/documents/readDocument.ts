/*
 * Turns an unknown stored value into a complete portfolio document, and turns the store's state
 * back into its stored form. Reading first sorts out records that lack their basic fields, then
 * drops wrong optional fields, fills in defaults, migrates lines and completes accounts and
 * holders. Rejected records travel in `unreadable` and are appended again on writing, so a save
 * doesn't lose them. Changes are detected by comparing references, so the helpers have to return
 * the same object when they change nothing.
 */
import type { Account, AddedContribution, CashByEnvelope, Titulaire } from "../../accounts/records";
import {
  assignDefaultOwner,
  buildDefaultAccounts,
  ensureDefaultTitulaire,
} from "../../accounts/rules";
import { dayKey } from "../../format/calendar";
import type { Sector } from "../../reference/sectors";
import { hasFields, readRecords, withoutWrongFields } from "../../storage/storedRecords";
import { isRecord } from "../../storage/storedValues";
import type { OpeningCost, PortfolioDocument, Position, SaidOfLine } from "../records";
import { emptyPortfolio } from "../state";
import {
  dropAutreSectorOverrides,
  migrateCompteId,
  migrateEtfType,
  migrateMetalIds,
  migratePenceToGbp,
  withMissingAmountDays,
  withMissingLineDays,
} from "./migrations";

interface ReadPortfolio {
  document: PortfolioDocument;
  /** The stored form lacked something or was outdated: write it back. */
  isRepaired: boolean;
  /** Some tickers lost a sector that says nothing. */
  isMissingSectors: boolean;
}

/**
 * A line without these four fields can't be valued, so it is set aside as unreadable instead of
 * being completed. Other fields are checked later, one by one, and cost at most themselves.
 */
const isPosition = hasFields<Position>({
  ticker: "text",
  quantite: "amount",
  prixRevient: "amount",
  devise: "name",
});
const isAccount = hasFields<Account>({ id: "text", type: "text", label: "text" });

/**
 * One bad item fails the whole list, and an empty list passes.
 */
const isListOf = (isItem: (value: unknown) => boolean) => (value: unknown) =>
  Array.isArray(value) && value.every(isItem);

/**
 * Returns its argument itself when nothing is wrong. `isSaid` relies on this: a different object
 * means that some field was dropped.
 */
const soundlySaid = withoutWrongFields<SaidOfLine>({
  quantite: "amount",
  prixRevient: "amount",
  eurRate: "amount",
  coursManuel: "amount",
  montant: "amount",
  parts: "amount",
  prixPart: "amount",
  onTopOf: "text",
  isInterest: "yes or no",
  entry: "text",
  typedOn: "text",
});
/**
 * The date is the one field that a saying can't do without; those listed above may be absent.
 */
const isDated = hasFields<SaidOfLine>({ date: "text" });
const isSaid = (value: unknown): value is SaidOfLine =>
  isDated(value) && soundlySaid(value) === value;

const usableLine = withoutWrongFields<Position>({
  nom: "text",
  // Null is a valid value: it is what `withKnownName` gives a line that has no stop.
  stopLoss: (value) => value === null || Number.isFinite(value),
  type: "name",
  compte: "name",
  bourse: "name",
  secteur: "name",
  compteId: "text",
  dateAchat: "text",
  createdAt: "text",
  notes: "text",
  isin: "text",
  id: "text",
  asOf: "text",
  eurRate: "amount",
  isCostUnknown: "yes or no",
  isListed: "yes or no",
  said: isListOf(isSaid),
  openingCost: hasFields<OpeningCost>({
    date: "text",
    typedOn: "text",
    unitEur: "amount",
    fxRate: "amount",
  }),
  versements: isListOf((value) => isSaid(value) && "montant" in value),
  valorisationManuelle: "yes or no",
  coursManuel: "amount",
  coursManuelDate: "text",
  libelle: "text",
  metalUnit: isRecord,
});

const isAddedContribution = hasFields<AddedContribution>({
  date: "text",
  montantEur: "amount",
  ligne: "text",
  // May be absent, but null or text fails the contribution, and with it the whole list of
  // `apportsAjoutes`.
  alreadyPaidEur: (eur) => eur === undefined || Number.isFinite(eur),
});

/**
 * The cash and the contributions aren't listed here because `withKnownFields` checks them itself
 * and replaces a bad amount with 0.
 */
const usableAccount = withoutWrongFields<Account>({
  type: "name",
  currency: "name",
  createdAt: "text",
  ownerId: "text",
  broker: "text",
  archivedAt: "text",
  liquiditesAsOf: "text",
  apportsNetsAsOf: "text",
  apportsAjoutes: isListOf(isAddedContribution),
  apportsCompris: isListOf((value): value is string => typeof value === "string"),
  typedBeforeArchive: hasFields<NonNullable<Account["typedBeforeArchive"]>>({
    liquidites: "amount",
    apportsNets: "amount",
  }),
  tauxImpositionMoyenPct: "amount",
  versementsProgrammes: Array.isArray,
  echeancesVersement: Array.isArray,
});

const isHolder = hasFields<Titulaire>({ id: "text", nom: "text" });
const isSector = hasFields<Sector>({ id: "text", label: "text" });

const recordsOf = <Item>(value: unknown, isUsable: (record: unknown) => record is Item) =>
  readRecords(value, isUsable, "portfolioStore");

function textsOf(value: unknown): Record<string, string> {
  // Builds a new object on each call, so two results can't be compared by reference;
  // `readPortfolio` keeps the one it compares with.
  if (!isRecord(value)) return {};
  const texts = Object.entries(value).filter(
    (entry): entry is [string, string] => typeof entry[1] === "string",
  );
  return Object.fromEntries(texts);
}

/** An amount that isn't known counts as none, as in a new account. */
const amountOf = (eur: unknown) => (typeof eur === "number" && Number.isFinite(eur) ? eur : 0);

function cashOf(value: unknown): CashByEnvelope {
  // Both envelopes are present in the result whatever was stored: `{ PEA: 100, CTO: "x" }` gives
  // 100 and 0.
  const stored = isRecord(value) ? value : {};
  return { PEA: amountOf(stored.PEA), CTO: amountOf(stored.CTO) };
}

/** Without a type it is taxed as a securities account, like those of types that aren't known yet. */
function withKnownFields(stored: Account): Account {
  const account = usableAccount(stored);
  const { type = "cto" } = account;
  const liquidites = amountOf(account.liquidites);
  const apportsNets = amountOf(account.apportsNets);
  // Strict comparison also catches absent amounts: a missing `liquidites` became 0, and undefined
  // isn't 0. A complete account keeps its reference.
  const isComplete =
    account.type === type &&
    account.liquidites === liquidites &&
    account.apportsNets === apportsNets;
  return isComplete ? account : { ...account, type, liquidites, apportsNets };
}

/** A line that lost its name is still found under its ticker, and without a kind it is a share. */
function withKnownName(stored: Position): Position {
  const line = usableLine(stored);
  // The defaults replace undefined alone, so an empty name stays empty and a null stop stays null.
  const { nom = line.ticker, type = "ACTION", stopLoss = null } = line;
  const isComplete = line.nom === nom && line.type === type && line.stopLoss === stopLoss;
  return isComplete ? line : { ...line, nom, type, stopLoss };
}

/** What of the store's state belongs to the stored document. */
export function storedPortfolio(state: PortfolioDocument) {
  // `unreadable` is taken apart here and has no key of its own in the result: its records go back
  // to the end of the lists they came from, where the next reading sorts them out again.
  const { liquidites, apportsNets, tickerSectors, isDemoMode, unreadable } = state;
  return {
    liquidites,
    apportsNets,
    tickerSectors,
    marketSymbols: state.marketSymbols,
    priceSymbols: state.priceSymbols,
    marketKinds: state.marketKinds,
    isDemoMode,
    positions: [...state.positions, ...(unreadable.positions ?? [])],
    accounts: [...state.accounts, ...(unreadable.accounts ?? [])],
    titulaires: [...state.titulaires, ...(unreadable.titulaires ?? [])],
    customSectors: [...state.customSectors, ...(unreadable.customSectors ?? [])],
  };
}

/** Completes documents and backups that lack some fields. */
export function readPortfolio(stored: unknown): ReadPortfolio {
  if (!isRecord(stored)) {
    // Nothing usable was stored, as on a first start. `isRepaired` stays false, so no rewrite is
    // asked for.
    return { document: emptyPortfolio(), isRepaired: false, isMissingSectors: false };
  }
  const lines = recordsOf(stored.positions, isPosition);
  const storedLines = lines.records.map(withKnownName);
  // Taken once, so that lines and accounts completed in the same reading get the same day, even
  // around midnight.
  const today = dayKey(new Date());
  // The innermost step runs first. These steps have to keep the number and order of the lines, as
  // `isRepaired` compares them by index with `storedLines`. An untouched line must also keep its
  // reference, or each reading would ask for a rewrite.
  const positions = withMissingLineDays(
    migrateMetalIds(migrateEtfType(migratePenceToGbp(migrateCompteId(storedLines)))),
    today,
  );
  const storedSectors = textsOf(stored.tickerSectors);
  const tickerSectors = dropAutreSectorOverrides(storedSectors);
  const liquidites = cashOf(stored.liquidites);
  const apportsNets = cashOf(stored.apportsNets);
  const knownAccounts = recordsOf(stored.accounts, isAccount);
  const storedAccounts = knownAccounts.records.map(withKnownFields);
  // The two flags say whether some line lies in the PEA or the CTO, by its account id or its
  // envelope. They are worked out from the migrated lines, so the ids set by `migrateCompteId`
  // count. An account added here makes the list longer than the stored one, which counts as a
  // repair.
  const builtAccounts = buildDefaultAccounts(
    liquidites,
    apportsNets,
    storedAccounts,
    positions.some((line) => line.compteId === "pea-default" || line.compte === "PEA"),
    positions.some((line) => line.compteId === "cto-default" || line.compte === "CTO"),
  );
  const accounts = withMissingAmountDays(assignDefaultOwner(builtAccounts), today);
  const holders = recordsOf(stored.titulaires, isHolder);
  const storedHolders = holders.records;
  // The same array comes back when no holder had to be added; `isRepaired` tests just that.
  const titulaires = ensureDefaultTitulaire(storedHolders, new Date().toISOString());
  const sectors = recordsOf(stored.customSectors, isSector);
  // A new object means that some override was dropped. This asks for a rewrite too, so the sectors
  // don't count as missing again at the next start.
  const isMissingSectors = tickerSectors !== storedSectors;
  return {
    document: {
      positions,
      liquidites,
      apportsNets,
      accounts,
      titulaires,
      customSectors: sectors.records,
      tickerSectors,
      marketSymbols: textsOf(stored.marketSymbols),
      priceSymbols: textsOf(stored.priceSymbols),
      marketKinds: textsOf(stored.marketKinds),
      isDemoMode: stored.isDemoMode === true,
      unreadable: {
        positions: lines.unreadable,
        accounts: knownAccounts.unreadable,
        titulaires: holders.unreadable,
        customSectors: sectors.unreadable,
      },
    },
    isRepaired:
      isMissingSectors ||
      positions.some((line, index) => line !== storedLines[index]) ||
      accounts.length !== storedAccounts.length ||
      accounts.some((account, index) => account !== builtAccounts[index]) ||
      titulaires !== storedHolders,
    isMissingSectors,
  };
}
