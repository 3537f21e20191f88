/*
 * Lets the user enter the purchase of a researched instrument and adds it to the portfolio. The
 * dialog has two stages: the purchase form, and after a successful save a second dialog that
 * receives the new position. The form keeps only what the user has typed; the destination and the
 * cost are proposed from the instrument and the accounts until then. The destination steers the
 * rest: which accounts can be chosen, the currency of the cost and whether a confirmation is
 * needed. The rules themselves come from addDiscoveryForm, and the saving from addDiscovery.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Account } from "../../../core/accounts/records";
import { accountDisplayLabel, plainBrokerName } from "../../../core/accounts/rules";
import { messageOf } from "../../../core/format/messageOf";
import { formatBarePrice } from "../../../core/format/numbers";
import { hasEntries } from "../../../core/portfolio/holdings/linesInJournal";
import { useJournal } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { sectorLabel } from "../../../core/reference/sectors";
import { useScopedAccounts } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { AmountInput } from "../../../ui/AmountInput";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Field } from "../../../ui/Field";
import { formLabelClass } from "../../../ui/formClasses";
import { Notice } from "../../../ui/Notice";
import { PeaEligibilityNotice } from "../../../ui/PeaEligibilityNotice";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Select } from "../../../ui/Select";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { JournalNotice } from "../../positions/JournalNotice";
import { PaidInChoice } from "../../positions/PaidInChoice";
import { AddedDialog } from "./AddedDialog";
import { addDiscovery } from "./addDiscovery";
import {
  type AddDiscoveryForm,
  buildDiscoveredPosition,
  costCurrency,
  type Destination,
  destinationsOf,
  ENVELOPE_EMOJIS,
  eligibilityOf,
  firstDestination,
  matchingAccounts,
  needsConfirmation,
  proposedCost,
} from "./addDiscoveryForm";

/**
 * The group of translation keys for this dialog; a few texts for metals come from addPosition
 * instead.
 */
const TEXTS = "addDiscovery";

interface AddDiscoveryDialogProps {
  /** The instrument as it was researched. */
  found: ValuedPosition;
  onClose: () => void;
}

/** Takes an instrument that was researched into the portfolio. */
export function AddDiscoveryDialog({ found, onClose }: AddDiscoveryDialogProps) {
  // Empty until the save has succeeded; setting it is what moves on to the second stage.
  const [added, setAdded] = useState<Position>();
  // Replaces the form altogether, so its input is gone and the same purchase can't be sent again
  // from it.
  if (added) return <AddedDialog position={added} onClose={onClose} />;
  return <PurchaseDialog found={found} onClose={onClose} onAdded={setAdded} />;
}

interface PurchaseDialogProps extends AddDiscoveryDialogProps {
  /**
   * Called once the position is saved, with the position that addDiscovery returns.
   */
  onAdded: (position: Position) => void;
}

