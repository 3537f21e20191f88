/*
 * Renders a forecast of what a list would do to an account as a stack of notices, and gathers the
 * user's answers to them. ListNotices splits the forecast into its groups of lines and shows a
 * group only where it has some; the questions about lines that may go and about money have
 * components of their own. No answer is kept here: choices come in as props and each edit goes out
 * through onChange. Choosing a ticker for an unnamed line also empties gone, so ticks given before
 * that choice have to be given again.
 */
import { useTranslation } from "react-i18next";
import { dayKey } from "../../../core/format/calendar";
import { formatDate } from "../../../core/format/dates";
import { formatQuantity } from "../../../core/format/numbers";
import { positionKey } from "../../../core/portfolio/lines/lines";
import type { Position } from "../../../core/portfolio/records";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { AmountInput } from "../../../ui/AmountInput";
import { Checkbox } from "../../../ui/Checkbox";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import type { ListChoices, ListForecast } from "./forecastList";
import { replacedLineText } from "./replacedLineText";
import { UnnamedLinesNotice } from "./UnnamedLinesNotice";

/**
 * Some keys are put together at run time from this prefix, such as money.spent, money.sold and the
 * labels of GoneNotice: a search for the whole key won't find them.
 */
const TEXTS = "txDialogs.importBroker.snapshot";

interface ListNoticesProps {
  list: ListForecast;
  choices: ListChoices;
  /**
   * Gets only the fields that have changed, such as { cash } alone. The receiver has to merge them
   * into the choices, or an answer to one question would wipe the others.
   */
  onChange: (change: ListChoices) => void;
}

/**
 * Compared with undefined and not by truth, so that a spentEur of 0 still asks.
 */
const asksForMoney = ({ contributions, spentEur }: ListForecast) =>
  contributions !== undefined || spentEur !== undefined;

export const saysNothing = (list: ListForecast): boolean => {
  const { toldByJournal, miscounted, unnamed, replaced, notListed, outdated } = list;
  const found = [toldByJournal, miscounted, unnamed, replaced, notListed, outdated];
  // One line in one of these groups is enough to make it false, and so is a question about money
  // with all of them empty.
  return !asksForMoney(list) && found.every(({ length }) => length === 0);
};

/** What becomes of the account's lines, and which the list doesn't agree with. */
export function ListNotices({ list, choices, onChange }: ListNoticesProps) {
  const { t } = useTranslation();
  const { toldByJournal, miscounted, unnamed, replaced, notListed, switched, outdated } = list;
  return (
    <>
      {toldByJournal.length > 0 && (
        <Notice title={t(`${TEXTS}.untouched`, { count: toldByJournal.length })}>
          {toldByJournal.map(({ nom }) => nom).join(", ")}
        </Notice>
      )}
      {miscounted.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.miscounted.title`, { count: miscounted.length })}>
          <ul className="max-h-60 overflow-y-auto text-sm">
            {miscounted.map(({ line, listed, counted }) => (
              <li key={positionKey(line)}>
                {t(`${TEXTS}.miscounted.row`, {
                  name: line.nom,
                  listed: formatQuantity(listed),
                  counted: formatQuantity(counted),
                })}
              </li>
            ))}
          </ul>
          <p className="mt-2">{t(`${TEXTS}.miscounted.advice`)}</p>
        </Notice>
      )}
      <UnnamedLinesNotice
        lines={unnamed}
        onChoose={(line, ticker) =>
          onChange({ same: new Map(choices.same).set(line, ticker), gone: [] })
        }
      />
      {replaced.length > 0 && (
        <Notice
          tone="warning"
          title={
            list.day < dayKey(new Date()) && t(`${TEXTS}.ofDay`, { day: formatDate(list.day) })
          }
        >
          <ul className="max-h-60 space-y-1 overflow-y-auto text-sm">
            {replaced.map((one) => (
              <li key={positionKey(one.stored)}>{replacedLineText(one)}</li>
            ))}
          </ul>
        </Notice>
      )}
      {notListed.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.notListed`, { count: notListed.length })}>
          <p>{notListed.map(({ nom }) => nom).join(", ")}</p>
          <p className="mt-1">{t(`${TEXTS}.notListedAdvice`)}</p>
        </Notice>
      )}
      <GoneNotice label="removeSwitched" lines={switched} choices={choices} onChange={onChange} />
      <GoneNotice label="leaveOutdated" lines={outdated} choices={choices} onChange={onChange} />
      {asksForMoney(list) && <MoneyNotice list={list} choices={choices} onChange={onChange} />}
    </>
  );
}

interface GoneNoticeProps extends Omit<ListNoticesProps, "list"> {
  label: "removeSwitched" | "leaveOutdated";
  lines: readonly Position[];
}

/** Lines that would count beside those that were bought with their money. */
function GoneNotice({ label, lines, choices: { gone = [] }, onChange }: GoneNoticeProps) {
  const { t } = useTranslation();
  // Needed before the checkbox: every() is true of an empty array, so no lines at all would show a
  // ticked box. The hook stays above this return, as hooks must run on each render.
  if (lines.length === 0) return null;
  const keys = lines.map(positionKey);
  // Both notices write to the same gone, so the keys of the other one are carried along. With gone
  // [a, x] and lines x and y, others is [a]: the box is unticked as y is missing, ticking it gives
  // [a, x, y] and unticking it gives [a].
  const others = gone.filter((key) => !keys.includes(key));
  const names = lines.map(({ nom }) => nom).join(", ");
  return (
    <Notice tone="warning">
      <Checkbox
        label={t(`${TEXTS}.${label}`, { count: lines.length, names })}
        checked={keys.every((key) => gone.includes(key))}
        onChange={(isGone) => onChange({ gone: isGone ? [...others, ...keys] : others })}
      />
    </Notice>
  );
}

/** Which money has paid for the lines: no list tells that. */
function MoneyNotice({ list, choices, onChange }: ListNoticesProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Contributions alone can open this notice, hence the default for spentEur; the title then tells
  // of the contributions and leaves spentEur out.
  const { contributions, spentEur = 0, cashEur, paidInEur } = list;
  const known = (amountEur: number) => t(`${TEXTS}.money.known`, { amount: format(amountEur) });
  // The sign picks the wording and the title shows the size alone: -250 reads as "sold" with 250.
  const change = spentEur > 0 ? "spent" : "sold";
  return (
    <Notice
      tone="warning"
      title={
        contributions
          ? t(`${TEXTS}.contributions.title`, {
              before: format(contributions.beforeEur),
              after: format(contributions.afterEur),
            })
          : t(`${TEXTS}.money.${change}`, { amount: format(Math.abs(spentEur)) })
      }
    >
      <p>{t(contributions ? `${TEXTS}.contributions.why` : `${TEXTS}.money.why`)}</p>
      <div className="mt-3 max-w-sm space-y-4">
        {cashEur !== undefined && (
          <Field label={t(`${TEXTS}.money.cash`)} hint={known(cashEur)}>
            <AmountInput
              unit="€"
              value={choices.cash ?? ""}
              onChange={(cash) => onChange({ cash })}
            />
          </Field>
        )}
        <Field
          label={t(`${TEXTS}.contributions.paidIn`)}
          hint={paidInEur !== undefined && known(paidInEur)}
        >
          <AmountInput
            unit="€"
            value={choices.paidIn ?? ""}
            onChange={(paidIn) => onChange({ paidIn })}
          />
        </Field>
      </div>
    </Notice>
  );
}
