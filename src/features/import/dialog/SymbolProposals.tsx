import { useTranslation } from "react-i18next";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import type { SymbolProposal } from "./proposedSymbols";

const TEXTS = "brokerImport.symbols";

interface SymbolProposalsProps {
  proposals: readonly SymbolProposal[];
  onChoose: (ticker: string, chosen: string | undefined) => void;
}

/** Without a symbol a security has no quote: the user agrees to the one found under its name. */
export function SymbolProposals({ proposals, onChoose }: SymbolProposalsProps) {
  const { t } = useTranslation();
  if (proposals.length === 0) return null;
  return (
    <Notice title={t(`${TEXTS}.title`)}>
      <div className="mt-1 space-y-3">
        <p>{t(`${TEXTS}.intro`)}</p>
        <ul className="grid gap-3 sm:grid-cols-2">
          {proposals.map(({ ticker, name, options, chosen }) => (
            <li key={ticker}>
              <Field label={name}>
                <Select
                  value={chosen ?? ""}
                  onChange={({ target }) => onChoose(ticker, target.value || undefined)}
                >
                  <option value="">{t(`${TEXTS}.none`)}</option>
                  {options.map((option) => (
                    <option key={option.ticker} value={option.ticker}>
                      {option.ticker} — {option.nom}
                    </option>
                  ))}
                </Select>
              </Field>
            </li>
          ))}
        </ul>
      </div>
    </Notice>
  );
}
