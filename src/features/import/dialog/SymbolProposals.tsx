/*
 * Offers, for each security without a symbol, a select of the listings found for it, and reports
 * the pick by ticker. Securities with no listing found get no select and are only named together
 * in one closing sentence. The picks are held by the caller.
 */
import { useTranslation } from "react-i18next";
import { NO_SYMBOL } from "../../../core/portfolio/securities/marketSymbols";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import type { SymbolProposal } from "./proposedSymbols";

const TEXTS = "brokerImport.symbols";

interface SymbolProposalsProps {
  proposals: readonly SymbolProposal[];
  /**
   * An undefined choice means undecided, which differs from NO_SYMBOL, the explicit answer that
   * none of the options fits. The select stands for undecided with an empty value, turned back
   * into undefined on change.
   */
  onChoose: (ticker: string, chosen: string | undefined) => void;
}

/** Without a symbol a security has no quote: the user says which of those found under its name is its own. */
export function SymbolProposals({ proposals, onChoose }: SymbolProposalsProps) {
  const { t } = useTranslation();
  if (proposals.length === 0) return null;
  // The two filters are complementary, so each proposal appears once: of three proposals with 2, 0
  // and 1 options, two get a select and one is named below.
  const found = proposals.filter(({ options }) => options.length > 0);
  const names = proposals.filter(({ options }) => options.length === 0).map(({ name }) => name);
  return (
    <Notice title={t(`${TEXTS}.title`)}>
      <div className="mt-1 space-y-3">
        <p>{t(`${TEXTS}.intro`)}</p>
        {found.length > 0 && (
          <ul className="grid gap-3 sm:grid-cols-2">
            {found.map(({ ticker, name, options, chosen }) => (
              <li key={ticker}>
                <Field label={name}>
                  <Select
                    value={chosen ?? ""}
                    onChange={({ target }) => onChoose(ticker, target.value || undefined)}
                  >
                    <option value="">{t(`${TEXTS}.undecided`)}</option>
                    {options.map((option) => (
                      <option key={option.ticker} value={option.ticker}>
                        {option.ticker} — {option.nom}
                      </option>
                    ))}
                    <option value={NO_SYMBOL}>{t(`${TEXTS}.none`)}</option>
                  </Select>
                </Field>
              </li>
            ))}
          </ul>
        )}
        {names.length > 0 && <p>{t(`${TEXTS}.notFound`, { names: names.join(", ") })}</p>}
      </div>
    </Notice>
  );
}
