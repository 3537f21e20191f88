/*
 * Lets the user search for an instrument and routes the choice. One that matches a held line opens
 * that position's detail without any request; another is looked up at today's price and opens as
 * research, or leaves an error under the search box. Each choice starts a new run, and after
 * waiting, a run touches the screen only while it is still the latest.
 */
import { X } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../../core/format/messageOf";
import type { SearchResult } from "../../../core/market/records";
import { usePositionsWithQuotes } from "../../../core/valuation/hooks";
import { Card, CardContent, CardTitle } from "../../../ui/Card";
import { Field } from "../../../ui/Field";
import { IconButton } from "../../../ui/IconButton";
import { Notice } from "../../../ui/Notice";
import { Spinner } from "../../../ui/Spinner";
import { StockSearch } from "../../../ui/search/StockSearch";
import { useLatestRun } from "../../../ui/useLatestRun";
import { openInstrumentResearch, openPositionDetail } from "../../requests/openers";
import { instrumentTypeOf, lookUpInstrument } from "../research";
import { findHeldLine } from "./heldLine";

const TEXTS = "decouverte";

/** Finds any instrument, and opens what is known of it. */
export function DiscoveryTab() {
  const { t } = useTranslation();
  const householdLines = usePositionsWithQuotes();
  const startRun = useLatestRun();
  const [isSearching, setIsSearching] = useState(false);
  const [error, setError] = useState<string>();

  const choose = async (found: SearchResult) => {
    // Started before the held lines are checked, so that choosing a held line also makes an
    // earlier lookup stale.
    const isLatest = startRun();
    setError(undefined);
    // An overtaken run leaves the spinner alone, so it is stopped here; otherwise it would keep
    // turning after a held line is opened.
    setIsSearching(false);
    const held = findHeldLine(householdLines, found);
    if (held) {
      openPositionDetail(held);
      return;
    }
    setIsSearching(true);
    try {
      const { ticker, nom, sector: secteur } = found;
      const type = instrumentTypeOf({ ticker, secteur, type: found.type });
      const record = await lookUpInstrument({ ticker, nom, secteur, type });
      if (!isLatest()) return;
      // No record means that nobody quotes the instrument. A request that fails raises instead and
      // ends in the catch.
      if (record) openInstrumentResearch(record);
      else setError(t(`${TEXTS}.errNoQuote`));
    } catch (failure) {
      // The empty fallback lets the translated text step in when the failure has no message of its
      // own.
      if (isLatest()) setError(messageOf(failure, "") || t(`${TEXTS}.errSearch`));
    } finally {
      if (isLatest()) setIsSearching(false);
    }
  };

  return (
    <Card>
      <CardContent className="space-y-4">
        <CardTitle>{t(`${TEXTS}.targetedSearch`)}</CardTitle>
        <div className="flex max-w-2xl items-end gap-3">
          <Field label={t(`${TEXTS}.searchHintTitle`)} className="min-w-0 flex-1">
            <StockSearch onSelect={choose} />
          </Field>
          {isSearching && <Spinner className="mb-2" />}
        </div>
        {error && (
          <Notice tone="error" withoutIcon className="items-center py-1 pr-1">
            <span className="flex items-center gap-2">
              <span className="min-w-0 flex-1">❌ {error}</span>
              <IconButton
                label={t(`${TEXTS}.hideErrorAria`)}
                title={t(`${TEXTS}.hide`)}
                onClick={() => setError(undefined)}
              >
                <X aria-hidden size={16} />
              </IconButton>
            </span>
          </Notice>
        )}
      </CardContent>
    </Card>
  );
}
