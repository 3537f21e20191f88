import type { ComponentType } from "react";
import type { Transaction } from "../../../core/journal/records";
import type { Fundamentals } from "../../../core/market/fundamentals";
import type { FxRates } from "../../../core/market/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";

/*
 * Parts of the account pages that other folders bring and that aren't built yet. The pages
 * call them by their own names and props: once the real one exists, import it there and
 * remove its place here. Those that the page can't do without are plain stand-ins.
 */

const NotBuilt = () => null;

interface IncomeCardProps {
  positions: readonly ValuedPosition[];
  fundamentalsByTicker: Readonly<Record<string, Fundamentals>>;
  onOpenPosition: (ticker: string) => void;
}

export const EarningsAlertCard: ComponentType<IncomeCardProps> = NotBuilt;

export const DividendsCard: ComponentType<
  IncomeCardProps & {
    fxRates: FxRates | null;
    transactions: readonly Transaction[];
    scope: { label: string };
  }
> = NotBuilt;
