/*
 * Shows what a received backup holds and what it would replace on this device, for the user to
 * judge before confirming. The summary supplies the figures, and the target impact decides between
 * a warning that counts what is here and a notice that the device is empty. A snapshot also gets a
 * badge, its own scope text and a reminder. Nothing here changes data or confirms: that button
 * belongs to the dialog around it.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { formatDateTime } from "../../../../core/format/dates";
import { Badge } from "../../../../ui/Badge";
import { Notice } from "../../../../ui/Notice";
import { RichText } from "../../../../ui/RichText";
import type { ImportTargetImpact, ReceivedTransfer } from "../../backupSummary";
import { summaryFigures } from "../../summaryFigures";
import { isSnapshotBackup } from "./compactSnapshot";

const strong = (text: ReactNode) => <strong className="font-semibold text-text">{text}</strong>;
/**
 * The keys are the tag names that the translated sentences use; both look alike, so one map serves
 * every text in Impact.
 */
const STRONG = { strong1: strong, strong2: strong };

/**
 * What was received together with what it meets here. The dialog's decrypted state has this same
 * shape.
 */
export interface ReceivedSnapshot extends ReceivedTransfer {
  targetImpact: ImportTargetImpact;
}

/** What came, and what it would replace. */
export function QrImportRecap({ backup, summary, targetImpact }: ReceivedSnapshot) {
  const { t } = useTranslation();
  // Judged by the content, not by the way it came: a version 3 backup without transactions is a
  // snapshot, a version 2 backup is not.
  const isSnapshot = isSnapshotBackup(backup);
  // positions is a count, handed to Impact as the number that would come in place of the present
  // one.
  const { scope, exported, positions, unusable } = summary;
  return (
    <div className="space-y-4">
      <section className="rounded-lg border border-border p-4">
        <h3 className="flex flex-wrap items-center gap-2 font-semibold">
          {t("qrImport.recap.title")}
          {isSnapshot && <Badge variant="blue">{t("qrImport.recap.snapshotBadge")}</Badge>}
        </h3>
        <ul className="mt-2 space-y-1 text-muted">
          <li>
            <RichText
              i18nKey="qrImport.recap.scopeLabel"
              values={{ scope: isSnapshot ? t("qrImport.recap.scopeSnapshot") : scope }}
            />
          </li>
          <li>
            <RichText
              i18nKey="qrImport.recap.exportedLabel"
              values={{ date: formatDateTime(exported) }}
            />
          </li>
          {summaryFigures(summary).map(({ name, label, value }) => (
            <li key={name}>
              <RichText i18nKey="qrImport.recap.figure" values={{ label, value }} />
            </li>
          ))}
        </ul>
      </section>
      {unusable > 0 && (
        <Notice tone="warning">{t("damagedData.inBackup", { count: unusable })}</Notice>
      )}
      {targetImpact.hasAnyData ? (
        <Impact impact={targetImpact} newCount={positions} />
      ) : (
        <Notice tone="success">{t("qrImport.deviceEmpty")}</Notice>
      )}
      {isSnapshot && (
        <p className="text-sm text-muted italic">
          <RichText i18nKey="qrImport.snapshotReminder" />
        </p>
      )}
    </div>
  );
}

/**
 * Drawn only when hasAnyData is true, which doesn't mean that one of the three counts is above
 * zero.
 */
function Impact({ impact, newCount }: { impact: ImportTargetImpact; newCount: number }) {
  const { t } = useTranslation();
  // With 3 positions, 0 accounts and 5 transactions, the paragraphs on positions and journal show.
  // With three zeros the general warning stands in, so that the notice isn't left with its title
  // alone.
  const { positionsCount, accountsCount, transactionsCount } = impact;
  return (
    <Notice tone="warning" title={t("qrImport.impact.title")}>
      <div className="mt-2 space-y-2">
        {positionsCount > 0 && (
          <p>
            <RichText
              i18nKey="qrImport.impact.positions"
              count={positionsCount}
              values={{ newCount }}
              tags={STRONG}
            />
          </p>
        )}
        {accountsCount > 0 && (
          <p>
            <RichText i18nKey="qrImport.impact.accounts" count={accountsCount} tags={STRONG} />
          </p>
        )}
        {positionsCount + accountsCount + transactionsCount === 0 && (
          <p>{t("parametres.data.lanTransfer.overwriteWarning")}</p> // assets or loans alone
        )}
        {transactionsCount > 0 && (
          <p>
            <RichText i18nKey="qrImport.impact.journal" count={transactionsCount} tags={STRONG} />
          </p>
        )}
      </div>
    </Notice>
  );
}
