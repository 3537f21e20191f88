/*
 * Reads two kinds of table from one broker: a list of held positions, or a journal of movements.
 * The headers decide which reader runs, and both send an outcome for their rows to a collector
 * that builds the result. Positions become tickers with a market suffix, while a movement is
 * sorted by the beginning of its label into a trade, dividend, cash or share entry. Rows that
 * can't be used end as errors or notes, so one bad row doesn't stop the others.
 */
import { exchangeOfMarketCode } from "../../../core/reference/exchanges";
import { isIsin } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, Cell, ImportSheet } from "../records";
import {
  cellText,
  contentOf,
  createRowReader,
  filledRows,
  hasWord,
  normalizeHeader,
} from "../toolbox/cells";
import {
  createCollector,
  type DraftEntry,
  passedOver,
  type RowOutcome,
  refused,
} from "../toolbox/collector";
import { readDay } from "../toolbox/dates";
import { readLeadingNumber, toCents } from "../toolbox/numbers";
import { EMPTY_FILE } from "../toolbox/parseTable";
import { namedSecurity } from "../toolbox/securities";
import { ARRIVAL_WORDS, sharesAlone, sharesReceived } from "../toolbox/shares";
import { tradeEntry } from "../toolbox/trades";

const TEXTS = "brokerImport.bourseDirect";
const SNAPSHOT_NAME = "Bourse Direct (snapshot positions)";

/** A unit in parentheses and the blanks don't tell two headers apart: "PRU (EUR)" is "PRU". */
export const positionsHeaderKey = (name: string) =>
  normalizeHeader(name)
    .replace(/\([^()]*\)/g, "")
    .replace(/\s/g, "");
/**
 * Keeps the unit, so a header such as "Débit (€)" has to be matched by its beginning and not as a
 * whole.
 */
export const transactionsHeaderKey = normalizeHeader;

const FUND_NAMES = [
  "scpi",
  "epargne fonciere",
  "primopierre",
  "sofidy",
  "corum origin",
  "efimmo",
  "placement immobilier",
];
/**
 * Anchored at both ends: SCPI00000123 counts, with any case, but a code with fewer or more digits
 * doesn't.
 */
const isFundCode = (ticker: string) => /^SCPI\d{8}$/i.test(ticker);

/** Registered shares held long enough for a bonus are quoted as the ordinary ones. */
const LOYALTY_SHARES = new Map([
  [
    "AL.PA",
    { ticker: "AI.PA", isin: "FR0000120073", nom: "Air Liquide", text: "airLiquideLoyalty" },
  ],
]);

/**
 * Accepted headers per role. ISIN stands among the tickers, so a file without a ticker column
 * still gives a reference.
 */
const POSITION_COLUMNS = {
  name: ["Nom", "Libellé"],
  ticker: ["Ticker", "Code", "Symbol", "ISIN"],
  place: ["Place", "Marché"],
  quantity: ["Quantité", "Qté", "Qty"],
  cost: ["PRU (EUR)", "PRU EUR", "PRU", "Prix de revient"],
};

const hasAll = (keys: readonly string[], wanted: readonly string[]) =>
  wanted.every((name) => keys.includes(name));

/** Some files name the ISIN in the place of the ticker. */
export function hasPositionsLayout({ columns }: ImportSheet): boolean {
  // Keys are compared whole, so "PRU (EUR)" matches "pru" because its unit and blanks were
  // removed.
  const keys = columns.map(positionsHeaderKey);
  const isNamed = keys.includes("ticker") || hasAll(keys, ["isin", "devise", "valorisation"]);
  return isNamed && hasAll(keys, ["nom", "quantite", "pru"]);
}

/**
 * Date, ISIN and price must match exactly, and quantity may be written in full or as "qte". Label,
 * debit and credit need just the right beginning, since a unit may follow.
 */
export function hasTransactionsLayout({ columns }: ImportSheet): boolean {
  const keys = columns.map(transactionsHeaderKey);
  const starts = (beginning: string) => keys.some((key) => key.startsWith(beginning));
  return (
    hasAll(keys, ["date", "isin", "cours"]) &&
    (keys.includes("quantite") || keys.includes("qte")) &&
    ["designation", "debit", "credit"].every(starts)
  );
}

/**
 * An empty or unreadable cell becomes 0, which the checks for quantity and cost then refuse.
 */
const parsePositionNumber = (cell: Cell) => readLeadingNumber(cell) ?? 0;

/**
 * Turns each held line into a position in euros. Fund lines are also gathered on the way, for one
 * common note at the end.
 */
