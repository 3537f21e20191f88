/*
 * Checks the texts of the transaction form and returns translated messages for the fields that
 * fail. Each transaction type has a list of rules, and a rule joins a field, a check and the key
 * of its message. Checks receive the whole form beside the field's text, so one field can be
 * weighed against another. Before a rule runs, the minus signs that a statement may have written
 * are taken off, so the rules see the same figures as the reckoning of amounts does.
 */
import { parseAmount } from "../../../core/format/parseAmount";
import type { TransactionType } from "../../../core/journal/records";
import { i18n } from "../../../i18n/i18n";
import { doAmountsAddUp, taxesOfForm } from "./dividendForm";
import type { ManualTxForm } from "./formFields";
import { withoutStatementSigns } from "./statementSigns";

export type ManualTxErrors = Partial<Record<keyof ManualTxForm, string>>;

/** Whether the text of a field is accepted. */
type Check = (text: string, form: ManualTxForm) => boolean;

/**
 * A text that parseAmount can't read fails here, so the conditions handed in deal with real
 * numbers only.
 */
const reads = (accepts: (value: number) => boolean): Check => {
  return (text) => {
    const value = parseAmount(text);
    return value !== null && accepts(value);
  };
};

const isFilled: Check = (text) => text.trim() !== "";
const isPositiveNumberText = reads((value) => value > 0);
const isNonNegativeNumberText = reads((value) => value >= 0);
const isNonZeroNumberText = reads((value) => value !== 0);
/**
 * For fields that may stay blank. Whatever is filled in has to read as a number, but its sign and
 * size aren't judged.
 */
const isNumberOrEmptyText: Check = (text) => text.trim() === "" || parseAmount(text) !== null;

const isNonNegativeOrEmptyText: Check = (text, form) =>
  text.trim() === "" || isNonNegativeNumberText(text, form);

/**
 * A field may have several rules. Their order then matters, because the first one that fails gives
 * the message.
 */
type Rule = [field: keyof ManualTxForm, accepts: Check, messageKey: string];

const TICKER: Rule = ["ticker", isFilled, "tickerRequired"];
const QUANTITY: Rule = ["quantity", isPositiveNumberText, "quantityPositive"];
const RATE: Rule = ["fxRate", isPositiveNumberText, "fxRatePositive"];
const FEE: Rule = ["feeEur", isNumberOrEmptyText, "feeNumberOrEmpty"];
/** What a trade of shares needs, and one of money doesn't. */
const ofShares = ([field, accepts, key]: Rule): Rule => [
  field,
  (text, form) => form.isOfMoney !== "" || accepts(text, form),
  key,
];
/**
 * Zero is refused, and so is a minus that withoutStatementSigns has left in place: the type tells
 * the direction, not the sign.
 */
const AMOUNT: Rule[] = [["amountEur", isPositiveNumberText, "amountPositive"]];

/**
 * The amount is first checked as a number and only then against the other figures, so an
 * unreadable text gets the simpler message. A foreign tax may be left blank, but once filled in it
 * is refused as long as taxesOfForm reports an untoldTax.
 */
const DIVIDEND: Rule[] = [
  TICKER,
  ["amountLocal", isPositiveNumberText, "amountLocalPositive"],
  RATE,
  ["amountEur", isPositiveNumberText, "amountEurPositive"],
  ["amountEur", (_, form) => doAmountsAddUp(form), "dividendAddsUp"],
  ["withholdingTaxEur", isNumberOrEmptyText, "withholdingNumberOrEmpty"],
  ["foreignTaxEur", isNumberOrEmptyText, "withholdingNumberOrEmpty"],
  [
    "foreignTaxEur",
    (foreign, form) => foreign.trim() === "" || !taxesOfForm(form).untoldTax,
    "foreignTaxLeavesNoLevies",
  ],
];

/** Shares that go to another account move no money. */
const isOfSharesAlone: Check = (_, { amountEur, quantity }) =>
  parseAmount(amountEur) === 0 && Boolean(parseAmount(quantity));

/** Both numbers of a split, where the second one is smaller. */
export const takesShares = ({ ratioFrom, ratioTo }: ManualTxForm) =>
  (parseAmount(ratioTo) ?? Infinity) < (parseAmount(ratioFrom) ?? 0);

/**
 * Shared by both kinds of split, and placed before their comparison of the two numbers, so that a
 * missing number is reported as missing.
 */
const RATIO: Rule[] = [
  TICKER,
  ["ratioFrom", isPositiveNumberText, "ratioFromPositive"],
  ["ratioTo", isPositiveNumberText, "ratioToPositive"],
];

/**
 * From 1 to 4 passes; from 10 to 1 is refused here and belongs to REVERSE_SPLIT, which refuses 1
 * to 10 in turn. Equal numbers pass both. An unreadable number never makes takesShares true, so it
 * gets only its own message.
 */
