/*
 * Confirms a purchase that has just been added and offers two ways out: closing, or going on to
 * the account that holds it. The recap is built as pairs of a text key and a value; pairs without
 * a value are dropped and the rest become a definition list. The account's label and the custom
 * sectors are read live from the portfolio store, while the other facts come from the position
 * passed in.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { accountDisplayLabel } from "../../../core/accounts/rules";
import { formatBarePrice, formatQuantity } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { sectorLabel } from "../../../core/reference/sectors";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { allocationBucketLabel } from "../allocation/bucketLabel";
import { ENVELOPE_EMOJIS } from "./addDiscoveryForm";

const TEXTS = "addDiscovery";

interface AddedDialogProps {
  position: Position;
  onClose: () => void;
}

/** Tells what was added, and leads to it. */
export function AddedDialog({ position, onClose }: AddedDialogProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const accountLabel = useStore(portfolioStore, ({ accounts }) => {
    const account = accounts.find(({ id }) => id === position.compteId);
    return account && accountDisplayLabel(account);
  });
  const { nom, ticker, type, compte, compteId, quantite, prixRevient, devise, secteur } = position;
  const envelope = t(`${TEXTS}.${compte === "PEA" ? "peaLabel" : "ctoLabel"}`);
  const hasOwnAccount = type === "METAL" || type === "CRYPTO";
  // Metals and crypto are stored under the CTO envelope, so their account's own label is preferred
  // in the sentences and on the button. A share in a PEA is named by the envelope's text, as is a
  // crypto line whose account isn't found.
  const account = (hasOwnAccount && accountLabel) || envelope;
  const typeLabel =
    type === "ACTION"
      ? t("imageImport.typeStock")
      : allocationBucketLabel("classeActif", type, customSectors).label;
  // The first item of a pair is both text key and React key, so it must stay unique. A position
  // without a sector gives an undefined value, and its row is left out.
  const facts = [
    ["detailAccount", `${ENVELOPE_EMOJIS[compte]} ${accountLabel ?? account}`],
    ["detailType", typeLabel],
    ["quantity", formatQuantity(quantite)],
    ["detailCostBasis", `${formatBarePrice(prixRevient)} ${devise}`],
    ["detailSector", secteur && sectorLabel(secteur, customSectors)],
  ];
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.addedTitle`)}
      description={t(`${TEXTS}.addedDesc`, { nom, ticker, account })}
      footer={
        <>
          <Button onClick={onClose}>{t(`${TEXTS}.continueExploring`)}</Button>
          <Button
            variant="primary"
            onClick={() => {
              // `open` is fixed on the frame, so closing is up to the parent: it is told first,
              // then the page changes.
              onClose();
              navigate(`/comptes/${compteId}`);
            }}
          >
            {t(`${TEXTS}.viewIn`, { account })}
          </Button>
        </>
      }
    >
      <h3 className="font-semibold">{t(`${TEXTS}.recap`)}</h3>
      <dl className="mt-2 grid grid-cols-2 gap-3">
        {facts
          .filter(([, value]) => value)
          .map(([key, value]) => (
            <DefinitionItem key={key} label={t(`${TEXTS}.${key}`)} value={value} />
          ))}
      </dl>
      <p className="mt-4 text-sm text-muted">{t(`${TEXTS}.editHint`, { account })}</p>
    </DialogFrame>
  );
}

function DefinitionItem({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div>
      <dt className="text-sm text-muted">{label}</dt>
      <dd className="font-semibold tabular-nums">{value}</dd>
    </div>
  );
}
