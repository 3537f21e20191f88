/*
 * Walks the user through the due instalments of one account, one dialog at a time. The outer
 * component reads the account from the store, lists what is due and shows the first entry. That
 * entry is split into shares, and each share is matched with its position and with what was
 * already paid. Confirming hands the unpaid lines to recordVersements, while skipping marks the
 * instalment as "ignoree". Either answer is meant to change the account in the store, so the list
 * is computed again and the next instalment appears without the dialog being reopened.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Account } from "../../core/accounts/records";
import { positionsOfAccount } from "../../core/accounts/rules";
import { formatCurrency, formatQuantity } from "../../core/format/numbers";
import { ownValue } from "../../core/format/ownValue";
import { amountToText } from "../../core/format/parseAmount";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { findSecurity } from "../../core/reference/securities";
import { usePositionsWithQuotes } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { AmountInput } from "../../ui/AmountInput";
import { Button } from "../../ui/Button";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { useLatestRun } from "../../ui/useLatestRun";
import { proposedPrice, unitsForAmount, type VersementForm } from "./contribution";
import { formatLongDay } from "./formatLongDay";
import { inCurrencyOfLine, type LineVersement, recordVersements } from "./recordVersements";
import {
  type DueInstalment,
  type InstalmentShare,
  instalmentKey,
  isAnswered,
  listDueInstalments,
  paidLinesOfInstalment,
  recordInstalment,
  splitInstalmentAmount,
} from "./schedule";
import { TypedSinceChoice } from "./TypedSinceChoice";
import { dayTypedSince, isHeldBy, isLikelyHeld, needsPrice } from "./typedSince";
import { useRefusableSubmit } from "./ValueDialogs";

const TEXTS = "versementsProgrammes.confirm";

interface ConfirmEcheancesDialogProps {
  open: boolean;
  onClose: () => void;
  accountId: string;
}

/** Goes through the instalments that wait for an answer, the oldest first. */
export function ConfirmEcheancesDialog({ open, onClose, accountId }: ConfirmEcheancesDialogProps) {
  // Selecting by id from the live store, instead of taking the account as a prop, is what makes
  // the dialog follow each recorded answer.
  const account = useStore(portfolioStore, ({ accounts }) =>
    accounts.find(({ id }) => id === accountId),
  );
  if (!open || !account) return null;
  const due = listDueInstalments(account.versementsProgrammes, account.echeancesVersement);
  const [instalment] = due;
  if (!instalment) return null;
  // The key gives each instalment its own mount, so typed prices and the inclusion choice never
  // carry over to the next one. The count leaves out the instalment on display: with 3 due,
  // remaining is 2.
  return (
    <InstalmentDialog
      key={instalmentKey(instalment)}
      account={account}
      instalment={instalment}
      remaining={due.length - 1}
      onClose={onClose}
    />
  );
}

/** The part of an instalment that goes to one line. */
interface ShareToPay extends InstalmentShare {
  /**
   * Undefined when the account has no position for this security; an unpaid share in that state
   * blocks the confirmation.
   */
  line: ValuedPosition | undefined;
  isPaid: boolean;
}

/**
 * Joins the programme's split amount with positions and past payments. The positions hook runs
 * before the early return, because hooks must run in the same order on every render. A programme
 * that no longer exists gives an empty list.
 */
function useShares(account: Account, instalment: DueInstalment): ShareToPay[] {
  const positions = positionsOfAccount(usePositionsWithQuotes(), account.id);
  const programme = account.versementsProgrammes?.find(({ id }) => id === instalment.programmeId);
  if (!programme) return [];
  const paid = paidLinesOfInstalment(account.echeancesVersement, instalment);
  return splitInstalmentAmount(programme.montant, programme.repartition).map((share) => {
    const line = findSecurity(positions, share);
    const isPaid = findSecurity(paid, share) !== undefined;
    return { ...share, line, isPaid };
  });
}

/** The last price in the line's own currency. */
function knownPrice(line: ValuedPosition | undefined): number | undefined {
  // A manually valued line uses its typed price and skips the quote checks. For other lines a
  // quote in a different currency is dropped: a USD quote on a EUR line gives undefined, since the
  // number would be read as euros.
  if (line?.valorisationManuelle) return line.coursManuel;
  if (!line?.quoteDisponible || line.coursActuelDevise !== line.devise) return undefined;
  return line.coursActuel;
}

interface InstalmentDialogProps {
  account: Account;
  instalment: DueInstalment;
  remaining: number;
  onClose: () => void;
}

