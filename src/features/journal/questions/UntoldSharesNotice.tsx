/*
 * Warns that shares were sold or moved without a known origin, and offers two ways to complete
 * them: importing another broker file, or typing what was held before. Each named holding has a
 * button that opens HeldBeforeDialog for it. The notice keeps only what is unfolded and which
 * holding is being asked about; the holdings come from the parent.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { UntoldHolding } from "../../../core/portfolio/holdings/untoldHoldings";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { openBrokerImport } from "../../requests/openers";
import { HeldBeforeDialog } from "./HeldBeforeDialog";
import { NAMED, nameOfUntold, untoldSharesText } from "./untoldSharesText";

/** A file has begun in the middle: the accounts lack what was there before. */
export function UntoldSharesNotice({ holdings }: { holdings: readonly UntoldHolding[] }) {
  const { t } = useTranslation();
  const [showsAll, setShowsAll] = useState(false);
  // The dialog is keyed by the security, so picking another one starts with empty fields and not
  // with the amounts typed before.
  const [asked, setAsked] = useState<UntoldHolding>();
  const [first] = holdings;
  // An empty list draws nothing. The return stands after the hooks, which React needs called in
  // the same order on each render.
  if (!first) return null;
  // The import is tied to an account only if the holdings agree on it; with two accounts among
  // them it opens with none chosen.
  const accountId = holdings.every((one) => one.accountId === first.accountId)
    ? first.accountId
    : undefined;
  const shown = showsAll ? holdings : holdings.slice(0, NAMED);
  return (
    <>
      <Notice
        tone="warning"
        action={
          <>
            <Button size="sm" onClick={() => openBrokerImport({ accountId })}>
              {t("transactions.untoldShares.import")}
            </Button>
            {shown.map((holding) => (
              <Button
                key={holding.security.key}
                size="sm"
                className="max-w-full"
                onClick={() => setAsked(holding)}
              >
                <span className="min-w-0 wrap-anywhere">
                  {t("transactions.untoldShares.enter", { name: nameOfUntold(holding) })}
                </span>
              </Button>
            ))}
            {shown.length < holdings.length && (
              <Button size="sm" variant="ghost" onClick={() => setShowsAll(true)}>
                {t("transactions.untoldShares.others", { count: holdings.length - shown.length })}
              </Button>
            )}
          </>
        }
      >
        {untoldSharesText(holdings)}
      </Notice>
      {asked && (
        <HeldBeforeDialog
          key={asked.security.key}
          holding={asked}
          onClose={() => setAsked(undefined)}
        />
      )}
    </>
  );
}
