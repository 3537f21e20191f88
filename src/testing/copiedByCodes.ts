import { transactionStore } from "../core/journal/transactionStore";
import { readPortfolio } from "../core/portfolio/documents/readDocument";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { exportSnapshot } from "../features/backup/transfer/qr/compactSnapshot";
import { setDay } from "./clock";

/** The user goes on on another device, with what the codes have brought there on a day. */
export async function copyByCodes(day: string): Promise<void> {
  setDay(day);
  const { importPortfolio, exportPortfolio } = portfolioStore.getState();
  await importPortfolio(exportPortfolio());
  const { portfolio } = JSON.parse(JSON.stringify(await exportSnapshot()));
  await transactionStore.getState().clearAll();
  const { document } = readPortfolio(portfolio);
  portfolioStore.setState(document);
}
