/*
 * Renders a warning with one select for each typed line that the list may call something else, and
 * hands the answer up through onChoose. It keeps no choice itself: what a select shows comes from
 * `same` in the props, so an answer stays visible only once the caller passes lines that hold it.
 */
import { useTranslation } from "react-i18next";
import { formatCurrency, formatQuantity } from "../../../core/format/numbers";
import { positionKey } from "../../../core/portfolio/lines/lines";
import type { UnnamedLine } from "../../../core/portfolio/lines/renamedLines";
import type { Position } from "../../../core/portfolio/records";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";

const TEXTS = "txDialogs.importBroker.unnamed";

interface UnnamedLinesNoticeProps {
  lines: readonly UnnamedLine[];
  /** With the ticker that the file gives it, or an empty one where it is another investment. */
  onChoose: (line: string, ticker: string) => void;
}

/**
 * A line without coursManuel reads as a number of shares, one with it as its worth: 1 at 8200
 * shows 8200 in the line's currency. An empty libelle falls back to nom.
 */
function textOf({ nom, libelle, quantite, coursManuel, devise }: Position): string {
  const name = libelle || nom;
  if (coursManuel === undefined) return `${formatQuantity(quantite)} × ${name}`;
  return `${name} · ${formatCurrency(quantite * coursManuel, devise)}`;
}

/** Asks what lines of the account are called in the list: else they would count twice. */
export function UnnamedLinesNotice({ lines, onChoose }: UnnamedLinesNoticeProps) {
  const { t } = useTranslation();
  // Stays below the hook, which React needs called on every render.
  if (lines.length === 0) return null;
  return (
    <Notice tone="warning" title={t(`${TEXTS}.title`, { count: lines.length })}>
      <p>{t(`${TEXTS}.why`)}</p>
      {lines.map(({ stored, candidates, same }) => (
        <Field key={positionKey(stored)} className="mt-3" label={textOf(stored)}>
          <Select
            value={same?.given.ticker ?? ""}
            onChange={({ target }) => onChoose(positionKey(stored), target.value)}
          >
            {candidates.map(({ given, line }) => (
              <option key={given.ticker} value={given.ticker}>
                {t(`${TEXTS}.same`, { name: textOf(line) })}
              </option>
            ))}
            <option value="">{t(`${TEXTS}.other`)}</option>
          </Select>
        </Field>
      ))}
    </Notice>
  );
}
