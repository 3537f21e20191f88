/*
 * Shows a menu of the household's holders and their holdings, which both sets whose holdings are
 * in view and leads to the page of a single holding. The hooks gather holders, accounts, wealth
 * items and debts; these are grouped by holder, and the groups drive the trigger's label as well
 * as the rows. The choice of holder lives in the portfolio store, not in the component, so
 * whatever else reads that store follows it. With a single group the holder rows disappear and
 * only the holdings remain.
 */
import {
  Banknote,
  Check,
  ChevronDown,
  CreditCard,
  House,
  Landmark,
  type LucideIcon,
  Package,
  PiggyBank,
  Users,
} from "lucide-react";
import { Fragment } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { ALL_TITULAIRES } from "../../core/accounts/records";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useDerivedAccounts } from "../../core/valuation/hooks";
import { useWealth } from "../../core/wealth/useWealth";
import { Button } from "../../ui/Button";
import { Menu, MenuItem, MenuSeparator } from "../../ui/Menu";
import { groupByHolder, type HolderGroup, type Holding, hasHouseholdContent } from "./household";

/**
 * The Record type makes the compiler demand an icon for each kind of holding, so a new kind can't
 * be added without one.
 */
const HOLDING_ICONS: Record<Holding["kind"], LucideIcon> = {
  account: Landmark,
  checking: CreditCard,
  savings: PiggyBank,
  real_estate: House,
  other: Package,
  liability: Banknote,
};

/** Everything that the household owns and owes, as the selector and the mobile header need it. */
export function useHousehold() {
  // The selector function picks out the holders alone, so other changes in the portfolio store
  // don't cause a render through this line.
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const accounts = useDerivedAccounts();
  const { items: wealthItems, liabilities } = useWealth();
  // A new object on each render: its fields may serve as hook dependencies, the object itself
  // shouldn't.
  return { titulaires, accounts, wealthItems, liabilities };
}

/**
 * The variant changes only the trigger, with shorter labels and parts that hide in a narrow space;
 * the menu's content is the same for both.
 */
export function HouseholdSelector({ variant = "sidebar" }: { variant?: "sidebar" | "mobile" }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const household = useHousehold();
  const activeId = useStore(portfolioStore, (state) => state.activeTitulaireId);
  // Read without subscribing, since an action is needed here and not a value to display.
  const { setActiveTitulaire } = portfolioStore.getState();

  // Has to stay below the hooks above, which React requires to run in the same order on every
  // render.
  if (!hasHouseholdContent(household)) return null;

  const groups = groupByHolder(household);
  // Counts holders, not holdings: one holder with five accounts is not shared, two holders without
  // any are.
  const isShared = groups.length > 1;
  const isMobile = variant === "mobile";
  // While the whole household is in view it stays so, since the holding is already part of it.
  // Otherwise the view moves to the holding's owner before the navigation: with Moi in view,
  // opening an account of Léa's selects Léa first, so the page doesn't open under a holder who
  // doesn't own it.
  const openHolding = (owner: HolderGroup, holding: Holding) => {
    if (activeId !== ALL_TITULAIRES) setActiveTitulaire(owner.titulaire.id);
    navigate(holding.path);
  };
  // A single holder gets "my holdings" whatever the active id. In a shared household the active
  // holder's name comes first; when no group has that id, the household label is used, in its
  // short form only on mobile and only if the id is the one for everyone.
  const label = () => {
    if (!isShared) return t(isMobile ? "household.myHoldingsShort" : "household.myHoldings");
    const active = groups.find((group) => group.titulaire.id === activeId);
    if (active) return active.name;
    const isWhole = activeId === ALL_TITULAIRES;
    return t(isMobile && isWhole ? "household.allHouseholdShort" : "household.allHousehold");
  };

  return (
    <Menu
      align="start"
      className="max-h-[70vh] w-full max-w-[min(20rem,90vw)] min-w-64"
      trigger={
        <Button
          aria-label={t("household.treeAria")}
          data-testid="titulaire-selector"
          className={mergeClassNames(
            "min-w-0 justify-start",
            isMobile ? "@container flex-1 gap-1.5 px-2" : "w-full",
          )}
        >
          <Users aria-hidden size={16} className="shrink-0 text-muted" />
          {/* Where only a letter or two would fit, the icon says more. */}
          <span
            className={mergeClassNames(
              "truncate",
              isMobile && "max-[359px]:hidden @max-[5.5rem]:hidden",
            )}
          >
            {label()}
          </span>
          <ChevronDown
            aria-hidden
            size={16}
            className={mergeClassNames(
              "ml-auto shrink-0 text-muted",
              isMobile && "@max-[2.5rem]:hidden",
            )}
          />
        </Button>
      }
    >
      <div data-testid="household-tree">
        {isShared && (
          <HouseholdMenuRow
            label={t("household.allHousehold")}
            actif={activeId === ALL_TITULAIRES}
            onSelect={() => setActiveTitulaire(ALL_TITULAIRES)}
          />
        )}
        {groups.map((group) => (
          <Fragment key={group.titulaire.id}>
            {isShared && (
              <>
                <MenuSeparator />
                <HouseholdMenuRow
                  label={group.name}
                  actif={group.titulaire.id === activeId}
                  onSelect={() => setActiveTitulaire(group.titulaire.id)}
                />
              </>
            )}
            {group.holdings.map((holding) => {
              // The fallback matters only if a kind outside the type turns up at run time; the row
              // then still gets an icon.
              const Icon = HOLDING_ICONS[holding.kind] ?? Package;
              // The icon is indented only below a holder's row. Without such rows the holdings
              // start at the left edge of the menu.
              return (
                <MenuItem
                  key={holding.id}
                  icon={<Icon aria-hidden size={16} className={isShared ? "ml-7" : undefined} />}
                  onSelect={() => openHolding(group, holding)}
                >
                  <span className="truncate">{holding.label}</span>
                </MenuItem>
              );
            })}
            {isShared && group.holdings.length === 0 && (
              <p className="py-2 pl-10 text-sm text-muted italic">{t("household.noHoldings")}</p>
            )}
          </Fragment>
        ))}
      </div>
    </Menu>
  );
}

/**
 * The flag "actif" both marks the menu item as current and shows the check mark.
 */
interface HouseholdMenuRowProps {
  label: string;
  actif: boolean;
  onSelect: () => void;
}

/**
 * Row for the whole household or for one holder. The box for the check mark keeps its 16 pixels
 * when empty, so labels stay aligned and don't shift when the choice changes.
 */
function HouseholdMenuRow({ label, actif, onSelect }: HouseholdMenuRowProps) {
  return (
    <MenuItem current={actif} onSelect={onSelect}>
      <span className="flex size-4 shrink-0 items-center justify-center text-brand">
        {actif && <Check aria-hidden size={16} />}
      </span>
      <span className="truncate font-semibold">{label}</span>
    </MenuItem>
  );
}
