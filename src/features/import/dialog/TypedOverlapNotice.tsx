import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { formatCurrency, formatQuantity } from "../../../core/format/numbers";
import { cashEffectEur } from "../../../core/journal/engine";
import { isSecurityEntry } from "../../../core/journal/families";
import type { Transaction } from "../../../core/journal/records";
import type { TypedOverlap } from "../../../core/journal/typedOverlap";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import type { TypedChoice } from "./commitImport";

const TEXTS = "txDialogs.importBroker.typedOverlap";
const CHOICES: readonly TypedChoice[] = ["typed", "broker", "both"];

interface TypedOverlapNoticeProps {
  overlap: TypedOverlap;
  choice: TypedChoice;
  onChoose: (choice: TypedChoice) => void;
}

/** Shows what the user had typed of the file, and lets him say how often it counts. */
export function TypedOverlapNotice({ overlap, choice, onChoose }: TypedOverlapNoticeProps) {
  const { t } = useTranslation();
  const { twice, deposits, alike } = overlap;
  const paidIn = deposits.reduce((sum, deposit) => sum + cashEffectEur(deposit), 0);
  return (
    <>
      {twice.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.title`, { count: twice.length })}>
          <EntryList
            found={twice.map(({ typed, row }) => {
              const isSameAmount = amountOf(typed) === amountOf(row);
              return { typed, rows: isSameAmount ? [] : [row] };
            })}
          />
          <Field className="mt-2" label={t(`${TEXTS}.choice`)} hint={t(`${TEXTS}.hint.${choice}`)}>
            <Select value={choice} onChange={({ target }) => onChoose(target.value as TypedChoice)}>
              {CHOICES.map((name) => (
                <option key={name} value={name}>
                  {t(`${TEXTS}.choices.${name}`)}
                </option>
              ))}
            </Select>
          </Field>
          {deposits.length > 0 && choice !== "both" && (
            <p className="mt-3 text-sm">
              {t(`${TEXTS}.deposits`, { count: deposits.length, amount: formatCurrency(paidIn) })}
            </p>
          )}
        </Notice>
      )}
      {alike.length > 0 && (
        <Notice title={t(`${TEXTS}.alike.title`, { count: alike.length })}>
          <p className="mt-1 text-sm">{t(`${TEXTS}.alike.body`)}</p>
          <EntryList found={alike} />
        </Notice>
      )}
    </>
  );
}

const amountOf = (entry: Transaction) => formatCurrency(Math.abs(cashEffectEur(entry)));

/** Each typed entry, with what the file says in its place. */
function EntryList({ found }: { found: TypedOverlap["alike"] }) {
  const { t } = useTranslation();
  return (
    <ul className="mt-1 max-h-60 divide-y divide-border overflow-y-auto text-sm">
      {found.map(({ typed, rows }) => (
        <li key={typed.id} className="py-2">
          <EntryLine entry={typed} />
          {rows.map((row) => (
            <EntryLine key={row.id} entry={row} label={t(`${TEXTS}.inFile`)} />
          ))}
        </li>
      ))}
    </ul>
  );
}

function EntryLine({ entry, label }: { entry: Transaction; label?: string }) {
  const { t } = useTranslation();
  const quantity = "quantity" in entry && entry.quantity ? formatQuantity(entry.quantity) : "";
  const security = isSecurityEntry(entry) ? (entry.instrumentName ?? entry.ticker) : "";
  const what = [t(`transactions.type.${entry.type}`), quantity, security].filter(Boolean).join(" ");
  return (
    <p className={`flex justify-between gap-3 ${label ? "text-muted" : ""}`}>
      <span className="min-w-0">
        {label && `${label} `}
        {formatDate(entry.date.slice(0, 10))} · {what}
      </span>
      {cashEffectEur(entry) !== 0 && (
        <span className="whitespace-nowrap tabular-nums">{amountOf(entry)}</span>
      )}
    </p>
  );
}
