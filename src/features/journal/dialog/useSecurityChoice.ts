import { useState } from "react";
import { fetchTickerInfo } from "../../../core/market/marketData";
import type { SearchResult, TickerInfo } from "../../../core/market/records";
import { TX_EXCHANGES } from "../../../core/reference/exchangeTable";
import { isMetalTicker } from "../../../core/reference/metals";
import { listedMark } from "../../../core/reference/securities";
import { useLatestRun } from "../../../ui/useLatestRun";
import type { ManualTxForm } from "../form/formFields";
import type { PickedSecurity } from "./guards";
import type { SecurityChoice } from "./TickerPicker";

const INSTRUMENT_TYPES: Record<string, string> = { ETF: "Etf", ACTION: "Stock" };

/** Fills the form from the chosen security, first with what the search said, then with its details. */
export function useSecurityChoice(
  change: (changes: Partial<ManualTxForm>) => void,
  setPicked: (picked: PickedSecurity) => void,
  /** That of the broker's row which the user corrects: another symbol is first of all another listing. */
  isinOfRow = "",
): SecurityChoice {
  const startRun = useLatestRun();
  const [resolving, setResolving] = useState(false);

  const pick = async (security: SearchResult) => {
    const { ticker, isin, nom, devise, type, metalPreset = "" } = security;
    const isLatest = startRun();
    const { isListed = false } = devise ? security : listedMark(ticker);
    change({
      ticker,
      listedTicker: isListed ? ticker : "",
      metalPreset,
      ...(isin && { isin }),
      ...(nom && { instrumentName: nom }),
      ...(devise && {
        deviseInstrument: devise,
        instrumentType: INSTRUMENT_TYPES[type ?? ""] ?? "",
      }),
    });
    setPicked({});
    if (devise) return; // what is held may be unknown to the market
    setResolving(true);
    try {
      const info = await fetchTickerInfo(ticker);
      if (!isLatest()) return;
      // The market quotes metals in dollars, but a French dealer is paid in euros.
      change(detailsOf(isMetalTicker(ticker) ? { ...info, devise: "EUR" } : info));
      setPicked({
        exchange: TX_EXCHANGES.find((exchange) => exchange === info.bourse),
        kind: info.type === "ETF" || info.type === "ACTION" ? info.type : undefined,
      });
    } catch (error) {
      console.warn("[AddTransactionDialog] fetchTickerInfo failed:", error);
    } finally {
      if (isLatest()) setResolving(false);
    }
  };

  const clear = () => {
    startRun();
    setResolving(false);
    setPicked({});
    change({
      ticker: "",
      isin: isinOfRow,
      instrumentName: "",
      instrumentType: "",
      listedTicker: "",
    });
  };
  return { pick, clear, resolving };
}

function detailsOf({ nom, devise, type }: TickerInfo): Partial<ManualTxForm> {
  const instrumentType = INSTRUMENT_TYPES[type];
  return {
    ...(nom && { instrumentName: nom }),
    ...(devise && { deviseInstrument: devise }),
    ...(instrumentType && { instrumentType }),
  };
}
