/*
 * Lists, account by account, what the import would meet there: records already known or deleted,
 * shares held already, missing cash, and overlaps with what was typed in. An account that is gone
 * or has nothing to say gives no section. The notices keep no state: each answer goes up as a
 * partial change of that account's choices, and the forecasts come back in through the run. One
 * notice works differently and writes to the transaction store directly.
 */
import { useTranslation } from "react-i18next";
import { accountDisplayLabel, findAccount } from "../../../core/accounts/rules";
import { formatQuantity } from "../../../core/format/numbers";
import { isDeposit, isTrade } from "../../../core/journal/families";
import type { TradeEntry } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { ListNotices, saysNothing } from "../lists/ListNotices";
import type { ImportChoices, ImportForecast } from "./accountImport";
import { TypedFiguresNotice } from "./TypedFiguresNotice";
import { TypedOverlapNotice } from "./TypedOverlapNotice";
import type { BrokerImport } from "./useBrokerImport";
import { choicesFor } from "./useForecasts";

const TEXTS = "txDialogs.importBroker";

/** What the accounts make of the file, each under its name where the file is for several. */
export function ForecastNotices({
  run: { forecasts, accounts, isDistributed, choices, changeChoices },
}: {
  run: BrokerImport;
}) {
  return forecasts.map((forecast) => {
    // The choices are read and changed under this id, so an answer given for one account does not
    // touch another's.
    const { accountId } = forecast;
    const account = findAccount(accounts, accountId);
    if (!account || isSilent(forecast)) return null;
    const label = accountDisplayLabel(account);
    return (
      <section key={accountId} aria-label={label} className="space-y-4">
        {isDistributed && <h3 className="font-semibold">{label}</h3>}
        <AccountNotices
          forecast={forecast}
          choices={choicesFor(choices, accountId)}
          onChange={(change) => changeChoices(accountId, change)}
        />
      </section>
    );
  });
}

/**
 * Must test whatever AccountNotices can show. A new notice there needs its condition here too, or
 * an account with only that notice would be skipped, heading included.
 */
function isSilent({ overlap, besideFigures, missingCashEur, ...about }: ImportForecast): boolean {
  // The rest of the forecast is gathered under one name first, then taken apart, which keeps the
  // parameter list short.
  const { knownCount, deletedCount, heldAlready, perhapsHeld, arrivals, list } = about;
  const found = [overlap.twice, overlap.alike, heldAlready, perhapsHeld, arrivals];
  return (
    !besideFigures &&
    missingCashEur === undefined &&
    saysNothing(list) &&
    knownCount + deletedCount === 0 &&
    found.every(({ length }) => length === 0)
  );
}

interface AccountNoticesProps {
  forecast: ImportForecast;
  choices: ImportChoices;
  /**
   * Each notice sends only the field it is about, so the receiver has to merge the change into the
   * other choices rather than replace them.
   */
  onChange: (change: Partial<ImportChoices>) => void;
}

