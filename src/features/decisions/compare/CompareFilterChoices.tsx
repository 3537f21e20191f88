/*
 * Draws the controls that narrow the compared rows: account, sector and profile, and favourites.
 * The filters belong to the parent; a control reports its own change, and the parent merges it
 * with the rest and passes the result back. Controls that would offer no real choice are hidden,
 * or disabled in the case of favourites.
 */
import { Star } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { accountDisplayLabel } from "../../../core/accounts/rules";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useScopedAccounts } from "../../../core/valuation/hooks";
import { Button } from "../../../ui/Button";
import { Select } from "../../../ui/Select";
import { PortfolioFilters } from "../../positions/PortfolioFilters";
import { type CompareFilters, type CompareSources, countFavorites } from "./rows";

const TEXTS = "compareTab";

/** A choice that is in force. */
export const CHOSEN = "border-brand text-brand";

interface CompareFilterChoicesProps {
  filters: CompareFilters;
  sources: CompareSources;
  /**
   * Gets just the fields that change. A field present with the value undefined clears that filter,
   * as when "all accounts" is chosen, so a merge must not skip undefined values.
   */
  onChange: (changes: Partial<CompareFilters>) => void;
}

export function CompareFilterChoices({ filters, sources, onChange }: CompareFilterChoicesProps) {
  const { t } = useTranslation();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // Archived accounts can't be chosen, nor do they count for the test below: one open and one
  // archived account show no select.
  const accounts = useScopedAccounts().filter(({ archivedAt }) => !archivedAt);
  const { positions } = sources;
  const { accountId, sector, profile } = filters;
  // A missing sector counts as a value of its own: one sector plus a position without any makes 2.
  // The profile filter sits in the same component, so it disappears together with the sector
  // filter.
  const hasSectors = new Set(positions.map(({ secteur }) => secteur)).size > 1;
  return (
    <>
      {accounts.length > 1 && (
        <Select
          aria-label={t(`${TEXTS}.ariaFilterAccount`)}
          value={accountId ?? ""}
          onChange={(event) => onChange({ accountId: event.target.value || undefined })}
          className={`w-auto min-w-40 max-sm:flex-1 ${accountId ? "text-brand *:border-brand" : ""}`}
        >
          <option value="">{t(`${TEXTS}.allAccounts`, { count: accounts.length })}</option>
          {accounts.map((account) => (
            <option key={account.id} value={account.id}>
              {accountDisplayLabel(account)}
            </option>
          ))}
        </Select>
      )}
      {hasSectors && (
        <PortfolioFilters
          compact
          positions={positions}
          customSectors={customSectors}
          filtreSecteur={sector}
          onChangeSecteur={(chosen) => onChange({ sector: chosen })}
          filtreProfil={profile}
          onChangeProfil={(chosen) => onChange({ profile: chosen })}
        />
      )}
      <FavoritesButton filters={filters} sources={sources} onChange={onChange} />
    </>
  );
}

function FavoritesButton({ filters, sources, onChange }: CompareFilterChoicesProps) {
  const { t } = useTranslation();
  const count = countFavorites(sources);
  // The filter may be set while there are no favourites, for instance from the start. The button
  // then shows as off and disabled, whatever the filter says.
  const isOn = filters.favoritesOnly && count > 0;
  // Both are the last parts of translation keys. The empty case is tested first, since isOn is
  // false there too and would give the text of a button that can be pressed.
  const [label, title] =
    count === 0
      ? ["favBtnNone", "favTitleNone"]
      : isOn
        ? ["favBtnOnly", "favTitleActive"]
        : ["favBtn", "favTitleInactive"];
  return (
    <Button
      aria-pressed={isOn}
      disabled={count === 0}
      title={t(`${TEXTS}.${title}`)}
      onClick={() => onChange({ favoritesOnly: !isOn })}
      className={isOn ? CHOSEN : ""}
    >
      <Star aria-hidden size={16} className={isOn ? "fill-current" : ""} />
      {t(`${TEXTS}.${label}`, { count })}
    </Button>
  );
}
