import { Outlet } from "react-router";
import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useReading } from "../../core/storage/useReading";
import { UnreadNotice } from "../../ui/UnreadNotice";

/** Without the positions or the journal these pages would show the figures of other holdings. */
export function PagesOfHoldings() {
  const readings = [useReading(portfolioStore), useReading(transactionStore)];
  return readings.includes("failed") ? <UnreadNotice /> : <Outlet />;
}
