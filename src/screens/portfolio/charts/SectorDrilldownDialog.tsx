/*
 * Shows the positions that fall under one sector key in a dialog, with their total, gain and share
 * of all positions. The dialog derives everything from its props on each render and keeps no state
 * of its own. Each row can open its position, and outside the metal keys it also carries a select
 * that writes a new sector through the portfolio store. The dialog does not patch its list after a
 * write; it shows the change when updated positions come in as props.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionAccountId } from "../../../core/accounts/rules";
import { formatNumber, formatPercent } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import {
  BUILTIN_SECTOR_IDS,
  sectorLabel,
  UNCATEGORIZED_SECTOR_ID,
} from "../../../core/reference/sectors";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { alertSaveFailure } from "../../../shell/dialogs/saveFailure";
import { DialogFrame } from "../../../shell/ui/DialogFrame";
import { Select } from "../../../shell/ui/Select";
import { isMetalKey, sectorKeyOf, sectorOfKey } from "./slices";

const TEXTS = "sectorDrilldown";

export interface SectorDrilldownDialogProps {
  /** Of the slice that was opened; null when none is. */
  sectorKey: string | null;
  onClose: () => void;
  allPositions: readonly ValuedPosition[];
  onSelectPosition: (line: ValuedPosition) => void;
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
/**
 * Gives a percentage, not a fraction: 50 out of 200 yields 25. A whole of zero or below yields 0,
 * which keeps NaN and Infinity out of the figures of an empty sector.
 */
const shareOf = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : 0);

/** The lines of one sector, each of which can be moved to another. */
export function SectorDrilldownDialog(props: SectorDrilldownDialogProps) {
  const { sectorKey, onClose, allPositions, onSelectPosition } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // Closed state. It has to follow the hooks above, since sectorKey changes between null and a key
  // while the component stays mounted.
  if (sectorKey === null) return null;

  // filter returns a new array, so the sort that follows does not reorder the caller's positions.
  // Largest value first.
  const lines = allPositions
    .filter((line) => sectorKeyOf(line) === sectorKey)
    .sort((a, b) => b.valeurTotaleEUR - a.valeurTotaleEUR);
  const total = sum(lines.map((line) => line.valeurTotaleEUR));
  const gain = sum(lines.map((line) => line.plusValueEUR));
  // Measured against all positions, whereas the percentage in each row below is measured against
  // this sector's total.
  const share = shareOf(total, sum(allPositions.map((line) => line.valeurTotaleEUR)));
  // The gain percentage is taken on cost, found as value minus gain: a total of 1200 with a gain
  // of 200 means a cost of 1000, hence 20. A cost of zero or less shows as 0. Each key also names
  // the translation of its label.
  const stats = [
    { key: "statTotalValue", value: format(total) },
    {
      key: "statUnrealizedPl",
      value: `${formatPercent(shareOf(gain, total - gain))} · ${format(gain)}`,
      color: gain >= 0 ? "text-gain" : "text-loss",
    },
    { key: "statShareOfNetWorth", value: `${formatNumber(share, 1)}\u00a0%` },
  ];
  // Lines under a metal key get no sector select. A line without an id is keyed by account and
  // ticker together, as one ticker may be held in several accounts.
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="lg"
      title={sectorOfKey(sectorKey, customSectors).label}
      description={t(`${TEXTS}.subtitle`, {
        count: lines.length,
        value: format(total),
        pct: formatNumber(share, 1),
      })}
    >
      <dl className="grid gap-3 sm:grid-cols-3">
        {stats.map(({ key, value, color }) => (
          <div key={key} className="rounded-lg border border-border p-3">
            <dt className="text-sm text-muted">{t(`${TEXTS}.${key}`)}</dt>
            <dd className={`font-semibold tabular-nums ${color ?? ""}`}>{value}</dd>
          </div>
        ))}
      </dl>
      {lines.length === 0 ? (
        <p className="py-8 text-center text-muted">{t(`${TEXTS}.emptyNoPositions`)}</p>
      ) : (
        <ul className="mt-4 divide-y divide-border">
          {lines.map((line) => (
            <li
              key={line.id ?? `${positionAccountId(line)} ${line.ticker}`}
              className="flex flex-wrap items-center gap-x-4 gap-y-2 py-3"
            >
              <button
                type="button"
                onClick={() => onSelectPosition(line)}
                className="min-w-0 flex-1 basis-44 text-left"
              >
                <span className="block truncate font-medium">{line.libelle || line.nom}</span>
                <span className="block text-sm text-muted">
                  {format(line.valeurTotaleEUR)} ·{" "}
                  {formatNumber(shareOf(line.valeurTotaleEUR, total), 1)}&nbsp;%
                </span>
              </button>
              <span
                className={`tabular-nums ${line.plusValueEUR >= 0 ? "text-gain" : "text-loss"}`}
              >
                {formatPercent(line.plusValuePct)}
              </span>
              {!isMetalKey(sectorKey) && <SectorChoice line={line} />}
            </li>
          ))}
        </ul>
      )}
    </DialogFrame>
  );
}

/**
 * The select is controlled by the line's own sector, so a choice stays visible only once the line
 * itself has changed.
 */
function SectorChoice({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // An empty or absent sector counts as uncategorized, which gives the select a defined value.
  const current = line.secteur || UNCATEGORIZED_SECTOR_ID;
  const move = async (secteur: string) => {
    if (secteur === current) return;
    const { ticker, compte, type, nom, id } = line;
    // Read from the store at the moment of the change, which avoids subscribing each row to the
    // actions.
    const { updatePosition, updatePositionById } = portfolioStore.getState();
    // A holding that only the journal knows gets a line of its own, with its name and type.
    const changes = { secteur, type, nom };
    // A line with an id is addressed directly; otherwise ticker, compte and account id together
    // say which holding is meant.
    const write = id
      ? updatePositionById(id, changes)
      : updatePosition(ticker, compte, changes, positionAccountId(line));
    // A rejected write ends in alertSaveFailure. The change handler discards the promise, so
    // without this catch the rejection would go unhandled.
    await write.catch(alertSaveFailure);
  };
  return (
    <Select
      aria-label={t(`${TEXTS}.colRecategorize`)}
      value={current}
      onChange={(event) => void move(event.target.value)}
      className="w-48"
    >
      {[...BUILTIN_SECTOR_IDS, ...customSectors.map(({ id }) => id)].map((id) => (
        <option key={id} value={id}>
          {sectorLabel(id, customSectors)}
        </option>
      ))}
    </Select>
  );
}
