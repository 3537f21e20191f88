/*
 * Offers two buttons for a line of a contract, one for a single payment and one for a programme,
 * each with its dialog. Both dialogs stay in the tree and are opened by the same state.
 */
import { CalendarPlus, Coins } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { ProgrammeVersementDialog } from "../../contributions/ProgrammeVersementDialog";
import { useApplyVersement } from "../../contributions/useContributions";
import { VersementDialog } from "../../contributions/ValueDialogs";
import { proposedPrice } from "./proposedPrice";

interface ContributionButtonsProps {
  line: ValuedPosition;
  account: Account;
}

/** Pays into a support of a contract, once or regularly. */
export function ContributionButtons({ line, account }: ContributionButtonsProps) {
  const { t } = useTranslation();
  // One state for both dialogs, so they can't be open together; null closes whichever is open.
  const [opened, setOpened] = useState<"once" | "regular" | null>(null);
  const [unitPrice, setUnitPrice] = useState<number>();
  const applyVersement = useApplyVersement();
  const close = () => setOpened(null);
  // Takes the proposed price at the click, not at each render, so a quote that arrives while the
  // dialog is open doesn't change its initial price. Both states are set in one handler, and React
  // renders them together: the dialog opens with its price already there.
  const openOnce = () => {
    setUnitPrice(proposedPrice(line));
    setOpened("once");
  };
  return (
    <>
      <Button data-testid="versement-open" title={t("versement.buttonTitle")} onClick={openOnce}>
        <Coins aria-hidden size={16} />
        {t("versement.button")}
      </Button>
      <Button
        data-testid="programme-depuis-support"
        title={t("versementsProgrammes.addTitle")}
        onClick={() => setOpened("regular")}
      >
        <CalendarPlus aria-hidden size={16} />
        {t("versementsProgrammes.addShort")}
      </Button>
      <VersementDialog
        open={opened === "once"}
        onClose={close}
        line={line}
        initialPrixPart={unitPrice}
        onSubmit={(form) => applyVersement(line, form)}
      />
      <ProgrammeVersementDialog
        open={opened === "regular"}
        onClose={close}
        account={account}
        tickerInitial={line.ticker}
      />
    </>
  );
}
