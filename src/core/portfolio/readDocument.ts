/*
 * Turns whatever was stored as the portfolio into a complete document, and tells whether it
 * differs from the stored one. Lists and maps are first reduced to usable shapes, then lines,
 * sectors, accounts and holders pass through their migrations and defaults. Most of the repair
 * check compares references, so those helpers have to hand back the same object when they change
 * nothing; otherwise an intact document would count as repaired.
 */
import { type Account, type CashByEnvelope, EMPTY_CASH, type Titulaire } from "../accounts/records";
import {
  assignDefaultOwner,
  buildDefaultAccounts,
  ensureDefaultTitulaire,
} from "../accounts/rules";
import type { Sector } from "../reference/sectors";
import { isRecord } from "../settings/storedValues";
import {
  dropAutreSectorOverrides,
  migrateCompteId,
  migrateEtfType,
  migrateMetalIds,
  migratePenceToGbp,
} from "./migrations";
import type { PortfolioDocument, Position } from "./records";
import { emptyPortfolio } from "./state";

interface ReadPortfolio {
  document: PortfolioDocument;
  /** The stored form lacked something or was outdated: write it back. */
  isRepaired: boolean;
  /** Some tickers lost a sector that says nothing. */
  isMissingSectors: boolean;
}

/**
 * Keeps the entries that are records, in their order; their fields are not checked, the type is
 * only asserted.
 */
function recordsOf<Item>(value: unknown): Item[] {
  return Array.isArray(value) ? value.filter(isRecord).map((item) => item as Item) : [];
}

function textsOf(value: unknown): Record<string, string> {
  return isRecord(value) ? (value as Record<string, string>) : {};
}

/**
 * With `{ PEA: 1200, CTO: "50" }` PEA stays 1200, while CTO falls back to its value in
 * `EMPTY_CASH`, as text, NaN and infinite numbers do.
 */
function cashOf(value: unknown): CashByEnvelope {
  const stored = isRecord(value) ? value : {};
  const amount = (envelope: "PEA" | "CTO") => {
    const eur = stored[envelope];
    return typeof eur === "number" && Number.isFinite(eur) ? eur : EMPTY_CASH[envelope];
  };
  return { PEA: amount("PEA"), CTO: amount("CTO") };
}

/** Completes documents of earlier versions and of restored backups, which lack some fields. */
export function readPortfolio(stored: unknown): ReadPortfolio {
  // Without a stored record there is nothing to repair, so the empty document isn't marked for
  // writing back.
  if (!isRecord(stored)) {
    return { document: emptyPortfolio(), isRepaired: false, isMissingSectors: false };
  }
  const storedLines = recordsOf<Position>(stored.positions).filter(
    (line) => typeof line.ticker === "string",
  );
  // Runs from the inside out: account ids, pence, ETF types, metal ids. The lines must keep their
  // places, because the check below compares them with the stored ones by index.
  const positions = migrateMetalIds(
    migrateEtfType(migratePenceToGbp(migrateCompteId(storedLines))),
  );
  const storedSectors = textsOf(stored.tickerSectors);
  const tickerSectors = dropAutreSectorOverrides(storedSectors);
  const liquidites = cashOf(stored.liquidites);
  const apportsNets = cashOf(stored.apportsNets);
  const storedAccounts = recordsOf<Account>(stored.accounts);
  // The two flags tell whether a line belongs to the default PEA or CTO account, by its account id
  // or by its envelope.
  const builtAccounts = buildDefaultAccounts(
    liquidites,
    apportsNets,
    storedAccounts,
    positions.some((line) => line.compteId === "pea-default" || line.compte === "PEA"),
    positions.some((line) => line.compteId === "cto-default" || line.compte === "CTO"),
  );
  const accounts = assignDefaultOwner(builtAccounts);
  const storedHolders = recordsOf<Titulaire>(stored.titulaires);
  const titulaires = ensureDefaultTitulaire(storedHolders, new Date().toISOString());
  const isMissingSectors = tickerSectors !== storedSectors;
  return {
    document: {
      positions,
      liquidites,
      apportsNets,
      accounts,
      titulaires,
      customSectors: recordsOf<Sector>(stored.customSectors),
      tickerSectors,
      marketSymbols: textsOf(stored.marketSymbols),
      isDemoMode: stored.isDemoMode === true,
    },
    isRepaired:
      isMissingSectors ||
      positions.some((line, index) => line !== storedLines[index]) ||
      accounts !== builtAccounts ||
      accounts.length !== storedAccounts.length ||
      titulaires !== storedHolders,
    isMissingSectors,
  };
}