function readPositions(sheet: ImportSheet, accountId: string) {
  const collector = createCollector({
    importerId: "bourseDirect",
    displayName: SNAPSHOT_NAME,
    accountId,
  });
  const read = createRowReader(sheet, POSITION_COLUMNS, positionsHeaderKey);
  const funds: string[] = [];
  for (const [index, cells] of filledRows(sheet)) {
    const row = read(cells);
    const name = cellText(row.name);
    const reference = cellText(row.ticker);
    // A row with neither name nor reference, such as one with a total alone, is skipped without an
    // error.
    if (!name && !reference) continue;
    if (!reference) {
      collector.add(index, refused(i18n.t("brokerImport.row.tickerMissing")));
      continue;
    }
    const quantite = parsePositionNumber(row.quantity);
    const prixRevient = parsePositionNumber(row.cost);
    if (quantite <= 0) {
      const error = i18n.t(`${TEXTS}.invalidQty`, { ticker: reference });
      // The reference goes along with the error, so the refused line can be told by its security
      // and not just its row.
      collector.add(index, { error, reference });
      continue;
    }
    if (prixRevient <= 0) {
      collector.add(index, {
        error: i18n.t("brokerImport.row.costInvalid", { what: reference }),
        reference,
      });
      continue;
    }

    // Either sign is enough: the form of the code, or a known word in the name. It is settled
    // first because a fund gets no market suffix below.
    const isFund = isFundCode(reference) || hasWord(name ?? "", FUND_NAMES);
    const placeCode = cellText(row.place)?.toUpperCase();
    const listing = exchangeOfMarketCode(placeCode ?? "");
    const code = reference.toUpperCase();
    // A bare symbol has no dot and is neither an ISIN nor a fund code; it alone takes the market's
    // suffix. MC on XPAR becomes MC.PA, while a reference that already has its suffix stays as it
    // is.
    const isBare = !isFund && !code.includes(".") && !isIsin(code);
    const ticker = isBare ? code + (listing?.suffix ?? "") : code;
    const loyalty = LOYALTY_SHARES.get(ticker);
    // The replacement's ISIN comes first; otherwise a reference that is itself an ISIN serves as
    // both ticker and ISIN.
    const isin = loyalty?.isin ?? (isIsin(ticker) && !isFund ? ticker : undefined);
    const isEtf = hasWord(name ?? "", ["etf", "tracker"]);
    const warnings = [];
    // An unknown market doesn't refuse the line. The symbol is kept without a suffix and the
    // warning tells the user so. An empty place gives no warning.
    if (placeCode && !listing) {
      warnings.push(i18n.t(`${TEXTS}.unknownPlace`, { place: placeCode, ticker: reference }));
    }
    // The position is stored under another ticker than the file's, so the user is told of the
    // change.
    if (loyalty) {
      const label = i18n.t(`${TEXTS}.${loyalty.text}`);
      const values = { name: name ?? reference, label, yahoo: loyalty.ticker, isin };
      warnings.push(i18n.t(`${TEXTS}.primeRemapWarning`, values));
    }
    if (isFund) funds.push(name ?? reference);
    // The spreads leave a field out entirely when there is nothing to say, rather than storing
    // undefined. For the type, a fund takes precedence over the words "etf" and "tracker".
    collector.add(index, {
      warnings,
      reference,
      position: {
        ticker: loyalty?.ticker ?? ticker,
        nom: loyalty?.nom ?? name ?? ticker,
        quantite,
        prixRevient,
        devise: "EUR",
        // An American symbol has no suffix.
        ...(isBare && listing?.suffix === "" && { isListed: true }),
        ...(listing?.group && { bourse: listing.group }),
        ...(isin && { isin }),
        type: isFund ? "SCPI" : isEtf ? "ETF" : "ACTION",
      },
    });
  }
  if (funds.length > 0) {
    const values = { count: funds.length, labels: funds.join(", ") };
    // One note for the whole file, filed under row 0, whatever the number of funds.
    collector.add(0, passedOver(i18n.t(`${TEXTS}.scpiDetected`, values)));
  }
  return collector.finish(sheet.rows.length, {
    kind: "positions_snapshot",
    notices: [i18n.t("brokerImport.bourseDirect.snapshotNotice")],
  });
}

const MOVEMENT_COLUMNS = ["date", "designation", "titre", "isin", "quantite", "cours"] as const;
const AMOUNT_COLUMNS = ["debit", "credit"] as const;

