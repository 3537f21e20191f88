/*
 * Tells where the price of a line comes from and lets the user state one or return to the market.
 * Pressing the button prepares a proposal of price and day, which opens the dialog; while typing,
 * the dialog asks `shownInstead` what would result, and on confirming it calls `submit`. Both go
 * through `withValue`, so the preview and the stored result follow the same rules. Prices are
 * stored per gram for metals but proposed and typed per piece where the line is counted in pieces.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { dayKey } from "../../../core/format/calendar";
import { formatDate, formatDateTime } from "../../../core/format/dates";
import { formatCurrency, roundCents } from "../../../core/format/numbers";
import { changeLine } from "../../../core/portfolio/lines/changeLine";
import { withChanges } from "../../../core/portfolio/lines/lines";
import {
  type ManualValuation,
  parseManualValuation,
} from "../../../core/portfolio/lines/manualHoldings";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import { dayOfValue, withSaid, withValueOfDay } from "../../../core/portfolio/lines/saidOfLine";
import type { Position } from "../../../core/portfolio/records";
import { heldUnitOf } from "../../../core/reference/metalPresets";
import { openConfirm } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { UpdateManualValueDialog } from "../../contributions/ValueDialogs";
import { proposedPrice } from "./proposedPrice";

const TEXTS = "positionDetail.header";
const UPDATE = "dialogs.updateManualValue";

interface PriceSourceProps {
  line: ValuedPosition;
  /** The market has a price for it. */
  hasMarket: boolean;
  canChange: boolean;
}

