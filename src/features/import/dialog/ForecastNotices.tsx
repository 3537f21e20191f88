import { useTranslation } from "react-i18next";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Notice } from "../../../ui/Notice";
import { KeptByHandNotice } from "./KeptByHandNotice";
import { TypedOverlapNotice } from "./TypedOverlapNotice";
import type { BrokerImport } from "./useBrokerImport";

const TEXTS = "txDialogs.importBroker";

/** What the accounts make of the file: what they have already, and what they lack. */
export function ForecastNotices({
  forecasts,
  choices,
  changeChoices,
}: Pick<BrokerImport, "forecasts" | "choices" | "changeChoices">) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const knownCount = forecasts.reduce((sum, forecast) => sum + forecast.knownCount, 0);
  const untouched = forecasts.flatMap(({ toldByJournal }) => toldByJournal);
  const notListed = forecasts.flatMap((forecast) => forecast.notListed);
  const overlaps = forecasts.map(({ overlap }) => overlap);
  return (
    <>
      {knownCount > 0 && <Notice>{t(`${TEXTS}.knownRows`, { count: knownCount })}</Notice>}
      {untouched.length > 0 && (
        <Notice title={t(`${TEXTS}.snapshot.untouched`, { count: untouched.length })}>
          {untouched.map(({ nom }) => nom).join(", ")}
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
      {forecasts.map(
        ({ accountId, missingCashEur }) =>
          missingCashEur !== undefined && (
            <Notice
              key={accountId}
              tone="warning"
              title={t(`${TEXTS}.negativeCash.title`, { cash: format(missingCashEur) })}
            >
              {t(`${TEXTS}.negativeCash.advice`)}
            </Notice>
          ),
      )}
      {forecasts.map(
        ({ accountId, besideKept }) =>
          besideKept && (
            <KeptByHandNotice
              key={accountId}
              kept={besideKept}
              choice={choices.kept}
              onChoose={(kept) => changeChoices({ kept })}
            />
          ),
      )}
      <TypedOverlapNotice
        overlap={{
          twice: overlaps.flatMap(({ twice }) => twice),
          deposits: overlaps.flatMap(({ deposits }) => deposits),
          alike: overlaps.flatMap(({ alike }) => alike),
        }}
        choice={choices.typed}
        onChoose={(typed) => changeChoices({ typed })}
      />
    </>
  );
}