/** The file's own name of each column, which may say more than its beginning. */
function movementColumns({ columns }: ImportSheet) {
  // Takes the first column with that beginning and drops the rest, so a second debit column, for
  // instance, is not read.
  const named = (beginning: string) =>
    columns.filter((name) => transactionsHeaderKey(name).startsWith(beginning)).slice(0, 1);
  const roles = [...MOVEMENT_COLUMNS, ...AMOUNT_COLUMNS];
  const found = roles.map((role) => [role, named(role)] as const);
  const names = Object.fromEntries(found) as Record<(typeof roles)[number], string[]>;
  // "Qté" is tried when no column begins with "quantite"; a role that isn't found keeps an empty
  // list.
  return names.quantite.length > 0 ? names : { ...names, quantite: named("qte") };
}

type Movement = Record<"designation" | "titre" | "isin", string> & {
  date: string;
  /**
   * Without its sign: the file may write -20 for shares that leave, and the label decides the
   * direction.
   */
  quantity: number;
  /**
   * Undefined when the cell has no number, which is not the same as a price of 0: a trade at 0 is
   * accepted, one without a price is refused.
   */
  price: number | undefined;
  /** What came into the account; negative for what left it. */
  net: number;
};

/**
 * Sorts a movement by the normalised beginning of its label. The order of the checks matters: the
 * tax on a purchase must come before the general taxes, and the words for arriving shares before
 * "attribution". A label that fits but lacks the figures its check asks for falls through, down to
 * the note at the end.
 */
