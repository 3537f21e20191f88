import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../core/format/messageOf";
import { fetchMarketSnapshot, type MarketSnapshot } from "../../core/market/marketSnapshot";
import { useLatestRun } from "../../ui/useLatestRun";

/** Asks once, and again on demand. What was shown stays while new figures come or fail to. */
export function useMarketSnapshot() {
  const { t } = useTranslation();
  const startRun = useLatestRun();
  const [received, setReceived] = useState<{ snapshot: MarketSnapshot; at: number } | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const [error, setError] = useState<string | null>(null);

  const load = useCallback(async () => {
    const isLatest = startRun();
    setIsLoading(true);
    setError(null);
    try {
      const snapshot = await fetchMarketSnapshot();
      if (isLatest()) setReceived({ snapshot, at: Date.now() });
    } catch (failure) {
      if (!isLatest()) return;
      console.error("[marches] snapshot failed", failure);
      setError(messageOf(failure, t("marches.loadError")));
    }
    if (isLatest()) setIsLoading(false);
  }, [startRun, t]);

  useEffect(() => {
    void load();
  }, [load]);

  return { received, isLoading, error, load };
}
