import { useTranslation } from "react-i18next";
import { accountDisplayLabel, findAccount } from "../../../core/accounts/rules";
import { formatQuantity } from "../../../core/format/numbers";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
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

function isSilent({ overlap, besideFigures, missingCashEur, ...about }: ImportForecast): boolean {
  const { knownCount, deletedCount, arrivals, list } = about;
  const found = [overlap.twice, overlap.alike, arrivals];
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
  onChange: (change: Partial<ImportChoices>) => void;
}

/** What the account has of the file already, and what it lacks. */
function AccountNotices({ forecast, choices, onChange }: AccountNoticesProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { knownCount, deletedCount, missingCashEur, besideFigures, overlap } = forecast;
  const { arrivals, list } = forecast;
  return (
    <>
      {knownCount > 0 && <Notice>{t(`${TEXTS}.knownRows`, { count: knownCount })}</Notice>}
      {deletedCount > 0 && <Notice>{t(`${TEXTS}.deletedRows`, { count: deletedCount })}</Notice>}
      <ListNotices list={list} choices={choices} onChange={onChange} />
      {arrivals.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.arrivals.title`)}>
          <ul className="max-h-60 overflow-y-auto text-sm">
            {arrivals.map(({ id, quantity, instrumentName, ticker }) => (
              <li key={id}>
                {formatQuantity(quantity)} × {instrumentName || ticker}
              </li>
            ))}
          </ul>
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