function movementOutcome(movement: Movement, key: string): RowOutcome {
  const { date, designation, titre, isin, quantity, price, net } = movement;
  const kind = transactionsHeaderKey(designation);
  const starts = (...beginnings: string[]) => beginnings.some((text) => kind.startsWith(text));
  // The ISIN is preferred and the title stands in for it; both are empty for pure cash rows.
  const ticker = isin || titre;
  const named = { date, ...namedSecurity({ ticker, isin, instrumentName: titre || isin }) };
  const security = { ...named, deviseInstrument: "EUR", fxRate: 1 };
  if (starts("achat", "ach cpt", "vente", "vte cpt", "rachat")) {
    if (quantity <= 0 || price === undefined || price < 0) {
      return refused(
        i18n.t("brokerImport.row.quantityOrPriceInvalid", { what: designation, name: titre }),
      );
    }
    const isBuy = starts("achat", "ach cpt");
    const value = quantity * price;
    // A row without an amount takes quantity times price, which makes its fee 0.
    const paid = Math.abs(net) || value;
    // The fee is the gap between the amount and the value. Buying 10 at 100 for 1,002 gives 2;
    // selling 5 at 120 for 598.01 gives 1.99. A gap the other way round is cut to 0, so a fee is
    // never negative.
    const fee = Math.max(0, toCents(isBuy ? paid - value : value - paid));
    const type = isBuy ? "BUY" : "SELL";
    const amounts = { quantity, priceLocal: price, amount: paid, costs: [fee] };
    return { key, entry: tradeEntry({ type, ...security, ...amounts, amountIs: "withCosts" }) };
  }
  if (starts("coupon")) {
    // Without an amount there is nothing to book, so the row is refused rather than stored as a
    // dividend of 0.
    if (net === 0) return refused(i18n.t("brokerImport.row.couponMissing", { name: titre }));
    // A coupon taken back stays negative.
    const amounts = { amountLocal: net, amountEur: net, untoldTax: "amount" } as const;
    return { key, entry: { type: "DIVIDEND", ...security, ...amounts } };
  }
  // The sign is the caller's: a debit is negative, whichever type is passed.
  const cash = (type: "FEE" | "CASH_DEPOSIT" | "CASH_WITHDRAWAL", amountEur: number) => {
    return { key, entry: { type, date, amountEur } };
  };
  // Tied to a security, the tax belongs to that purchase: 4 on a buy of 1,002 makes its shares
  // cost 1,006. Without a security it falls to the next check and becomes a plain fee.
  if (named.ticker && (kind === "ttf" || starts("taxe transac"))) {
    const tax = { amountEur: net, reason: "other", isPurchaseTax: true } as const;
    const entry: DraftEntry = { type: "CORRECTION", ...named, ...tax };
    return { key, idKind: "FEE", entry };
  }
  // What is given back is a credit.
  if (kind === "ttf" || starts("taxe", "droits de garde", "frais", "regularisation")) {
    return cash("FEE", net);
  }
  if (starts("virement", "versement", "reglement espece", "investissement espece")) {
    // The sign chooses the type, since the same label may stand for money in either direction.
    return cash(net >= 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL", net);
  }
  // From another broker, with what they had cost there.
  if (starts("virt titres", "transfert valeur") && quantity > 0 && price !== undefined) {
    // 20 shares at 10 carry a cost of -200. The mark isReceived keeps them apart from a buy that
    // was paid from this account.
    const cost = { priceLocal: price, amountEur: -toCents(quantity * price), isReceived: true };
    return { key, entry: { type: "BUY", ...security, quantity, ...cost } };
  }
  // Shares moved and no money did; the next three checks need this, so that a row with an amount
  // isn't taken for a mere movement of shares.
  const areSharesAlone = quantity > 0 && net === 0;
  if (starts(...ARRIVAL_WORDS) && areSharesAlone) {
    return { key, entry: sharesReceived({ ...named, quantity }) };
  }
  if (starts("division") && areSharesAlone) {
    // The quantity is what is added to the holding, not the new total or a ratio.
    return { key, entry: { type: "SPLIT", ...named, addedShares: quantity } };
  }
  if (starts("attribution") && areSharesAlone) {
    return { key, entry: sharesAlone({ ...named, quantity }) };
  }
  if (starts("indemnisation") && quantity > 0 && net > 0) {
    // The shares go out against money. A file's -20 was read as 20, so the minus is put back here;
    // 260 received for shares that cost 200 then leaves a gain of 60.
    return { key, entry: { type: "MERGER", ...named, quantity: -quantity, amountEur: net } };
  }
  if (starts("especes sur ost", "rompu") && net !== 0) {
    // Money for fractions: the quantity of 0 leaves the number of shares as it is.
    return { key, entry: { type: "MERGER", ...named, quantity: 0, amountEur: net } };
  }
  // An unknown label is passed over with a note, not refused. Its security goes along, and the
  // quantity too when shares moved without money, so the reader learns which holding may be
  // incomplete.
  return passedOver(i18n.t(`${TEXTS}.unknownDesignation`, { designation }), {
    key,
    ...named,
    deviseInstrument: "EUR",
    ...(areSharesAlone && { sharesAlone: quantity }),
  });
}

/** The column tells the direction, whatever sign stands in it. */
const parseMovementNumber = (cell: Cell) => Math.abs(readLeadingNumber(cell) ?? 0);

/**
 * Reads the rows into movements, gives each to movementOutcome and adds the row's content to the
 * outcome.
 */
function readMovements(sheet: ImportSheet, accountId: string) {
  const displayName = "Bourse Direct";
  const collector = createCollector({ importerId: "bourseDirect", displayName, accountId });
  const read = createRowReader(sheet, movementColumns(sheet));
  for (const [index, cells] of filledRows(sheet)) {
    const row = read(cells);
    const dateText = cellText(row.date) ?? "";
    // The date is checked before the rest, because the key and the entries are built with it.
    const date = readDay(dateText);
    if (!date) {
      collector.add(index, refused(i18n.t("brokerImport.row.dateInvalid", { date: dateText })));
      continue;
    }
    const [designation = "", titre = "", isin = ""] = [row.designation, row.titre, row.isin].map(
      (cell) => cellText(cell) ?? "",
    );
    // Net is credit minus debit, both without sign: a debit of 1,002 gives -1,002 and a credit of
    // 12 gives 12. Rounding to cents removes the remainders of binary fractions.
    const movement = {
      date,
      designation,
      titre,
      isin,
      quantity: parseMovementNumber(row.quantite),
      price: readLeadingNumber(row.cours),
      net: toCents(parseMovementNumber(row.credit) - parseMovementNumber(row.debit)),
    };
    // Index 0 is the line below the header, hence 2 for the first row. The number changes when the
    // same movement stands elsewhere in another export.
    const outcome = movementOutcome(movement, `${index + 2}-${date}-${isin || titre}`);
    // The content is that of the cells themselves, which doesn't depend on where the row stands in
    // the file.
    collector.add(index, { ...outcome, content: contentOf(row) });
  }
  return collector.finish(sheet.rows.length, { meta: { layout: "transactions" } });
}

/** Two files: the positions of today, or the movements that led to them. */
export const bourseDirectImporter: BrokerImporter = {
  id: "bourseDirect",
  displayName: SNAPSHOT_NAME,
  detect: ({ sheets: [sheet] }) =>
    sheet !== undefined && (hasPositionsLayout(sheet) || hasTransactionsLayout(sheet)),
  parse: ({ sheets: [sheet] }, accountId) => {
    if (sheet) {
      // A table that fits both layouts is read as positions; movements need their own layout and
      // not the other.
      const isHistory = hasTransactionsLayout(sheet) && !hasPositionsLayout(sheet);
      return (isHistory ? readMovements : readPositions)(sheet, accountId);
    }
    // Without a sheet the answer is still a complete result, with one error and no rows.
    const target = { importerId: "bourseDirect", displayName: SNAPSHOT_NAME, accountId };
    const collector = createCollector(target);
    collector.add(0, refused(EMPTY_FILE));
    return collector.finish(0, { kind: "positions_snapshot" });
  },
};
