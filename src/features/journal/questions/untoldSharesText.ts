import { formatDate } from "../../../core/format/dates";
import type { UntoldHolding } from "../../../core/portfolio/holdings/untoldHoldings";
import { i18n } from "../../../i18n/i18n";

export const NAMED = 4;

export const nameOfUntold = ({ security }: UntoldHolding) => security.name || security.ticker;

/** Which shares were there before all that is told, since when, and what can be done about it. */
export function untoldSharesText(holdings: readonly UntoldHolding[]): string {
  const named = holdings.slice(0, NAMED).map((holding) =>
    i18n.t("transactions.untoldShares.before", {
      name: nameOfUntold(holding),
      date: formatDate(holding.since),
    }),
  );
  const rest = holdings.length - named.length;
  if (rest > 0) named.push(i18n.t("transactions.untoldShares.others", { count: rest }));
  return i18n.t("transactions.untoldShares.text", { names: named.join(", ") });
}