function InstalmentDialog({ account, instalment, remaining, onClose }: InstalmentDialogProps) {
  const { t } = useTranslation();
  const shares = useShares(account, instalment);
  // Prices are kept as typed text by ticker and proposed once, at mount, so a quote that arrives
  // later does not overwrite what the user is typing.
  const [prices, setPrices] = useState<Record<string, string>>(() =>
    Object.fromEntries(shares.map(({ ticker, line }) => [ticker, proposedPrice(knownPrice(line))])),
  );
  // One answer covers the whole instalment. It starts as included as soon as a single line is
  // likely to hold the contribution already.
  const [isIncluded, setIsIncluded] = useState(() =>
    shares.some(({ line }) => line && isLikelyHeld(line)),
  );
  const toPay = shares.filter(({ isPaid }) => !isPaid);
  const { date } = instalment;
  // Lines already paid are left out here, so they cannot cause the question to be asked.
  const isTypedSince = toPay.some(({ line }) => line && dayTypedSince(line, date) !== undefined);
  const isPartlyPaid = toPay.length < shares.length;
  const isLineMissing = toPay.some(({ line }) => !line);
  // Sums all shares, paid ones too, so the heading keeps the full amount of a partly paid
  // instalment.
  const total = shares.reduce((sum, { montant }) => sum + montant, 0);
  const money = (amount: number) => formatCurrency(amount, account.currency);
  const priceOf = ({ ticker }: ShareToPay) => ownValue(prices, ticker) ?? "";

  // The inclusion answer counts only while its question is on screen; without a figure typed since
  // the day, the form says false whatever the state holds.
  const formOf = (share: ShareToPay): VersementForm => ({
    montant: amountToText(share.montant),
    devise: account.currency,
    prixPart: priceOf(share),
    date,
    isIncluded: isIncluded && isTypedSince,
  });
  // Shares without a position drop out of this list, so findFault has to refuse a missing line
  // before anything is recorded; otherwise only part of the instalment would be passed on.
  const versements = toPay.flatMap((share): LineVersement[] =>
    share.line ? [{ line: share.line, form: formOf(share) }] : [],
  );

  // Returns the last part of a translation key, such as "priceInvalid", or undefined when all
  // lines can be recorded. A missing line is reported before any price.
  const findFault = (): string | undefined => {
    if (isLineMissing) return "missing";
    for (const { line, form } of versements) {
      // Used only as a yes or no, so the amount may stay in the account's currency here; the count
      // shown to the user comes from the converted amount in PriceField.
      const isPriced = unitsForAmount(form.montant, form.prixPart) !== undefined;
      if (needsPrice(line, form) && !isPriced) return "priceInvalid";
    }
    return undefined;
  };

  // The list of what is due moves on by itself, or empties and closes the dialog.
  const finish = () => {
    // With 3 due, remaining runs 2, 1, 0 over the three answers, so only the last one calls
    // onClose.
    if (remaining === 0) onClose();
  };

  const confirming = useRefusableSubmit(async () => {
    const fault = findFault();
    if (fault) return t(`${TEXTS}.${fault}`);
    const recorded = await recordVersements(versements, { accountId: account.id, instalment });
    return recorded.ok ? undefined : recorded.error;
  }, finish);

  const skipping = useRefusableSubmit(async () => {
    const { changeContributions } = portfolioStore.getState();
    // The check runs on the answers handed to the callback, not on those rendered, so an
    // instalment answered in the meantime keeps its answer and gets no second entry.
    await changeContributions(account.id, ({ traitees }) => ({
      traitees: isAnswered(traitees, instalment)
        ? traitees
        : recordInstalment(traitees, instalment, "ignoree"),
    }));
    return undefined;
  }, finish);

  const busy = confirming.busy || skipping.busy;
  // A missing line is shown at once, before any submit, and takes precedence over the result of an
  // earlier attempt.
  const error = isLineMissing ? t(`${TEXTS}.missing`) : (confirming.error ?? skipping.error);
  const hasPrices = versements.some(({ line, form }) => needsPrice(line, form));
  // The skip button disappears once a share is paid, so an instalment with a payment cannot be
  // marked as ignored from here. While one action runs, the other is disabled.
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.title`, { date: formatLongDay(date) })}
      description={`${account.label} · ${money(total)}. ${t(`${TEXTS}.desc`)}`}
      onSubmit={confirming.submit}
      submitLabel={t(`${TEXTS}.confirm`)}
      submitDisabled={isLineMissing || skipping.busy}
      busy={busy}
      cancelLabel={null}
      footerStart={
        !isPartlyPaid && (
          <Button type="button" onClick={skipping.submit} disabled={busy}>
            {t(`${TEXTS}.skip`)}
          </Button>
        )
      }
      data-testid="confirmer-echeances-dialog"
    >
      <div className="space-y-3">
        <ul className="space-y-3">
          {shares.map((share) => (
            <li key={share.ticker} className="rounded-lg border border-border p-3">
              <p className="flex justify-between gap-3 font-medium">
                <span className="min-w-0 truncate">
                  {share.line?.libelle || share.line?.nom || share.nom || share.ticker}
                </span>
                <span className="shrink-0 tabular-nums">{money(share.montant)}</span>
              </p>
              <ShareDetail
                share={share}
                form={formOf(share)}
                onPrice={(price) => setPrices({ ...prices, [share.ticker]: price })}
              />
            </li>
          ))}
        </ul>
        {isTypedSince && (
          <TypedSinceChoice
            versements={versements}
            isIncluded={isIncluded}
            onChange={setIsIncluded}
          />
        )}
        <div className="space-y-1 text-sm text-muted">
          {isPartlyPaid && <p data-testid="echeance-en-partie">{t(`${TEXTS}.partialHint`)}</p>}
          {hasPrices && <p>{t(`${TEXTS}.priceHint`)}</p>}
          {remaining > 0 && (
            <p data-testid="echeances-restantes">{t(`${TEXTS}.remaining`, { count: remaining })}</p>
          )}
        </div>
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

interface ShareDetailProps {
  share: ShareToPay;
  form: VersementForm;
  onPrice: (price: string) => void;
}

/**
 * The cases are tested in order: paid, missing, in need of a price, and last a line that needs
 * only a sentence.
 */
function ShareDetail({ share, form, onPrice }: ShareDetailProps) {
  const { t } = useTranslation();
  const { ticker, line, isPaid } = share;
  if (isPaid) {
    return (
      <p data-testid="ligne-deja-versee" className="mt-1 text-sm text-gain">
        {t(`${TEXTS}.alreadyPaid`)}
      </p>
    );
  }
  // The dialog already shows one error for missing lines, so the row adds nothing.
  if (!line) return null;
  if (needsPrice(line, form)) {
    return <PriceField id={`ce-prix-${ticker}`} line={line} form={form} onPrice={onPrice} />;
  }
  // A line kept as one sum is checked by its value, any other by its units. If that figure holds
  // the contribution, the wording then depends on whether the cost holds it too.
  const isValueHeld = isHeldBy(line, isOneSum(line) ? "value" : "units", form);
  const held = isHeldBy(line, "cost", form)
    ? "manualTx.typedFigures.included"
    : `${TEXTS}.heldByValue`;
  return (
    <p className="mt-1 text-sm text-muted">{t(isValueHeld ? held : `${TEXTS}.globalValue`)}</p>
  );
}

interface PriceFieldProps extends LineVersement {
  id: string;
  onPrice: (price: string) => void;
}

function PriceField({ id, line, form, onPrice }: PriceFieldProps) {
  const { t } = useTranslation();
  // The price is in the line's currency, so the amount must be converted first: 100 that converts
  // to 110 is previewed as 110 against the price.
  const montant = useAmountInLine(line, form);
  const parts = unitsForAmount(montant, form.prixPart);
  return (
    <Field
      id={id}
      className="mt-2"
      label={t(`${TEXTS}.unitPrice`)}
      hint={parts !== undefined && t("versement.partsPreview", { parts: formatQuantity(parts) })}
    >
      <AmountInput value={form.prixPart} onChange={onPrice} unit={line.devise} />
    </Field>
  );
}

/** The amount in the currency of the line, as it will be recorded; "" until its rate is known. */
function useAmountInLine(line: Position, { montant, devise, date }: VersementForm): string {
  const isSame = devise === line.devise;
  const [converted, setConverted] = useState("");
  const startRun = useLatestRun();
  // The form is rebuilt on every render, so the effect depends on its separate fields rather than
  // on the object.
  useEffect(() => {
    // Starting the run before the early return also outdates a conversion still pending from
    // earlier inputs.
    const isLatest = startRun();
    if (isSame || !devise) return;
    // Only the converted amount is read back, so the price can stay empty.
    const form = { montant, devise, prixPart: "", date };
    void inCurrencyOfLine({ line, form }).then((paid) => {
      // A result that carries "ok" is a refusal and leaves the amount empty, which is also how an
      // unknown rate shows.
      if (isLatest()) setConverted("ok" in paid ? "" : paid.form.montant);
    });
  }, [line, montant, devise, date, isSame, startRun]);
  return isSame ? montant : converted;
}