const SPLIT: Rule[] = [...RATIO, ["ratioTo", (_, form) => !takesShares(form), "splitTakesShares"]];

/** Written the wrong way round, it would multiply the shares instead of gathering them. */
const REVERSE_SPLIT: Rule[] = [
  ...RATIO,
  [
    "ratioTo",
    (to, { ratioFrom }) => !((parseAmount(to) ?? 0) > (parseAmount(ratioFrom) ?? Infinity)),
    "reverseSplitAddsShares",
  ],
];

/**
 * The Record type makes the compiler ask for a list for each transaction type. A purchase of
 * shares may cost 0, but one of money alone needs an amount above 0, since its number and price
 * aren't checked. In a merger, successor and number depend on each other: a ticker without a
 * number fails, and so does a number of 12 without a ticker. A correction may have an amount of 0
 * only if it moves shares, and then it needs a ticker.
 */
const RULES: Record<TransactionType, Rule[]> = {
  // A share that was given costs nothing.
  BUY: [
    TICKER,
    ofShares(QUANTITY),
    ofShares(["priceLocal", isNonNegativeNumberText, "priceNonNeg"]),
    ["amountEur", isNonNegativeNumberText, "amountEurNonNeg"],
    [
      "amountEur",
      (text, form) => !form.isOfMoney || isPositiveNumberText(text, form),
      "amountPositive",
    ],
    RATE,
    FEE,
  ],
  SELL: [
    TICKER,
    ofShares(QUANTITY),
    ofShares(["priceLocal", isPositiveNumberText, "pricePositive"]),
    ["amountEur", isPositiveNumberText, "amountEurPositive"],
    RATE,
    FEE,
  ],
  CASH_DEPOSIT: AMOUNT,
  CASH_WITHDRAWAL: AMOUNT,
  FEE: AMOUNT,
  INTEREST: [["amountEur", isNonZeroNumberText, "interestSignedNonZero"]],
  DIVIDEND,
  DIVIDEND_DRIP: [...DIVIDEND, ["drippedQuantity", isNumberOrEmptyText, "quantityNumberOrEmpty"]],
  MERGER: [
    TICKER,
    ["amountEur", isNumberOrEmptyText, "residualCashNumberOrEmpty"],
    ["quantity", isNumberOrEmptyText, "quantityNumberOrEmpty"],
    ["costEur", isNonNegativeOrEmptyText, "amountEurNonNeg"],
    // Without their number the cost of the former shares would be lost.
    [
      "successorQuantity",
      (text, form) =>
        form.successorTicker.trim()
          ? isPositiveNumberText(text, form)
          : isNonNegativeOrEmptyText(text, form),
      "successorQuantityRequired",
    ],
    [
      "successorTicker",
      (ticker, { successorQuantity }) => ticker.trim() !== "" || !parseAmount(successorQuantity),
      "successorRequired",
    ],
  ],
  SPLIT,
  REVERSE_SPLIT,
  CORRECTION: [
    [
      "ticker",
      (ticker, form) =>
        isFilled(ticker, form) || !(form.reason === "capital" || isOfSharesAlone(ticker, form)),
      "tickerRequired",
    ],
    [
      "amountEur",
      (amount, form) => isNonZeroNumberText(amount, form) || isOfSharesAlone(amount, form),
      "signedNonZero",
    ],
    ["quantity", isNumberOrEmptyText, "quantityNumberOrEmpty"],
    ["costEur", isNonNegativeOrEmptyText, "amountEurNonNeg"],
  ],
  FX_CONVERSION: [
    ["fromAmount", isPositiveNumberText, "fromAmountPositive"],
    ["toAmount", isPositiveNumberText, "toAmountPositive"],
    ["toDevise", (devise, { fromDevise }) => devise !== fromDevise, "toDeviseDiffer"],
  ],
};

/**
 * One message for each faulty field, in the order of the fields; nothing for a valid form.
 * Of a stored entry only what the user has changed is judged.
 */
export function validateManualTx(
  typed: ManualTxForm,
  isJudged: (field: keyof ManualTxForm) => boolean = () => true,
): ManualTxErrors {
  // Works on a copy, so the form keeps what was typed. A purchase typed as -250 is judged as 250,
  // while interest keeps its minus and passes as a number other than 0.
  const form = withoutStatementSigns(typed);
  const rules: Rule[] = [
    ["date", isFilled, "dateRequired"],
    ["accountId", isFilled, "accountRequired"],
    ...RULES[form.type],
  ];
  const errors: ManualTxErrors = {};
  for (const [field, accepts, key] of rules) {
    // Once a field has a message, its later rules are skipped. A rule that compares two fields is
    // filed under one of them, and isJudged is asked about that one only.
    if (!errors[field] && isJudged(field) && !accepts(form[field], form))
      errors[field] = i18n.t(`manualTx.validation.${key}`);
  }
  return errors;
}
