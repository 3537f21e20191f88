/*
 * Shows a warning that lists words and lets the user pick, for each, the operation it stands for.
 * The component keeps no choice itself: `meanings` says what is selected and `onExplain` reports a
 * change, so the parent has to pass the new meaning back before the select shows it.
 */
import { useTranslation } from "react-i18next";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import { NOTHING } from "../generic/operationWords";
import type { UnknownWord, WordMeanings } from "../records";

const TEXTS = "brokerImport.words";

/**
 * The keys are what `onExplain` hands out as a meaning, while the values merely end a translation
 * key.
 */
const OPERATIONS = {
  BUY: "buy",
  SELL: "sell",
  DIVIDEND: "dividend",
  CASH_DEPOSIT: "cashDeposit",
  CASH_WITHDRAWAL: "cashWithdrawal",
  INTEREST: "interest",
  FEE: "fee",
};

interface UnknownWordsNoticeProps {
  words: readonly UnknownWord[];
  meanings: WordMeanings | undefined;
  /**
   * `word` gets the word's `key`, not the `text` on screen, and `meaning` is "" when the user goes
   * back to unknown.
   */
  onExplain: (word: string, meaning: string) => void;
}

/** Each word is asked about once, however many rows have it. */
export function UnknownWordsNotice({ words, meanings = {}, onExplain }: UnknownWordsNoticeProps) {
  const { t } = useTranslation();
  if (words.length === 0) return null;
  return (
    <Notice tone="warning" title={t(`${TEXTS}.title`)}>
      <ul className="mt-2 grid max-h-80 gap-3 overflow-y-auto sm:grid-cols-2">
        {words.map(({ key, text, rowCount }) => (
          <li key={key}>
            <Field label={t(`${TEXTS}.word`, { word: text, count: rowCount })}>
              <Select
                value={meanings[key] ?? ""}
                onChange={({ target }) => onExplain(key, target.value)}
              >
                <option value="">{t(`${TEXTS}.unknown`)}</option>
                {Object.entries(OPERATIONS).map(([type, name]) => (
                  <option key={type} value={type}>
                    {t(`txDialogs.addTransaction.types.${name}`)}
                  </option>
                ))}
                <option value={NOTHING}>{t(`${TEXTS}.nothing`)}</option>
              </Select>
            </Field>
          </li>
        ))}
      </ul>
    </Notice>
  );
}
