/*
 * Fills the scope list of the dialog with options whose values are "all", the prefix with a
 * holder's id, or an account's id. The dialog reads the scope back from these strings, so their
 * form must stay the same on both sides.
 */
import { useTranslation } from "react-i18next";
import type { Account, Titulaire } from "../../core/accounts/records";
import { accountsOfOwner, titulaireDisplayName } from "../../core/accounts/rules";

interface ScopeOptionsProps {
  accounts: Account[];
  titulaires: Titulaire[];
  ownerPrefix: string;
}

/** Everything, each holder, each account; a single holder isn't named. */
export function ScopeOptions({ accounts, titulaires, ownerPrefix }: ScopeOptionsProps) {
  const { t } = useTranslation();
  // Archived accounts stay selectable, with a mention after the label, since their past years can
  // still be chosen.
  const choices = (listed: Account[]) =>
    listed.map(({ id, label, archivedAt }) => (
      <option key={id} value={id}>
        {label}
        {archivedAt && t("ifuExport.archived")}
      </option>
    ));
  // With fewer than two holders the accounts form a flat list, without groups or an option for the
  // holder.
  if (titulaires.length < 2) {
    return (
      <>
        <option value="all">{t("ifuExport.scopeAllAccounts")}</option>
        {choices(accounts)}
      </>
    );
  }
  return (
    <>
      <option value="all">{t("ifuExport.scopeAllHousehold")}</option>
      {titulaires.map((titulaire) => {
        const name = titulaireDisplayName(titulaire);
        return (
          <optgroup key={titulaire.id} label={name}>
            <option value={`${ownerPrefix}${titulaire.id}`}>
              {t("ifuExport.scopeAllOf", { name })}
            </option>
            {choices(accountsOfOwner(accounts, titulaires, titulaire.id))}
          </optgroup>
        );
      })}
    </>
  );
}