/** Whether the price comes from the market or from the user's own statement, and of which day. */
export function PriceSource({ line, hasMarket, canChange }: PriceSourceProps) {
  const { t } = useTranslation();
  // An object means the dialog is open, even if its price is undefined because none could be
  // proposed. It also remembers what was offered, so that an untouched value can be recognised
  // later.
  const [proposal, setProposal] = useState<{ price: number | undefined; day: string }>();
  const isByHand = line.valorisationManuelle === true;
  const isMetal = line.type === "METAL";
  const unit = heldUnitOf(line, line.metalUnit?.presetId);

  const startTyping = async () => {
    // Asks just when a quoted price would be given up: not for a line already valued by hand, not
    // for a metal, and not without a quote. Declining leaves the proposal unset, so the dialog
    // doesn't open.
    const mustAsk = !isByHand && !isMetal && line.quoteDisponible;
    const isWanted =
      !mustAsk ||
      (await openConfirm({
        title: t(`${TEXTS}.manualQuotedWarnTitle`),
        message: t(`${TEXTS}.manualQuotedWarnMessage`),
        confirmLabel: t(`${TEXTS}.manualQuotedWarnConfirm`),
      }));
    if (!isWanted) return;
    const price = proposedPrice(line);
    // A price of 60.1234 per gram with pieces of 5 g is proposed as 300.62. Because of this
    // rounding, the proposal can't be divided back into exactly the stored price.
    const isPiece = unit.kind === "piece" && price !== undefined;
    // Keeps the day of the known statement, cut from its ISO timestamp; in other cases, or if that
    // day is missing, today is proposed.
    const day = (isByHand && line.coursManuelDate?.slice(0, 10)) || dayKey(new Date());
    setProposal({ price: isPiece ? roundCents(price * unit.size) : price, day });
  };
  // Gives a changed position without storing it, so it can serve for the real write and for a
  // preview alike.
  const withValue = (stored: Position, { coursManuel }: ManualValuation, date: string) => {
    // What a trade has told is no value of the stored line yet.
    const isShown = stored.coursManuel === line.coursManuel;
    // A price left as proposed must not be written back through the rounding: 300.62 / 5 would
    // turn 60.1234 into 60.124. So just the day moves, provided the line was valued by hand before
    // and the stored price is still the one on screen. For a market price the same number is a new
    // statement, since it switches the line to manual.
    const isSameValue = isByHand && isShown && coursManuel === proposal?.price;
    if (isSameValue) return withValueOfDay(stored, date);
    // Back from the piece to the stored unit: 300 for a piece of 5 g becomes 60 per gram.
    const ofUnit = { date, coursManuel: coursManuel / unit.size };
    return withSaid({ ...stored, valorisationManuelle: true }, ofUnit);
  };
  // Answers the dialog with an error text, or with undefined when there is nothing to complain
  // about. A failure of changeLine isn't caught here and passes on to the dialog.
  const submit = async (value: string, day: string) => {
    const valuation = parseManualValuation(value, day);
    if (!valuation.ok) return valuation.error;
    const isSameDay = proposal?.day === day;
    // Same price and same day for a line valued by hand means nothing to store. With another day
    // it goes on, as the date alone may have changed.
    if (isByHand && isSameDay && valuation.updates.coursManuel === proposal.price) return undefined;
    await changeLine(line, (stored) => withValue(stored, valuation.updates, day));
    return undefined;
  };
  // Tells the dialog when the line will end up showing something other than what was typed. Input
  // that can't be parsed gives no remark; its error comes with `submit`.
  const shownInstead = (value: string, day: string) => {
    const valuation = parseManualValuation(value, day);
    if (!valuation.ok) return undefined;
    const shown = withValue(line, valuation.updates, day);
    const shownDay = dayOfValue(shown);
    // A later statement or trade keeps the upper hand over an older value. Days written as
    // YYYY-MM-DD sort in time order, so comparing them as text is enough.
    if (shownDay && shownDay > day) {
      return t(`${UPDATE}.laterValue`, { day: formatDate(shownDay) });
    }
    // Into a sum, payments are added; of units they buy more.
    const isPaidSince = isOneSum(shown) && shown.coursManuel !== valuation.updates.coursManuel;
    const total = formatCurrency(shown.coursManuel, line.devise);
    return isPaidSince ? t(`${UPDATE}.paidSince`, { total }) : undefined;
  };
  // Takes back the flag, the price and its day together, so no old statement is left beside the
  // market price. There is no dialog here to report to, hence the catch that alerts.
  const backToMarket = () =>
    changeLine(line, (stored) =>
      withChanges(stored, {
        valorisationManuelle: false,
        coursManuel: undefined,
        coursManuelDate: undefined,
      }),
    ).catch(alertSaveFailure);

  const valuateKey = isMetal ? "fixManualPrice" : "valuateManually";
  return (
    <div className="flex flex-wrap items-center gap-x-2 text-sm text-muted max-sm:*:[button]:-ml-3">
      <span className="min-w-0 flex-1 basis-56 empty:hidden">
        <SourceText line={line} />
      </span>
      {canChange && (
        <>
          <Button
            size="sm"
            variant="ghost"
            data-testid="metal-fix-manual"
            title={isByHand ? undefined : t(`${TEXTS}.${valuateKey}Tooltip`)}
            onClick={startTyping}
          >
            {t(`${TEXTS}.${isByHand ? "updateValue" : valuateKey}`)}
          </Button>
          {isByHand && hasMarket && (
            <Button
              size="sm"
              variant="ghost"
              data-testid="metal-back-to-spot"
              title={t(`${TEXTS}.backToSpotTooltip`)}
              onClick={backToMarket}
            >
              {t(`${TEXTS}.backToSpot`)}
            </Button>
          )}
        </>
      )}
      <UpdateManualValueDialog
        open={proposal !== undefined}
        onClose={() => setProposal(undefined)}
        nom={line.libelle || line.nom}
        devise={line.devise}
        per={unit.kind}
        initialValeur={proposal?.price}
        initialDate={proposal?.day}
        shownInstead={shownInstead}
        onSubmit={submit}
      />
    </div>
  );
}

/**
 * Returns bare text. The empty string, used for a closed line or one outside the portfolio that
 * has no quote, goes with the `empty:hidden` span around it.
 */
function SourceText({ line }: { line: ValuedPosition }): string {
  const { t } = useTranslation();
  const { valorisationManuelle, coursManuelDate, quoteDisponible, lastUpdate } = line;
  if (!valorisationManuelle) {
    const date = formatDateTime(lastUpdate);
    if (quoteDisponible) return t("positionDetail.position.lastUpdate", { date });
    return line.isClosed || line.horsPortefeuille ? "" : t("positionDetail.position.noQuote");
  }
  // A manual value may lack a day, which must be caught before the timestamp is cut to its first
  // ten characters.
  if (!coursManuelDate) return t(`${TEXTS}.manualValueGeneric`);
  return t(`${TEXTS}.manualValueOnDate`, { date: formatDate(coursManuelDate.slice(0, 10)) });
}
