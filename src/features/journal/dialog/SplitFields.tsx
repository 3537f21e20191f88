/*
 * Asks for the ratio of a share split and helps the user get it right. The form holds the ratio as
 * two texts, old shares and new shares, and everything here reads them from there and writes back
 * through `change`. Below the inputs comes either a preview or a question about a suspicious
 * ratio, then a split looked up for the chosen security and day. General help closes the block
 * until a looked-up split has been applied.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatQuantity } from "../../../core/format/numbers";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { fetchSplits } from "../../../core/market/marketData";
import type { StockSplit } from "../../../core/market/records";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";
import { takesShares } from "../form/validateManualTx";
import { FieldGrid, NumberField, TEXTS, type TxFieldsProps } from "./fields";
import { type SecurityChoice, TickerPicker } from "./TickerPicker";

interface SplitFieldsProps extends TxFieldsProps {
  security: SecurityChoice;
}

export function SplitFields({ security, ...fields }: SplitFieldsProps) {
  const { t } = useTranslation();
  // Selects hints and placeholders, and rules out the question about free shares: a reverse split
  // is meant to reduce the count.
  const isReverse = fields.form.type === "REVERSE_SPLIT";
  const hint = (side: "From" | "To") =>
    t(`${TEXTS}.split.ratio${side}Hint${isReverse ? "Reverse" : "Forward"}`);
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="fields.security" />
      <FieldGrid>
        <NumberField
          {...fields}
          field="ratioFrom"
          labelKey="split.ratioFromLabel"
          required
          hint={hint("From")}
          placeholder={isReverse ? "5" : "1"}
        />
        <NumberField
          {...fields}
          field="ratioTo"
          labelKey="split.ratioToLabel"
          required
          hint={hint("To")}
          placeholder={isReverse ? "2" : "5"}
        />
      </FieldGrid>
      {!isReverse && takesShares(fields.form) ? (
        <FreeSharesQuestion {...fields} />
      ) : (
        <SplitPreview from={fields.form.ratioFrom} to={fields.form.ratioTo} />
      )}
      {/* Another security or day starts with a fresh mind. */}
      <DetectedSplit key={`${fields.form.ticker}@${fields.form.date}`} {...fields} />
      {!fields.form.splitDay && <SplitHelp />}
    </>
  );
}

/** Who got one free share for ten types "10" and "1", and would lose nine tenths of his shares. */
function FreeSharesQuestion({ form, change }: TxFieldsProps) {
  const { t } = useTranslation();
  // Unreadable text counts as 0. For "10" and "1" the sum is 11: the first button writes it to
  // `ratioTo`, so ten shares become eleven, not one. The second keeps 10:1 and changes the type to
  // a reverse split, after which the preview takes the place of this question.
  const [from, to] = [parseAmount(form.ratioFrom) ?? 0, parseAmount(form.ratioTo) ?? 0];
  const values = {
    from: formatQuantity(from),
    to: formatQuantity(to),
    sum: formatQuantity(from + to),
  };
  const text = (key: string) => t(`${TEXTS}.split.freeShares.${key}`, values);
  return (
    <Notice
      tone="warning"
      title={text("title")}
      action={
        <>
          <Button
            type="button"
            size="sm"
            onClick={() => change({ ratioTo: amountToText(from + to) })}
          >
            {text("free")}
          </Button>
          <Button type="button" size="sm" onClick={() => change({ type: "REVERSE_SPLIT" })}>
            {text("gathered")}
          </Button>
        </>
      }
    />
  );
}

function SplitPreview({ from, to }: { from: string; to: string }) {
  const { t } = useTranslation();
  const [old, fresh] = [parseAmount(from), parseAmount(to)];
  // Nothing is shown until both sides are positive numbers; a zero in `old` would otherwise be
  // divided by below.
  if (!old || !fresh || old < 0 || fresh < 0) return null;
  // Worked out for 1000 shares: 1:5 gives 1000 × 5 / 1 = 5000, and 5:2 gives 1000 × 2 / 5 = 400.
  const qty = formatQuantity((1000 * fresh) / old);
  return (
    <p className="text-sm text-muted">
      {t(`${TEXTS}.split.previewLabel`)} · {t(`${TEXTS}.split.previewRatio`)} {old}:{fresh} →{" "}
      <RichText i18nKey={`${TEXTS}.split.previewResult`} values={{ qty }} tags={{ 2: bold }} />
    </p>
  );
}

/**
 * Compares by value, so "5" and "5.0" count alike, and with a tolerance for rounded ratios.
 * Unreadable text matches nothing.
 */
const closeTo = (text: string, value: number) => {
  const typed = parseAmount(text);
  return typed !== null && Math.abs(typed - value) < 0.01;
};

/**
 * The result is in milliseconds. It is only compared with another such distance, so the unit makes
 * no difference.
 */
const distanceInDays = (a: string, b: string) => Math.abs(Date.parse(a) - Date.parse(b));

