/*
 * Warns about a snapshot that is old or incomplete, and renders nothing when it is neither. Names
 * of rows without a price are collected across the sections and joined into a single note,
 * separate from the one about age.
 */
import { useTranslation } from "react-i18next";
import { formatDateTime } from "../../core/format/dates";
import type { MarketSnapshot } from "../../core/market/marketSnapshot";
import { Tip } from "../../ui/Tip";
import { commodityName } from "./widgets/commodityName";
import { withRate } from "./widgets/converter";

/** The relay renews the prices every ten minutes when it can. */
const OUTDATED_AFTER_S = 15 * 60;

interface SnapshotGapsProps {
  snapshot: MarketSnapshot;
  receivedAt: number;
}

/** What is missing from the page, and since when the rest is no longer renewed. */
export function SnapshotGaps({ snapshot, receivedAt }: SnapshotGapsProps) {
  const { t } = useTranslation();
  const { fx, indices, commodities, yields, risk = [] } = snapshot;
  // In seconds, whereas receivedAt is in milliseconds. An age of 1000 passes the limit of 900, and
  // the date shown is then 1,000,000 ms before reception.
  const age = snapshot.cache_age_seconds;
  const priced = withRate(fx);
  // A currency that withRate leaves out is treated as having no price. The lookup compares objects
  // by identity, so withRate has to return the same rows, not copies.
  const currencies = fx.map((row) => (priced.includes(row) ? row : { ...row, price: null }));
  const names = [
    ...missing(currencies, t("marches.fx.title"), ({ code }) => code),
    ...missing(indices, t("marches.indices.title"), ({ label }) => label),
    ...missing(commodities, t("marches.commodities.title"), commodityName),
    ...missing(yields, t("marches.banks.sovereignYields"), ({ label }) => label),
    ...missing(risk, t("marches.risk.title"), ({ label }) => label),
  ];
  return (
    <>
      {age > OUTDATED_AFTER_S && (
        <Tip variante="garde">
          {t("marches.outdated", { date: formatDateTime(receivedAt - age * 1000) })}
        </Tip>
      )}
      {names.length > 0 && (
        <Tip variante="garde">{t("marches.missing", { names: names.join(", ") })}</Tip>
      )}
    </>
  );
}

/** One word for all when nothing came. */
function missing<Row extends { price: number | null }>(
  rows: readonly Row[],
  title: string,
  nameOf: (row: Row) => string,
): string[] {
  // Two of three rows without a price give two names; all three give the section title alone. An
  // empty section gives nothing, and a price of 0 is not missing.
  const without = rows.filter(({ price }) => price === null);
  return rows.length > 0 && without.length === rows.length ? [title] : without.map(nameOf);
}
