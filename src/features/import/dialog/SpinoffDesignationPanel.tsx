/*
 * Lists each spin-off whose received security the user must name, with a stock search opened in
 * place under one row at a time. The selections themselves belong to the caller, which passes them
 * in by transaction id and hears of changes through two callbacks. Only the id of the row being
 * searched is kept here. A row shows either its selected ticker with a way to change it, or a
 * button that toggles the search.
 */
import { CircleCheck } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { StockSearch } from "../../../ui/search/StockSearch";
import type { ScissionRecord } from "../records";
import type { Designations, SpinoffChoice } from "./spinoffs";

const TEXTS = "brokerImport.spinoff";

interface SpinoffDesignationPanelProps {
  scissions: readonly ScissionRecord[];
  choix: Designations;
  onChoisir: (transactionId: string, choice: SpinoffChoice) => void;
  onAnnuler: (transactionId: string) => void;
}

/** Asks which security the user received where the broker names only the one it came from. */
export function SpinoffDesignationPanel({
  scissions,
  choix,
  onChoisir,
  onAnnuler,
}: SpinoffDesignationPanelProps) {
  const { t } = useTranslation();
  // A lone spin-off starts with its search open, while several start closed. This initial value is
  // read on the first render only, and the hook must stay above the early return so that hooks run
  // in the same order on each render.
  const [searchedId, setSearchedId] = useState(
    scissions.length === 1 ? scissions[0]?.transactionId : undefined,
  );
  if (scissions.length === 0) return null;

  const receipt = ({
    transactionId: id,
    quantite,
    nomParent,
    tickerParent,
    date,
  }: ScissionRecord) => {
    // A recorded choice hides the search even when searchedId still equals this id.
    const choice = choix.get(id);
    const parent = nomParent ?? tickerParent;
    return (
      <li key={id} className="space-y-2" data-testid={`scission-ligne-${id}`}>
        <p>{t(`${TEXTS}.line`, { count: quantite, parent, date: formatDate(date) })}</p>
        {choice ? (
          <p className="flex flex-wrap items-center gap-2 text-gain">
            <CircleCheck aria-hidden size={16} />
            {choice.ticker}
            <Button
              size="sm"
              onClick={() => {
                // Both calls are needed: the first removes the choice that hides the search, the
                // second reopens it on this row.
                onAnnuler(id);
                setSearchedId(id);
              }}
            >
              {t(`${TEXTS}.change`)}
            </Button>
          </p>
        ) : (
          <Button
            size="sm"
            aria-expanded={searchedId === id}
            onClick={() => setSearchedId(searchedId === id ? undefined : id)}
          >
            {t(`${TEXTS}.choose`)}
          </Button>
        )}
        {!choice && searchedId === id && (
          <StockSearch
            placeholder={t(`${TEXTS}.searchPlaceholder`)}
            onSelect={({ ticker, nom, isin }) => {
              onChoisir(id, { ticker, nom, isin });
              // Closes the search, so that a later cancellation by the caller would not show it
              // open again.
              setSearchedId(undefined);
            }}
          />
        )}
      </li>
    );
  };

  return (
    <Notice tone="warning" title={t(`${TEXTS}.title`, { count: scissions.length })}>
      <div data-testid="scission-reaffectation" className="mt-1 space-y-3">
        <p>{t(`${TEXTS}.intro`)}</p>
        <ul className="space-y-3">{scissions.map(receipt)}</ul>
        <p className="text-sm text-muted">{t(`${TEXTS}.optional`)}</p>
      </div>
    </Notice>
  );
}