/** What the account has of the file already, and what it lacks. */
function AccountNotices({ forecast, choices, onChange }: AccountNoticesProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { knownCount, deletedCount, missingCashEur, besideFigures, overlap } = forecast;
  const { heldAlready, perhapsHeld, arrivals, list } = forecast;
  return (
    <>
      {knownCount > 0 && <Notice>{t(`${TEXTS}.knownRows`, { count: knownCount })}</Notice>}
      {deletedCount > 0 && <Notice>{t(`${TEXTS}.deletedRows`, { count: deletedCount })}</Notice>}
      {heldAlready.length > 0 && <HeldAlreadyNotice held={heldAlready} />}
      {perhapsHeld.length > 0 && (
        <PerhapsHeldNotice
          held={perhapsHeld}
          isOnTop={forecast.areArrivalsOnTop}
          onChange={(areArrivalsOnTop) => onChange({ areArrivalsOnTop })}
        />
      )}
      <ListNotices list={list} choices={choices} onChange={onChange} />
      {arrivals.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.arrivals.title`)}>
          <SharesList entries={arrivals} />
          <p className="mt-2">{t(`${TEXTS}.arrivals.advice`)}</p>
        </Notice>
      )}
      {missingCashEur !== undefined && (
        <Notice
          tone="warning"
          title={t(`${TEXTS}.negativeCash.title`, { cash: format(missingCashEur) })}
        >
          {t(`${TEXTS}.negativeCash.advice`)}
        </Notice>
      )}
      {besideFigures && (
        <TypedFiguresNotice
          rows={besideFigures}
          choice={choices.figures}
          onChoose={(figures) => onChange({ figures })}
        />
      )}
      <TypedOverlapNotice
        overlap={overlap}
        choice={choices.typed}
        onChoose={(typed) => onChange({ typed })}
        saidSame={choices.saidSame ?? []}
        onSaySame={(saidSame) => onChange({ saidSame })}
      />
    </>
  );
}

/**
 * The name falls back to the ticker when it is empty as well as when it is absent. The list
 * scrolls within a fixed height, so a long one does not push the notices below out of reach.
 */
function SharesList({ entries }: { entries: readonly TradeEntry[] }) {
  return (
    <ul className="max-h-60 overflow-y-auto text-sm">
      {entries.map(({ id, quantity, instrumentName, ticker }) => (
        <li key={id}>
          {formatQuantity(quantity)} × {instrumentName || ticker}
        </li>
      ))}
    </ul>
  );
}

/** He has answered once, and may take it back. */
function HeldAlreadyNotice({ held }: { held: ImportForecast["heldAlready"] }) {
  const { t } = useTranslation();
  // Only the action is needed, so the store is read once per render without subscribing to it.
  const { askAgain } = transactionStore.getState();
  const countThem = async () => {
    // The questions are reopened one after another. If one fails, the loop stops there: those
    // before it stay reopened, those after it are not tried, and the failure is reported by the
    // handler on the button.
    for (const { questionId } of held) await askAgain(questionId);
  };
  return (
    <Notice
      title={t(`${TEXTS}.heldAlready.title`)}
      action={
        <Button size="sm" onClick={() => void countThem().catch(alertSaveFailure)}>
          {t(`${TEXTS}.heldAlready.count`)}
        </Button>
      }
    >
      <SharesList entries={held.map(({ entry }) => entry)} />
      <p className="mt-2">{t(`${TEXTS}.heldAlready.advice`)}</p>
    </Notice>
  );
}

interface PerhapsHeldNoticeProps {
  held: ImportForecast["perhapsHeld"];
  /**
   * True when the arrivals are added on top of what is held, false when they are taken as already
   * part of it.
   */
  isOnTop: boolean;
  onChange: (isOnTop: boolean) => void;
}

/** Nobody but the user knows whether what he has told himself is of the broker before. */
function PerhapsHeldNotice({ held, isOnTop, onChange }: PerhapsHeldNoticeProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // The title, the button and the advice share this prefix, so they switch together. With isOnTop
  // true they come from perhapsHeld.added, and the button then sends false, which leads back to
  // perhapsHeld.held.
  const texts = `${TEXTS}.perhapsHeld.${isOnTop ? "added" : "held"}`;
  return (
    <Notice
      tone="warning"
      title={t(`${texts}.title`)}
      action={
        <Button size="sm" onClick={() => onChange(!isOnTop)}>
          {t(`${texts}.change`)}
        </Button>
      }
    >
      <SharesList entries={held.filter(isTrade)} />
      {held.filter(isDeposit).map(({ id, amountEur }) => (
        <p key={id} className="text-sm">
          {t(`${TEXTS}.perhapsHeld.cash`, { amount: format(amountEur) })}
        </p>
      ))}
      <p className="mt-2">{t(`${texts}.advice`)}</p>
    </Notice>
  );
}