/** Looks the split up, so that the user needn't search for its ratio. */
function DetectedSplit({ form, change }: TxFieldsProps) {
  const { t } = useTranslation();
  const { ticker, date, type } = form;
  const [detected, setDetected] = useState<StockSplit | null>(null);
  // Starts as true only if there is something to look up. Without a ticker or date the effect
  // returns at once, and nothing would ever end the search.
  const [isSearching, setIsSearching] = useState(Boolean(ticker && date));
  const [isIgnored, setIsIgnored] = useState(false);

  useEffect(() => {
    if (!ticker || !date) return;
    // Tells a late answer that its effect has been cleaned up, so it can't set state for a ticker
    // or day that is no longer chosen.
    let isCurrent = true;
    fetchSplits(ticker, date)
      .then(({ splits }) => {
        // Sorts a copy, since `sort` would reorder the array in the response. The split nearest to
        // the entry's day comes first; an empty list leaves `nearest` undefined, which becomes
        // null below.
        const [nearest] = [...splits].sort(
          (a, b) => distanceInDays(a.date, date) - distanceInDays(b.date, date),
        );
        if (isCurrent) setDetected(nearest ?? null);
      })
      .catch(() => {}) // the user types the ratio, with the help below
      .finally(() => isCurrent && setIsSearching(false));
    return () => {
      isCurrent = false;
    };
  }, [ticker, date]);

  if (!detected) {
    return isSearching ? (
      <p className="text-sm text-muted">{t(`${TEXTS}.split.searching`)}</p>
    ) : null;
  }
  const { numerator, denominator, direction } = detected;
  // The sides cross over: `ratioFrom` is the denominator and `ratioTo` the numerator, so five new
  // shares for one old are 1 and 5. Once the form holds this ratio, typed or applied, the notice
  // has nothing left to offer and goes.
  const isTyped = closeTo(form.ratioFrom, denominator) && closeTo(form.ratioTo, numerator);
  if (isIgnored || isTyped) return null;

  const directionText = t(
    `${TEXTS}.split.${direction === "reverse" ? "directionReverse" : "directionForward"}`,
  );
  // True when exactly one of the two is a reverse split. It only adds a warning: applying the
  // ratio leaves the chosen type as it is.
  const isOtherType = (direction === "reverse") !== (type === "REVERSE_SPLIT");
  // Writes the ratio as text, as the form keeps it, and the first ten characters of the date.
  // `splitDay` is separate from the entry's own date, which stays put, so the key of this
  // component doesn't change; setting it also hides the help.
  const apply = () =>
    change({
      ratioFrom: String(denominator),
      ratioTo: String(numerator),
      splitDay: detected.date.slice(0, 10),
    });
  return (
    <Notice
      withoutIcon
      title={t(`${TEXTS}.split.yahooDetected`, {
        direction: directionText,
        ticker,
        date: detected.date,
      })}
      action={
        <>
          <Button type="button" size="sm" onClick={apply}>
            {t(`${TEXTS}.split.applyRatio`)}
          </Button>
          <Button
            type="button"
            size="sm"
            variant="ghost"
            title={t(`${TEXTS}.split.keepManualTitle`)}
            onClick={() => setIsIgnored(true)}
          >
            {t(`${TEXTS}.split.ignore`)}
          </Button>
        </>
      }
    >
      <p>
        {t(`${TEXTS}.split.ratioDetail`, {
          ratio: `${denominator}:${numerator}`,
          old: t(`${TEXTS}.split.oldShares`, { count: denominator }),
          new: t(`${TEXTS}.split.newShares`, { count: numerator }),
        })}
      </p>
      {isOtherType && (
        <p className="mt-1 text-warning">
          {t(`${TEXTS}.split.typeMismatch`, { detected: directionText, selected: type })}
        </p>
      )}
    </Notice>
  );
}

/**
 * Each name is both the React key and the end of a text key under `split.help`, so a new one needs
 * its translation.
 */
const SOURCES = ["sourceYahoo", "sourceStockSplitHistory", "sourceOfficial", "sourceSaxo"];

function SplitHelp() {
  // One map of bold tags serves every text of the help; the numbers must match the tags in the
  // translations.
  const tags = { 0: bold, 2: bold, 5: bold, 7: bold, 10: bold };
  return (
    <div className="space-y-2 rounded-lg border border-border p-3 text-sm text-muted">
      <p>
        <RichText i18nKey={`${TEXTS}.split.help.intro`} tags={tags} />
      </p>
      <ul className="list-disc space-y-1 pl-5">
        {SOURCES.map((source) => (
          <li key={source}>
            <RichText i18nKey={`${TEXTS}.split.help.${source}`} tags={tags} />
          </li>
        ))}
      </ul>
      <p>
        <RichText i18nKey={`${TEXTS}.split.help.convention`} tags={tags} />
      </p>
    </div>
  );
}
