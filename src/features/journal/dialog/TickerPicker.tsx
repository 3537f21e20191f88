/*
 * Lets the user pick the security of an entry and shows the one chosen. The form's ticker decides
 * between two views: without one there is a search box that also lists the account's securities,
 * with one there is a card with a button to change it. Picking and clearing belong to the parent,
 * which updates the form; the local state and ref serve the keyboard focus alone, as one view
 * replaces the other.
 */
import { X } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { positionsOfAccount } from "../../../core/accounts/rules";
import { mergeClassNames } from "../../../core/format/classNames";
import { compareText } from "../../../core/format/text";
import type { SearchResult } from "../../../core/market/records";
import { isManualTicker } from "../../../core/reference/tickerKinds";
import { useEnrichedPositions } from "../../../core/valuation/hooks";
import { formLabelClass } from "../../../ui/formClasses";
import { IconButton } from "../../../ui/IconButton";
import { Spinner } from "../../../ui/Spinner";
import { StockSearch } from "../../../ui/search/StockSearch";
import type { ManualTxForm } from "../form/formFields";
import type { TxFieldsProps } from "./fields";
import { TEXTS } from "./fields";

/**
 * Supplied by the owner of the form: `pick` must end up setting the ticker and `clear` emptying
 * it, or the view won't switch.
 */
export interface SecurityChoice {
  pick: (result: SearchResult) => void;
  clear: () => void;
  /** What is known of the chosen security is being asked. */
  resolving: boolean;
}

interface TickerPickerProps extends TxFieldsProps, SecurityChoice {
  labelKey: string;
}

/** The securities of an account, also those that no market knows. Only what is held can be sold. */
function useHeldRows({ accountId, type }: ManualTxForm): SearchResult[] {
  // Closed positions are left out for a sale; for other types they follow the open ones, each
  // group sorted by name. In the mapping below, `type` is that of the position and hides the
  // form's.
  const positions = useEnrichedPositions({ includeClosed: type !== "SELL" });
  return positionsOfAccount(positions, accountId)
    .toSorted(
      (a, b) =>
        Number(a.isClosed ?? false) - Number(b.isClosed ?? false) || compareText(a.nom, b.nom),
    )
    .map(({ ticker, nom, libelle, metalUnit, isin, type, devise, isListed }) => ({
      ticker,
      nom,
      type,
      devise,
      exchange: null,
      // Coins and bars of one metal are told apart by it.
      industry: libelle ?? null,
      ...(metalUnit && { metalPreset: metalUnit.presetId }),
      ...(isin && { isin }),
      ...(isListed && { isListed }),
    }));
}

interface SecuritySearchProps {
  form: ManualTxForm;
  onSelect: SecurityChoice["pick"];
  autoFocus: boolean;
}

/** Once a security is chosen, nobody needs the list of those that are held. */
function SecuritySearch({ form, ...search }: SecuritySearchProps) {
  // The held rows are computed by a hook, which can't be called conditionally. In a component of
  // its own it runs only while the search is shown.
  const { t } = useTranslation();
  return (
    <StockSearch
      {...search}
      placeholder={t(`${TEXTS}.ticker.searchPlaceholder`)}
      held={{ heading: t(`${TEXTS}.ticker.held`), rows: useHeldRows(form) }}
    />
  );
}

/** A security is chosen from the search, never typed: a wrong ticker would have no price. */
export function TickerPicker({
  form,
  errors,
  labelKey,
  pick,
  clear,
  resolving,
}: TickerPickerProps) {
  const { t } = useTranslation();
  // This outer element stays while the search box and the card swap places, so it is a steady
  // point from which to find the next field.
  const place = useRef<HTMLDivElement>(null);
  // False at first, so that opening the form doesn't pull the focus here. After the change button
  // was used, the search box that appears takes it.
  const [isChanging, setIsChanging] = useState(false);
  // The search box goes, and the focus would be lost with it.
  const leadOn = () => {
    // Collects the inputs and dropdowns of the whole form in document order. Buttons aren't among
    // them.
    const fields = place.current?.closest("form")?.querySelectorAll<HTMLElement>("input, select");
    // The strict comparison matters: a field inside this element is both following and contained,
    // 4 + 16 = 20, and so isn't equal to 4. The search input therefore never counts as the next
    // field, even while it is still there.
    const isBehind = (field: HTMLElement) =>
      place.current?.compareDocumentPosition(field) === Node.DOCUMENT_POSITION_FOLLOWING;
    // Takes the first field behind the picker. Outside a form, or with no field left, the focus
    // isn't moved.
    [...(fields ?? [])].find(isBehind)?.focus();
  };
  return (
    <div ref={place}>
      <p className={formLabelClass}>{t(`${TEXTS}.${labelKey}`)}</p>
      {form.ticker ? (
        <div
          className={mergeClassNames(
            "flex min-h-12 items-center gap-3 rounded-lg border border-field bg-background py-1 pr-1 pl-3",
            errors.ticker && "border-loss",
          )}
        >
          <div className="min-w-0 flex-1">
            {isManualTicker(form.ticker) ? (
              <p className="truncate font-medium">{form.instrumentName || form.ticker}</p>
            ) : (
              <>
                <p className="font-mono font-medium">{form.ticker}</p>
                {form.instrumentName && (
                  <p className="truncate text-sm text-muted">{form.instrumentName}</p>
                )}
              </>
            )}
          </div>
          {resolving && (
            <span role="status" aria-label={t(`${TEXTS}.ticker.resolvingAria`)}>
              <Spinner size="sm" />
            </span>
          )}
          <IconButton
            label={t(`${TEXTS}.ticker.changeTitle`)}
            onClick={() => {
              // Set together with the clearing, because `autoFocus` takes effect when the search
              // box is mounted.
              setIsChanging(true);
              clear();
            }}
          >
            <X aria-hidden size={16} />
          </IconButton>
        </div>
      ) : (
        <SecuritySearch
          form={form}
          autoFocus={isChanging}
          onSelect={(result) => {
            pick(result);
            leadOn();
          }}
        />
      )}
      {errors.ticker && (
        <p role="alert" className="mt-1 text-sm text-loss">
          {errors.ticker}
        </p>
      )}
    </div>
  );
}
