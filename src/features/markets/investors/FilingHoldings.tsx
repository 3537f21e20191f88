/*
 * Shows the lines of a filing in one table, equities first, then options, then exited lines, and
 * above it the tickers of equities that the user also holds. The filed lines are matched once
 * against the user's own positions, and the resulting map serves the overlap list, the mark on
 * each row and the choice of what to open. A held line opens the user's own position at once;
 * another is looked up first and opens as research. Which row is unfolded belongs to the parent,
 * while the lookup under way and its failure are kept here.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import type { FilingHolding } from "../../../core/market/investorRecords";
import { usePositionsWithQuotes } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Badge } from "../../../ui/Badge";
import { Notice } from "../../../ui/Notice";
import { HeaderCell, Table, TableHeader } from "../../../ui/Table";
import { useLatestRun } from "../../../ui/useLatestRun";
import { findHeldLine } from "../../decisions/discovery/heldLine";
import { lookUpInstrument } from "../../decisions/research";
import { openInstrumentResearch, openPositionDetail } from "../../requests/openers";
import { FilingHoldingRow } from "./FilingHoldingRow";
import { type HoldingGroups, holdingKey } from "./filingFigures";

const TEXTS = "investors";

interface FilingHoldingsProps {
  groups: HoldingGroups;
  locale: string;
  openKey: string | undefined;
  onToggle: (key: string) => void;
  /** Every security that has a ticker shows it. */
  isResolved: boolean;
}

/** The lines of a filing, with a mark on what the user holds himself. */
export function FilingHoldings(props: FilingHoldingsProps) {
  const { groups, locale, openKey, onToggle, isResolved } = props;
  const { t } = useTranslation();
  const heldLines = useHeldLines(groups);
  const { openHoldingSheet, preparedKey, hasFailed } = useHoldingSheet(heldLines);
  const { equities, options, exited } = groups;
  // Taken from the equities alone: a held security that was filed as an option or has been exited
  // can still get its mark in the table, but doesn't appear in this list.
  const overlap = equities.filter((holding) => heldLines.has(holding));
  return (
    <>
      {overlap.length > 0 && (
        <section data-testid="investor-overlap">
          <h3 className="mb-2 text-lg font-semibold">
            {t(`${TEXTS}.overlap.title`, { count: overlap.length })}
          </h3>
          <ul className="flex flex-wrap gap-2">
            {overlap.map((holding) => (
              <li key={holdingKey(holding)}>
                <Badge>{holding.ticker}</Badge>
              </li>
            ))}
          </ul>
          <p className="mt-2 text-sm text-muted">{t(`${TEXTS}.overlap.note`)}</p>
        </section>
      )}
      <section>
        <h3 className="mb-2 text-lg font-semibold">{t(`${TEXTS}.holdings`)}</h3>
        {hasFailed && (
          <div data-testid="investor-sheet-error">
            <Notice tone="warning">{t(`${TEXTS}.detail.sheetError`)}</Notice>
          </div>
        )}
        <Table>
          <TableHeader className="-top-5">
            <HeaderCell>{t(`${TEXTS}.col.issuer`)}</HeaderCell>
            <HeaderCell numeric className="max-sm:hidden">
              {t(`${TEXTS}.col.weight`)}
            </HeaderCell>
            <HeaderCell numeric className="max-sm:hidden">
              {t(`${TEXTS}.col.value`)}
            </HeaderCell>
            <HeaderCell className="max-sm:hidden">{t(`${TEXTS}.col.change`)}</HeaderCell>
          </TableHeader>
          <tbody>
            {[...equities, ...options, ...exited].map((holding) => {
              // The same key identifies the row for React, the unfolded line and the line being
              // looked up, so all three must come from holdingKey.
              const key = holdingKey(holding);
              return (
                <FilingHoldingRow
                  key={key}
                  p={holding}
                  locale={locale}
                  detenue={heldLines.has(holding)}
                  ouverte={key === openKey}
                  onToggle={() => onToggle(key)}
                  onOuvrirFiche={() => openHoldingSheet(holding)}
                  ficheEnCours={key === preparedKey}
                  isResolved={isResolved}
                />
              );
            })}
          </tbody>
        </Table>
      </section>
    </>
  );
}

/**
 * Keyed by the holding object itself, not by its ticker. A lookup succeeds only with the very
 * objects that stand in the groups the map was built from; a copy with equal fields finds nothing.
 */
type HeldLines = ReadonlyMap<FilingHolding, ValuedPosition>;

/**
 * The user's own line of each filed security. The ticker alone doesn't tell: "DG" is a
 * discounter in New York and Vinci in Paris.
 */
function useHeldLines(groups: HoldingGroups): HeldLines {
  // These lines are a dependency of the memo below, so the matches are worked out again when the
  // positions change.
  const lines = usePositionsWithQuotes();
  return useMemo(() => {
    const held = new Map<FilingHolding, ValuedPosition>();
    // All three groups are flattened, so options and exited lines are matched too.
    for (const holding of Object.values(groups).flat()) {
      const { ticker, nom } = holding;
      // A null or empty ticker ends the test before any search, and the line stays out of the map.
      // The name goes along with the ticker because the ticker can be shared by two companies.
      const line = ticker && findHeldLine(lines, { ticker, nom });
      if (line) held.set(holding, line);
    }
    return held;
  }, [groups, lines]);
}

/** Opens what is known of a security over the filing: the last one asked for, and none once that is closed. */
function useHoldingSheet(heldLines: HeldLines) {
  // Each call of startRun gives back a check that tells whether its run is still the latest one.
  const startRun = useLatestRun();
  const [preparedKey, setPreparedKey] = useState<string>();
  const [hasFailed, setHasFailed] = useState(false);

  const openHoldingSheet = async (holding: FilingHolding) => {
    const { ticker, nom } = holding;
    // Nothing can be looked up without a ticker. Returning before startRun leaves a lookup that is
    // already under way undisturbed.
    if (!ticker) return;
    // Started before the held line is checked, so that opening one's own position also overrides a
    // lookup still on its way. Otherwise its answer would open over that position later.
    const isLatest = startRun();
    setHasFailed(false);
    // An overridden lookup returns without touching the state, so its mark has to be cleared here.
    // The branch for held lines never sets another.
    setPreparedKey(undefined);
    const held = heldLines.get(holding);
    if (held) {
      openPositionDetail(held);
      return;
    }
    setPreparedKey(holdingKey(holding));
    // A rejected lookup becomes undefined and so ends in the same notice as one that finds no
    // record.
    const record = await lookUpInstrument({ ticker, nom }).catch(() => undefined);
    // Must come before any state is set: by now preparedKey may belong to a later request, and
    // clearing it would take the mark off the wrong line.
    if (!isLatest()) return;
    setPreparedKey(undefined);
    if (record) openInstrumentResearch(record, { isReadOnly: true });
    else setHasFailed(true);
  };

  return { openHoldingSheet, preparedKey, hasFailed };
}
