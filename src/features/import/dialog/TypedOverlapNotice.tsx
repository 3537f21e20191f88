/*
 * Shows which typed entries the file repeats and which merely resemble its rows, and collects the
 * user's answers on both. Sure matches share one choice of which version counts, while each
 * resemblance can be declared the same entry and taken back later. The answers are held by the
 * caller and come back as props. The list of entries is also exported for another notice of the
 * import dialog.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { formatCurrency, formatQuantity } from "../../../core/format/numbers";
import { signedAmountEur } from "../../../core/journal/engine";
import { isSecurityEntry } from "../../../core/journal/families";
import type { TypedOverlap } from "../../../core/journal/importing/compareTyped";
import { losesFigures, type TypedChoice } from "../../../core/journal/importing/typedDecision";
import type { JournalEntry } from "../../../core/journal/records";
import { Button } from "../../../ui/Button";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";

const TEXTS = "txDialogs.importBroker.typedOverlap";
/**
 * Sets the order of the options in the select.
 */
const CHOICES: readonly TypedChoice[] = ["typed", "broker", "both"];

interface TypedOverlapNoticeProps {
  overlap: TypedOverlap;
  choice: TypedChoice;
  onChoose: (choice: TypedChoice) => void;
  /** The ids of typed entries that are the same as a row alike, as the user says. */
  saidSame: readonly string[];
  /**
   * Takes the complete new list of ids, not a change to it, so callers here build it from
   * saidSame.
   */
  onSaySame: (ids: readonly string[]) => void;
}

/** Shows what the user had typed of the file, and lets him say how often it counts. */
export function TypedOverlapNotice({
  overlap,
  choice,
  onChoose,
  saidSame,
  onSaySame,
}: TypedOverlapNoticeProps) {
  const { t } = useTranslation();
  const { twice, deposits, alike } = overlap;
  // True as soon as one pair would lose figures; the remark it leads to is shown only while the
  // typed version is the one kept.
  const isOtherwise = twice.some(({ typed, row }) => losesFigures(typed, row));
  // A signed sum in euros, 0 for an empty list. It is displayed only when there are deposits and
  // the choice is not to count both.
  const paidIn = deposits.reduce((sum, deposit) => sum + signedAmountEur(deposit), 0);
  return (
    <>
      {twice.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.title`, { count: twice.length })}>
          <EntryList
            found={twice.map(({ typed, row }) => {
              // The amounts are compared as displayed, without sign, so a difference lost in
              // formatting doesn't count. A pair with the same amount and type passes no rows, and
              // the list then shows the typed line alone.
              const isSame = amountOf(typed) === amountOf(row) && typed.type === row.type;
              return { typed, rows: isSame ? [] : [row] };
            })}
            actionOf={({ typed }) =>
              saidSame.includes(typed.id) && {
                label: t(`${TEXTS}.alike.apart`),
                // Only entries that the user had declared the same get this button; removing the
                // id withdraws that statement and leaves the others.
                onClick: () => onSaySame(saidSame.filter((id) => id !== typed.id)),
              }
            }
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
          {isOtherwise && choice === "typed" && (
            <p className="mt-3 text-sm">{t(`${TEXTS}.otherwise`)}</p>
          )}
          {deposits.length > 0 && choice !== "both" && (
            <p className="mt-3 text-sm">
              {t(`${TEXTS}.deposits`, { count: deposits.length, amount: formatCurrency(paidIn) })}
            </p>
          )}
        </Notice>
      )}
      {alike.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.alike.title`, { count: alike.length })}>
          <p className="mt-1 text-sm">{t(`${TEXTS}.alike.body`)}</p>
          <EntryList
            found={alike}
            // An order filled in parts is no single row.
            actionOf={({ typed, rows }) =>
              rows.length === 1 && {
                label: t(`${TEXTS}.alike.same`),
                // Appends to the ids already declared, as passing this id alone would drop them.
                onClick: () => onSaySame([...saidSame, typed.id]),
              }
            }
          />
        </Notice>
      )}
    </>
  );
}

/**
 * Drops the sign: -250 and 250 give the same text.
 */
const amountOf = (entry: JournalEntry) => formatCurrency(Math.abs(signedAmountEur(entry)));

/**
 * Keeps the first ten characters of the date, so that entries at different hours of one day
 * compare as equal in the list below.
 */
const dayOf = (entry: JournalEntry) => formatDate(entry.date.slice(0, 10));
/**
 * Gives an empty text both for entries of a kind without quantity and for a quantity of zero.
 */
const quantityOf = (entry: JournalEntry) =>
  "quantity" in entry && entry.quantity ? formatQuantity(entry.quantity) : "";

/**
 * Joins quantity and security, with the ticker standing in for a missing name. Trimming removes
 * the space left when either is empty, so an entry with neither gives an empty text.
 */
function sharesOf(entry: JournalEntry): string {
  const security = isSecurityEntry(entry) ? (entry.instrumentName ?? entry.ticker) : "";
  return `${quantityOf(entry)} ${security}`.trim();
}

/**
 * Taken from the shape of the alike matches, one typed entry with its rows, so the list follows
 * any change to that type.
 */
type Found = TypedOverlap["alike"][number];

interface EntryListProps {
  found: readonly Found[];
  /**
   * Returns false for an entry that gets no button.
   */
  actionOf: (found: Found) => false | { label: string; onClick: () => void };
}

/** Each typed entry, what the file says otherwise, and what the user can say of it. */
export function EntryList({ found, actionOf }: EntryListProps) {
  const { t } = useTranslation();
  if (found.length === 0) return null;
  const typeOf = ({ type }: JournalEntry) => t(`transactions.type.${type}`);
  return (
    <ul className="mt-1 max-h-60 divide-y divide-border overflow-y-auto text-sm">
      {found.map((one) => {
        const { typed, rows } = one;
        const action = actionOf(one);
        // The key joins id and type, which keeps entries of one id apart if their types differ. Of
        // each row in the file, the day, type and quantity are printed only where they differ from
        // the typed entry.
        return (
          <li key={`${typed.id} ${typed.type}`} className="py-2">
            <EntryLine entry={typed}>
              {dayOf(typed)} · {typeOf(typed)} {sharesOf(typed)}
            </EntryLine>
            {rows.map((row) => (
              <EntryLine key={row.id} entry={row} className="text-muted">
                {t(`${TEXTS}.inFile`)}
                {dayOf(row) !== dayOf(typed) && ` · ${dayOf(row)}`}
                {(row.type !== typed.type || quantityOf(row) !== quantityOf(typed)) &&
                  ` · ${typeOf(row)} ${quantityOf(row)}`}
              </EntryLine>
            ))}
            {action && (
              <Button className="mt-1" size="sm" onClick={action.onClick}>
                {action.label}
              </Button>
            )}
          </li>
        );
      })}
    </ul>
  );
}

interface EntryLineProps {
  entry: JournalEntry;
  className?: string;
  children: ReactNode;
}

/**
 * Puts the text on the left and the amount on the right. An amount of zero is left out, and as the
 * sign is dropped, the type in the text has to tell the direction.
 */
function EntryLine({ entry, className = "", children }: EntryLineProps) {
  return (
    <p className={`flex justify-between gap-3 ${className}`}>
      <span className="min-w-0">{children}</span>
      {signedAmountEur(entry) !== 0 && (
        <span className="whitespace-nowrap tabular-nums">{amountOf(entry)}</span>
      )}
    </p>
  );
}
