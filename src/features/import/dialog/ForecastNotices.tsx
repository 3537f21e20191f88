import { useTranslation } from "react-i18next";
import { accountDisplayLabel, findAccount } from "../../../core/accounts/rules";
import { formatCurrency, formatQuantity } from "../../../core/format/numbers";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Notice } from "../../../ui/Notice";
import { replacedLineText } from "../replacedLineText";
import type { ImportChoices, ImportForecast } from "./accountImport";
import { TypedFiguresNotice } from "./TypedFiguresNotice";
import { TypedOverlapNotice } from "./TypedOverlapNotice";
import { UnnamedLinesNotice } from "./UnnamedLinesNotice";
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
  const { knownCount, deletedCount, arrivals, toldByJournal, replaced, notListed, unnamed } = about;
  const found = [
    ...[overlap.twice, overlap.alike, arrivals, toldByJournal],
    ...[replaced, notListed, unnamed],
  ];
  return (
    !besideFigures &&
    missingCashEur === undefined &&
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
  const { arrivals, toldByJournal: untouched, replaced, notListed } = forecast;
  return (
    <>
      {knownCount > 0 && <Notice>{t(`${TEXTS}.knownRows`, { count: knownCount })}</Notice>}
      {deletedCount > 0 && <Notice>{t(`${TEXTS}.deletedRows`, { count: deletedCount })}</Notice>}
      {untouched.length > 0 && (
        <Notice title={t(`${TEXTS}.snapshot.untouched`, { count: untouched.length })}>
          {untouched.map(({ nom }) => nom).join(", ")}
        </Notice>
      )}
      <UnnamedLinesNotice
        lines={forecast.unnamed}
        onChoose={(line, ticker) => onChange({ same: new Map(choices.same).set(line, ticker) })}
      />
      {replaced.length > 0 && (
        <Notice tone="warning">
          <ul className="max-h-60 space-y-1 overflow-y-auto text-sm">
            {replaced.map(({ stored, line }) => (
              <li key={positionKey(stored)}>
                {isOneSum(line)
                  ? t(`${TEXTS}.snapshot.newValue`, {
                      name: stored.nom,
                      held: formatCurrency(stored.coursManuel, stored.devise),
                      value: formatCurrency(line.coursManuel, line.devise),
                    })
                  : replacedLineText(stored, formatQuantity(line.quantite))}
              </li>
            ))}
          </ul>
        </Notice>
      )}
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
      {notListed.length > 0 && (
        <Notice
          tone="warning"
          title={t(`${TEXTS}.snapshot.notListed`, { count: notListed.length })}
        >
          <p>{notListed.map(({ nom }) => nom).join(", ")}</p>
          <p className="mt-1">{t(`${TEXTS}.snapshot.notListedAdvice`)}</p>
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
      />
    </>
  );
}
