/*
 * Turns a row whose operation is known into what the journal takes: an entry with its key, or a
 * refusal with its reason. entryOfRow sends trades, arrivals and dividends to functions of their
 * own and books the rest as money, with a sign that signedMoney settles. Refusals about a security
 * pass through asked, which adds what a question to the user needs. Rows without a clear operation
 * don't come this way: unclear and settled make their outcomes.
 */
import { canHoldForeignTax } from "../../../core/tax/foreignTaxCredit";
import { i18n } from "../../../i18n/i18n";
import type { AboutRow } from "../records";
import { passedOver, type RowOutcome, refused, withoutOperation } from "../toolbox/collector";
import { contentKey } from "../toolbox/ids";
import { taxWithheldOn } from "../toolbox/numbers";
import { namedSecurity } from "../toolbox/securities";
import { sharesReceived } from "../toolbox/shares";
import { notedCurrency, tradeEntry } from "../toolbox/trades";
import { signedMoney } from "./judgeRow";
import type { Operation } from "./operationWords";
import { rateOfDividend, rateOfTrade } from "./ratesOfRows";
import type { ToldRow } from "./toldRow";

const TEXTS = "brokerImport.generic";

/**
 * The file's own reference wins, and then the kind plays no part. Otherwise the key comes from the
 * content, with the ISIN preferred to the ticker.
 */
export function keyOf(row: ToldRow, kind = ""): string {
  const { date, isin, ticker, quantity, amountInId, reference } = row;
  return reference ?? contentKey(date, kind, isin ?? ticker, quantity, amountInId);
}

/**
 * Gives nothing without a date, nor for a row that has neither a security nor an amount other than
 * zero, as there would be nothing to ask about.
 */
function aboutRow(row: ToldRow): AboutRow | undefined {
  const { date, ticker, amount, currency, typeText, quantity = 0 } = row;
  if (!date) return undefined;
  // Keyed by the words of the row, not by an operation: asked and settled thus get the same key
  // for the same row, and an answer meets its question.
  const key = keyOf(row, typeText);
  if (!ticker) return amount ? { date, key } : undefined;
  return {
    date,
    key,
    ...namedSecurity({ ...row, ticker }),
    deviseInstrument: currency,
    ...(quantity > 0 && !amount && { sharesAlone: quantity }),
  };
}

/** The user is asked: the row may change a security's figures, or the cash. */
function asked(row: ToldRow, outcome: RowOutcome): RowOutcome {
  // Without anything to ask about, the outcome goes on unchanged as a plain refusal.
  const about = aboutRow(row);
  return about ? { ...outcome, isMissed: true, about } : outcome;
}

export const unclear = (row: ToldRow, reason: string) => asked(row, passedOver(reason));

/** The user says that it is no operation: what he was asked about it before is no question any more. */
export function settled(row: ToldRow): RowOutcome {
  const about = aboutRow(row);
  const warning = i18n.t(`${TEXTS}.saidNothing`, { type: row.typeText });
  // Keeps the same "about" as the question, but without isMissed.
  return { ...withoutOperation(warning), ...(about && { about }) };
}

function tradeOutcome(type: "BUY" | "SELL", row: ToldRow, date: string): RowOutcome {
  const { ticker, currency, quantity, price: priceLocal, amount, paidIn } = row;
  if (!ticker) return asked(row, refused(i18n.t("brokerImport.row.securityMissing")));
  // A quantity of zero counts as missing.
  if (!quantity) return asked(row, refused(i18n.t(`${TEXTS}.qtyMissing`)));
  // Either figure will do, and a zero is a figure: a price of 0 passes.
  if ((priceLocal ?? amount) === undefined)
    return asked(row, refused(i18n.t(`${TEXTS}.noPriceNoAmount`)));
  // The type says which way the shares go, so a sale written as -4 becomes 4.
  const amounts = { quantity: Math.abs(quantity), priceLocal, amount, costs: [row.fee, row.tax] };
  const rate = rateOfTrade({ ...amounts, currency, paidIn, given: row.rate });
  // A rate of 1 with no other currency noted means that the figures are in euros already, so the
  // security is booked in EUR whatever currency the row names.
  const isInEuros = rate.fxRate === 1 && !rate.amountsIn;
  const deviseInstrument = isInEuros ? "EUR" : currency;
  const security = { date, ...namedSecurity({ ...row, ticker }), deviseInstrument };
  return {
    key: keyOf(row, type),
    entry: tradeEntry({ type, ...security, ...amounts, ...rate }),
  };
}

