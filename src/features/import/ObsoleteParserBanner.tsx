/*
 * Offers to import again when the journal of an account holds entries from an outdated parser
 * version. The versions found are listed with their counts, and the main button opens the broker
 * import for the same account. Postponing is kept in the component alone, so the notice can return
 * once it is mounted anew.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../core/accounts/records";
import { useJournalOf } from "../../core/valuation/useAccountContents";
import { Button } from "../../ui/Button";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { openBrokerImport } from "../requests/openers";
import { findObsoleteSaxoImports, formatParserVersion } from "./brokers/saxo/parserVersions";

/** Entries that an older importer made are replaced by importing the same file again. */
export function ObsoleteParserBanner({ account }: { account: Account }) {
  const { t } = useTranslation();
  const journal = useJournalOf(account.id);
  // Keeps the result while journal and account stay the same, so postponing does not search the
  // journal again.
  const obsolete = useMemo(
    () => findObsoleteSaxoImports(journal, account.id),
    [journal, account.id],
  );
  const [isPostponed, setIsPostponed] = useState(false);
  // Comes after the hooks, which must run in the same order on every render. An archived account
  // gets no offer, even when outdated entries were found.
  if (!obsolete || isPostponed || account.archivedAt) return null;

  const versions = obsolete.storedVersions.map(({ version, count }) =>
    t("obsoleteParser.versionItem", { count, version: formatParserVersion(version) }),
  );
  return (
    <Notice
      withoutIcon
      title={t("obsoleteParser.title")}
      action={
        <>
          <Button
            variant="primary"
            size="sm"
            onClick={() => openBrokerImport({ accountId: account.id })}
          >
            {t("obsoleteParser.reimport")}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            title={t("obsoleteParser.dismissTitle")}
            onClick={() => setIsPostponed(true)}
          >
            {t("obsoleteParser.later")}
          </Button>
        </>
      }
    >
      <p className="mt-1">
        <RichText
          i18nKey="obsoleteParser.body"
          count={obsolete.outdatedCount}
          values={{
            versions: versions.join(", "),
            current: formatParserVersion(obsolete.currentVersion),
          }}
        />
      </p>
      <p className="mt-1 text-sm text-muted">{t("obsoleteParser.recoNote")}</p>
    </Notice>
  );
}
