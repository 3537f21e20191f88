/*
 * Shows a strip with the name of the active holder while the portfolio store is filtered to one
 * person, and nothing otherwise. Its button sets the filter in the store back to the whole
 * household, which makes the strip itself disappear, as it keeps no state of its own.
 */
import { Users, X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { ALL_TITULAIRES } from "../../core/accounts/records";
import { titulaireDisplayName } from "../../core/accounts/rules";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { Button } from "../../ui/Button";

/** Says that the figures are those of one holder, and leads back to the whole household. */
export function TitulaireScopeBanner({ className }: { className?: string }) {
  const { t } = useTranslation();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const activeId = useStore(portfolioStore, (state) => state.activeTitulaireId);
  // The id alone is not enough, since the name is needed too. An id that belongs to no holder in
  // the list finds nothing, and the banner stays away.
  const active = titulaires.find((titulaire) => titulaire.id === activeId);
  if (!active) return null;

  const name = titulaireDisplayName(active);
  return (
    <div
      data-testid="titulaire-scope-banner"
      className={mergeClassNames(
        "flex flex-wrap items-center gap-x-3 gap-y-1 rounded-xl border border-border bg-brand-tint px-4 py-1",
        className,
      )}
    >
      <Users aria-hidden size={16} className="text-brand" />
      <p className="py-2">
        {t("household.filteredView")} <strong className="font-semibold">{name}</strong>
      </p>
      <Button
        variant="ghost"
        size="sm"
        className="ml-auto"
        onClick={() => portfolioStore.getState().setActiveTitulaire(ALL_TITULAIRES)}
      >
        <X aria-hidden size={16} />
        {t("household.allHousehold")}
      </Button>
    </div>
  );
}