/** The price, if there is one, is that of the day. */
function arrivalOutcome(row: ToldRow, date: string): RowOutcome {
  const { ticker, quantity, currency } = row;
  if (!ticker) return asked(row, refused(i18n.t("brokerImport.row.securityMissing")));
  // A trade drops the sign, but an arrival with a negative quantity would be shares that leave: it
  // is refused.
  if (!quantity || quantity < 0) return asked(row, refused(i18n.t(`${TEXTS}.qtyMissing`)));
  const shares = { date, ...namedSecurity({ ...row, ticker }), quantity };
  // Keyed as a purchase, since the shares come in.
  return { key: keyOf(row, "BUY"), entry: sharesReceived(shares, currency) };
}

function dividendOutcome(row: ToldRow, date: string, areInEuros: () => boolean): RowOutcome {
  const { ticker, currency, quantity = 0, price: priceLocal, amount, tax, paidIn } = row;
  if (!ticker) return asked(row, refused(i18n.t("brokerImport.row.dividendSecurityMissing")));
  // Only a missing amount is refused; a zero goes on.
  if (amount === undefined) {
    return asked(row, refused(i18n.t("brokerImport.row.dividendMissing")));
  }
  const isForeign = currency !== "EUR";
  // The currency of payment settles whether a foreign dividend came in euros. areInEuros is called
  // only when the row doesn't tell it.
  const { fxRate, amountsIn, givenRate } = rateOfDividend(
    {
      currency,
      quantity: Math.abs(quantity),
      priceLocal,
      amount,
      costs: [tax],
      paidIn,
      given: row.rate,
    },
    isForeign && (paidIn ? paidIn === "EUR" : areInEuros()),
  );
  const isInEuros = isForeign && fxRate === 1 && !amountsIn;
  const security = namedSecurity({ ...row, ticker });
  // Some banks tell what is left of it, others what it was: of a foreign share that isn't the same.
  const isPerhapsNet = tax === undefined && !row.isBeforeTax && canHoldForeignTax(security);
  // A tax that is told, even zero, is booked; untoldTax needs it to be missing, so an entry has
  // one or the other at most. At a rate of 0.5, an amount of 10 gives an amountLocal of 20.
  return {
    key: keyOf(row, "DIVIDEND"),
    entry: {
      type: "DIVIDEND",
      date,
      ...security,
      deviseInstrument: isInEuros ? "EUR" : currency,
      fxRate,
      amountLocal: amount / fxRate,
      amountEur: amount,
      ...(tax !== undefined && { withholdingTaxEur: taxWithheldOn(amount, tax) }),
      ...(isPerhapsNet && { untoldTax: "amount" }),
      ...notedCurrency(amountsIn, givenRate),
    },
  };
}

/** What the journal gets of a row whose operation is known. */
export function entryOfRow(
  operation: Operation,
  row: ToldRow,
  areInEuros: () => boolean,
): RowOutcome {
  const { date = "", ticker, amount, paidIn, currency, rate } = row;
  if (operation === "BUY" || operation === "SELL") return tradeOutcome(operation, row, date);
  if (operation === "arrival") return arrivalOutcome(row, date);
  if (operation === "DIVIDEND") return dividendOutcome(row, date, areInEuros);
  // From here on the row is about money, and without an amount there is nothing to book.
  if (amount === undefined) return refused(i18n.t("brokerImport.row.cashMissing"));
  const money = {
    date,
    amountEur: signedMoney(operation, row, amount),
    ...notedCurrency(paidIn ?? currency, rate),
  };
  // With a security, the tax becomes a correction tied to it. Without one it falls through to a
  // plain fee below; both use FEE in their key.
  if (operation === "purchaseTax" && ticker) {
    const named = namedSecurity({ ...row, ticker });
    const tax = { ...money, ...named, reason: "other", isPurchaseTax: true } as const;
    return { key: keyOf(row, "FEE"), idKind: "FEE", entry: { type: "CORRECTION", ...tax } };
  }
  // A transfer takes its type from its sign: -500 is a withdrawal, while zero counts as a deposit.
  const ofSign = money.amountEur < 0 ? "CASH_WITHDRAWAL" : "CASH_DEPOSIT";
  const type = operation === "transfer" ? ofSign : operation === "purchaseTax" ? "FEE" : operation;
  // The cast only satisfies the compiler; the type at run time is the one worked out above.
  return { key: keyOf(row, type), entry: { type: type as "FEE", ...money } };
}
