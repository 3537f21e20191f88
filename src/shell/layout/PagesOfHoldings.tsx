import { Outlet } from "react-router";
import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useReading } from "../../core/storage/useReading";

/**
 * Without the positions or the journal these pages would show the figures of other holdings. The
 * notice above says what is missing, and they come back with it.
 */
export function PagesOfHoldings() {
  const readings = [useReading(portfolioStore), useReading(transactionStore)];
  return readings.includes("failed") ? null : <Outlet />;
}