function PurchaseDialog({ found, onClose, onAdded }: PurchaseDialogProps) {
  const { t } = useTranslation();
  const accounts = useScopedAccounts();
  const { form, change, destination } = useForm(found, accounts);
  // What the user picked, which may not fit the present destination; it is checked against the
  // choices below before it is used.
  const [accountId, setAccountId] = useState<string>();
  // Undefined until the user answers, and passed on like that, so "not answered" stays distinct
  // from "no".
  const [isPaidIn, setIsPaidIn] = useState<boolean>();
  const [error, setError] = useState<string>();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);

  const choices = matchingAccounts(accounts, destination);
  // Falls back to the first account that fits. If an account was picked and the destination then
  // changes, that pick no longer counts, but it does again when the user switches back. Without
  // any fitting account this is undefined, and addDiscovery gets no account id.
  const account = choices.find(({ id }) => id === accountId) ?? choices[0];
  const { ticker, nom, type, coursActuel, devise, secteur } = found;
  // A price of zero is treated as no price, so it isn't offered as one in the description and the
  // placeholder.
  const price = formatBarePrice(coursActuel || null);
  // Serves as a flag: non-empty for metals, it selects their own labels and placeholder for the
  // quantity and the cost.
  const kind = type === "METAL" ? "Metal" : "";
  // Blocks the submit button, with the hint below as its reason.
  const isUnconfirmed = needsConfirmation(found, form);
  // Strictly false means known not to be eligible; any other answer means that the user still has
  // to confirm.
  const submitHint =
    eligibilityOf(found) === false ? "submitBlockedTitle" : "submitNeedsConfirmTitle";

  // Clears the old message first, so that an error on screen belongs to the latest attempt.
  const { submit, busy } = useSubmitOnce(async () => {
    setError(undefined);
    // Checks the typed form and builds the position from it; on an error nothing is saved and the
    // input stays for correction.
    const built = buildDiscoveredPosition(found, form);
    if (!built.ok) {
      setError(built.error);
      return;
    }
    try {
      // The save is awaited before onAdded, so the second stage never shows a position that failed
      // to save. A rejection goes to the catch below and leaves the form open.
      onAdded(await addDiscovery(built.position, destination, account?.id, isPaidIn));
    } catch (failure) {
      // The empty fallback makes || choose the translated text when the failure has no message of
      // its own.
      setError(messageOf(failure, "") || t(`${TEXTS}.errAddFailed`));
    }
  });

  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.addTitle`, { ticker })}
      description={[
        nom,
        `${t(`${TEXTS}.descCurrentPrice`)} ${price} ${devise}`,
        secteur && sectorLabel(secteur, customSectors),
      ]
        .filter(Boolean)
        .join(" · ")}
      onSubmit={submit}
      submitLabel={t(`${TEXTS}.submit`)}
      submitBlockedBy={isUnconfirmed ? t(`${TEXTS}.${submitHint}`) : undefined}
      busy={busy}
      data-testid="add-discovery-dialog"
    >
      <div className="space-y-4">
        <DestinationChoice
          found={found}
          value={destination}
          onChange={(chosen) => change({ destination: chosen, isPeaConfirmed: false })}
        />
        {destination.envelope === "PEA" &&
          (eligibilityOf(found) === true ? (
            <p className="text-sm text-muted">{t(`${TEXTS}.eligibleInfo`)}</p>
          ) : (
            <PeaEligibilityNotice
              eligibility={eligibilityOf(found)}
              bourse={found.bourse}
              devise={found.devise}
              isConfirmed={form.isPeaConfirmed}
              onConfirm={(isPeaConfirmed) => change({ isPeaConfirmed })}
            />
          ))}
        {choices.length > 1 && (
          <Field label={t(`${TEXTS}.accountSelect`)} required>
            <Select value={account?.id} onChange={(event) => setAccountId(event.target.value)}>
              {choices.map((choice) => (
                <option key={choice.id} value={choice.id}>
                  {[accountDisplayLabel(choice), plainBrokerName(choice.broker)]
                    .filter(Boolean)
                    .join(" · ")}
                </option>
              ))}
            </Select>
          </Field>
        )}
        <div className="grid items-start gap-4 sm:grid-cols-2">
          <Field label={kind ? t("addPosition.qtyLabelMetal") : t(`${TEXTS}.quantity`)} required>
            <AmountInput
              data-autofocus
              value={form.quantity}
              placeholder={t(
                kind ? "addPosition.qtyPlaceholderMetal" : `${TEXTS}.quantityPlaceholder`,
              )}
              onChange={(quantity) => change({ quantity })}
            />
          </Field>
          <Field
            label={t(kind ? "addPosition.prLabelMetal" : `${TEXTS}.costBasis`, {
              cur: costCurrency(found, destination),
              currency: costCurrency(found, destination),
            })}
            hint={t(`${TEXTS}.costBasisHint`, { price, devise })}
            required
          >
            <AmountInput
              value={form.cost}
              placeholder={price}
              onChange={(cost) => change({ cost })}
            />
          </Field>
        </div>
        <PaidInChoice
          accountId={account?.id}
          quantity={form.quantity}
          unitCost={form.cost}
          currency={costCurrency(found, destination)}
          isPaidIn={isPaidIn}
          onChange={setIsPaidIn}
        />
        {account && type !== "METAL" && <JournalNoticeOf account={account} />}
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

/** The proposed cost follows the destination until the user types another. */
function useForm(found: ValuedPosition, accounts: readonly Account[]) {
  // Holds only the fields that were changed. A copy of the proposals in here would freeze them at
  // the first render.
  const [typed, setTyped] = useState<Partial<AddDiscoveryForm>>({});
  // Worked out again at each render until the user chooses, so accounts that change meanwhile are
  // taken into account.
  const destination = typed.destination ?? firstDestination(found, accounts);
  // The typed fields are spread last and win over the proposals. After a switch of destination an
  // untouched cost is proposed anew, while a typed "120" stays; a field that was emptied stays
  // empty too, because "" counts as typed.
  const form: AddDiscoveryForm = {
    destination,
    quantity: "",
    cost: proposedCost(found, destination),
    isPeaConfirmed: false,
    ...typed,
  };
  // Builds on the values of this render, so fields that change together belong in one call: of two
  // calls in a row the second would undo the first. The choice of a destination relies on this
  // when it also withdraws the confirmation, which was given for the earlier one.
  const change = (changes: Partial<AddDiscoveryForm>) => setTyped({ ...typed, ...changes });
  return { form, change, destination };
}

interface DestinationChoiceProps {
  found: ValuedPosition;
  value: Destination;
  onChange: (destination: Destination) => void;
}

/** Metals and crypto assets have a kind of account of their own, and no choice. */
function DestinationChoice({ found, value, onChange }: DestinationChoiceProps) {
  const { t } = useTranslation();
  // Depends on the type of the instrument alone, not on the accounts that exist.
  const destinations = destinationsOf(found.type);
  // Draws nothing where the only destination is already settled by the form.
  if (destinations.length === 1) return null;
  return (
    <div>
      <p className={formLabelClass}>{t(`${TEXTS}.accountDest`)}</p>
      <SegmentedSwitch
        label={t(`${TEXTS}.accountDest`)}
        className="w-full"
        value={value.envelope}
        onChange={(envelope) => {
          // The switch reports only the envelope, while the form needs the whole destination; an
          // envelope that isn't among them changes nothing.
          const chosen = destinations.find((destination) => destination.envelope === envelope);
          if (chosen) onChange(chosen);
        }}
        options={[
          { value: "PEA", label: `${ENVELOPE_EMOJIS.PEA} ${t(`${TEXTS}.peaLabel`)}` },
          { value: "CTO", label: `${ENVELOPE_EMOJIS.CTO} ${t(`${TEXTS}.ctoLabel`)}` },
        ]}
      />
    </div>
  );
}

/**
 * A component of its own, so that the journal is read only when there is an account and the
 * instrument isn't a metal; a hook couldn't be called under that condition in the dialog itself.
 */
function JournalNoticeOf({ account }: { account: Account }) {
  const journal = useJournal();
  // Looked up again only for another journal or account, not at each keystroke in the form.
  const isJournalFed = useMemo(() => hasEntries(journal, account.id), [journal, account.id]);
  return isJournalFed ? <JournalNotice /> : null;
}
