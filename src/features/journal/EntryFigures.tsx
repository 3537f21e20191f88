/*
 * Renders the type, quantity and amount of a journal entry as separate cells. The helpers of
 * entryCells work out the raw values, and the components here turn them into signs, colours,
 * dashes, badges and warnings. The page that shows the entry picks the set of texts, which also
 * decides whether missing data is flagged beside the type.
 */
import { TriangleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatQuantity } from "../../core/format/numbers";
import { lacksCost } from "../../core/journal/families";
import { lacksExchangeRate } from "../../core/journal/lacksExchangeRate";
import type { Transaction } from "../../core/journal/records";
import { isMetalTicker } from "../../core/reference/metals";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { Badge } from "../../ui/Badge";
import {
  dividendTaxTooltip,
  hasMissingTxData,
  txAmount,
  txOrderType,
  txSignedQuantity,
  txTicker,
  txTypeKey,
} from "./entryCells";
import { TRANSACTION_TYPE_DISPLAY } from "./transactionTypes";

interface EntryProps {
  entry: Transaction;
  /** The journal page and the history of one holding have texts of their own. */
  texts?: "transactions" | "positionTxHistory" | undefined;
}

export function EntryType({ entry, texts = "transactions" }: EntryProps) {
  const { t } = useTranslation();
  const { icon: Icon, color } = TRANSACTION_TYPE_DISPLAY[entry.type];
  // Without an order type there is no badge; "Limit" stands out in blue and the others stay gray.
  const orderType = txOrderType(entry);
  return (
    <span className="flex items-center gap-2 whitespace-nowrap @max-5xl:whitespace-normal">
      <Icon aria-hidden size={16} className={`shrink-0 @max-lg:hidden ${color}`} />
      <span className="flex flex-wrap items-center gap-x-2">
        {t(txTypeKey(entry, texts))}
        {orderType && (
          <Badge
            variant={orderType === "Limit" ? "blue" : "gray"}
            title={t(`${texts}.orderTypeTitle`, { type: orderType })}
          >
            {orderType}
          </Badge>
        )}
        {entry.opening && (
          <Badge variant="gray" title={entry.notes}>
            {t("transactions.opening")}
          </Badge>
        )}
        {texts === "positionTxHistory" && hasMissingTxData(entry) && (
          <TriangleAlert
            role="img"
            aria-label={t("positionTxHistory.missingDataAria")}
            size={16}
            className="text-warning"
          />
        )}
      </span>
    </span>
  );
}

export function EntryQuantity({ entry }: Pick<EntryProps, "entry">) {
  const quantity = txSignedQuantity(entry);
  // Only undefined becomes a dash; a quantity of 0 is still formatted. Metals are counted in
  // grams, hence the unit after them.
  if (quantity === undefined) return "—";
  return (
    <span className={quantity < 0 ? "text-loss" : undefined}>
      {formatQuantity(quantity)}
      {isMetalTicker(txTicker(entry)) && " g"}
    </span>
  );
}

/**
 * The role and label let a screen reader announce the warning, which an icon alone wouldn't
 * convey.
 */
function Caveat({ text }: { text: string }) {
  return (
    <TriangleAlert role="img" aria-label={text} size={14} className="mr-1 inline text-warning" />
  );
}

/** In the display currency; an asterisk tells of taxes that the tooltip lists. */
export function EntryAmount({ entry, texts = "transactions" }: EntryProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const amountEur = txAmount(entry);
  // Comes before the amount is looked at, since a figure that rests on an unknown cost must not be
  // shown as if it were known.
  if (lacksCost(entry)) {
    const noCost = t("transactions.noCost");
    return (
      <span title={noCost}>
        <Caveat text={noCost} />—
      </span>
    );
  }
  // With zero out of the way, the sign alone decides between gain and loss below.
  if (amountEur === 0) return "—";
  const taxes = dividendTaxTooltip(entry, texts);
  // Not every kind of entry has this field, so its presence is tested before it is read.
  const currency = "deviseInstrument" in entry ? entry.deviseInstrument : "";
  // Either false or the text of the warning. As a text it takes the tooltip ahead of the taxes and
  // puts the triangle before the amount.
  const noRate = lacksExchangeRate(entry) && t("transactions.noExchangeRate", { currency });
  return (
    <span title={noRate || taxes} className={amountEur > 0 ? "text-gain" : "text-loss"}>
      {noRate && <Caveat text={noRate} />}
      {amountEur > 0 && "+"}
      {format(amountEur)}
      {taxes && <span aria-hidden>*</span>}
    </span>
  );
}
