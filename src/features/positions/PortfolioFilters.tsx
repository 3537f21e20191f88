/*
 * Offers dropdowns for sector, currency and company profile and a switch between open and closed
 * lines, without filtering anything itself. Values come in as props and each choice goes back
 * through its callback, so the parent holds the whole state. The sector dropdown is always there,
 * while the other controls appear when their callback is given. Sector and currency choices are
 * drawn from the positions received.
 */
import { ListFilter } from "lucide-react";
import { useTranslation } from "react-i18next";
import { compareText } from "../../core/format/text";
import { getSectorInfo, type Sector } from "../../core/reference/sectors";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Button } from "../../ui/Button";
import { SegmentedSwitch } from "../../ui/SegmentedSwitch";
import { Select } from "../../ui/Select";
import type { ClosedFilter, CompanyProfile } from "./filters";

const TEXTS = "portfolioFilters";

interface PortfolioFiltersProps {
  /** From which the choices are made. */
  positions: readonly ValuedPosition[];
  /**
   * Lets getSectorInfo find a label for the sectors that the user has defined.
   */
  customSectors: readonly Sector[];
  filtreSecteur: string | undefined;
  onChangeSecteur: (sectorId: string | undefined) => void;
  filtreDevise?: string | undefined;
  /**
   * Without this callback there is no currency dropdown; the same goes for the profile and for the
   * open and closed switch.
   */
  onChangeDevise?: (currency: string | undefined) => void;
  filtreProfil?: CompanyProfile | undefined;
  onChangeProfil?: (profile: CompanyProfile | undefined) => void;
  /**
   * Adds the number of lines to each profile's label; without it the labels stand alone.
   */
  countsByProfile?: Record<CompanyProfile, number> | undefined;
  compact?: boolean;
  closedFilter?: ClosedFilter;
  onChangeClosedFilter?: (filter: ClosedFilter) => void;
  /** Which parts of the page follow the filters: said while one is set. */
  reach?: string;
  /**
   * Both counts are needed for the one beside "all"; each also stands beside its own choice.
   */
  openCount?: number;
  closedCount?: number;
}

/**
 * Drops absent and empty values, which would otherwise become choices of their own, and keeps the
 * first of each duplicate. The cast holds because the filter has removed undefined.
 */
const distinct = (values: readonly (string | undefined)[]) =>
  [...new Set(values.filter((value) => value !== undefined && value !== ""))] as string[];

/** Chooses what a list of positions shows; the caller applies it. */
export function PortfolioFilters(props: PortfolioFiltersProps) {
  const { positions, customSectors, compact = false, countsByProfile } = props;
  const { filtreSecteur, onChangeSecteur, filtreDevise, onChangeDevise } = props;
  // A parent that doesn't say which lines it shows is taken to show the open ones.
  const { filtreProfil, onChangeProfil, closedFilter = "open", onChangeClosedFilter } = props;
  const { t } = useTranslation();

  // Sorted by label, not by id, since the label is what the user reads; compareText does the
  // comparing.
  const sectors = distinct(positions.map(({ secteur }) => secteur))
    .map((id) => ({ value: id, label: getSectorInfo(id, customSectors).label }))
    .sort((a, b) => compareText(a.label, b.label));
  // Currency codes are their own labels, so the plain sort is enough.
  const currencies = distinct(positions.map(({ devise }) => devise)).sort();
  // Tests for undefined and not for falsy, so that a count of zero is still shown, as in "Label
  // (0)".
  const counted = (label: string, count: number | undefined) =>
    count === undefined ? label : `${label} (${count})`;
  // For 12 mature, 3 junior and 5 etf the choice of all profiles shows 20; undefined without
  // counts, which leaves the label bare.
  const allCompanies =
    countsByProfile && countsByProfile.mature + countsByProfile.junior + countsByProfile.etf;
  // A profile set without a callback doesn't count, since there would be no dropdown to show it.
  // This decides on both the reset button and the text about the filters' reach.
  const isFiltering = Boolean(filtreSecteur || filtreDevise || (onChangeProfil && filtreProfil));
  // Clears the three dropdowns but leaves the open and closed switch as it is, which isn't counted
  // as a filter above either.
  const reset = () => {
    onChangeSecteur(undefined);
    onChangeDevise?.(undefined);
    onChangeProfil?.(undefined);
  };

  // In compact mode "contents" removes the wrapper's own box, so the controls take part directly
  // in the parent's layout. The reach text takes a full row at the end, whatever its place in the
  // markup.
  return (
    <div className={compact ? "contents" : "flex flex-wrap items-center gap-2"}>
      {!compact && <ListFilter aria-hidden size={18} className="text-muted max-sm:hidden" />}
      <FilterSelect
        ariaLabel={t(`${TEXTS}.ariaSector`)}
        value={filtreSecteur}
        onChange={onChangeSecteur}
        all={t(`${TEXTS}.allSectors`, { count: sectors.length })}
        options={sectors}
      />
      {onChangeDevise && (
        <FilterSelect
          ariaLabel={t(`${TEXTS}.ariaCurrency`)}
          value={filtreDevise}
          onChange={onChangeDevise}
          all={t(`${TEXTS}.allCurrencies`, { count: currencies.length })}
          options={currencies.map((code) => ({ value: code, label: code }))}
        />
      )}
      {onChangeProfil && (
        <FilterSelect
          ariaLabel={t(`${TEXTS}.ariaProfile`)}
          value={filtreProfil}
          onChange={(profile) => onChangeProfil(profile as CompanyProfile | undefined)}
          all={counted(t(`${TEXTS}.allProfiles`), allCompanies)}
          options={[
            {
              value: "mature",
              label: counted(t(`${TEXTS}.profileMature`), countsByProfile?.mature),
            },
            {
              value: "junior",
              label: counted(t(`${TEXTS}.profileJunior`), countsByProfile?.junior),
            },
            { value: "etf", label: counted(t(`${TEXTS}.profileEtf`), countsByProfile?.etf) },
          ]}
        />
      )}
      {isFiltering && (
        <Button size="sm" variant="ghost" title={t(`${TEXTS}.resetTitle`)} onClick={reset}>
          {t(`${TEXTS}.reset`)}
        </Button>
      )}
      {isFiltering && props.reach && (
        <p className="order-last basis-full text-sm text-muted">{props.reach}</p>
      )}
      {onChangeClosedFilter && (
        <OpenClosedSegment
          value={closedFilter}
          onChange={onChangeClosedFilter}
          openCount={props.openCount}
          closedCount={props.closedCount}
        />
      )}
    </div>
  );
}

interface FilterSelectProps {
  ariaLabel: string;
  /**
   * Undefined selects the choice that filters nothing.
   */
  value: string | undefined;
  onChange: (value: string | undefined) => void;
  /** The choice that filters nothing. */
  all: string;
  options: readonly { value: string; label: string }[];
}

/**
 * A native select deals in strings only, so undefined is translated on the way in and restored on
 * the way out. That is why callers never receive the placeholder's own value. The cast to
 * CompanyProfile above relies on the options being exactly the three profiles. A set filter also
 * colours the control, so it stands out from the idle ones.
 */
function FilterSelect({ ariaLabel, value, onChange, all, options }: FilterSelectProps) {
  return (
    <Select
      aria-label={ariaLabel}
      value={value ?? ""}
      onChange={(event) => onChange(event.target.value || undefined)}
      className={`w-auto min-w-40 max-sm:flex-1 ${value ? "text-brand *:border-brand" : ""}`}
    >
      <option value="">{all}</option>
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </Select>
  );
}

interface OpenClosedSegmentProps {
  value: ClosedFilter;
  onChange: (value: ClosedFilter) => void;
  openCount?: number | undefined;
  closedCount?: number | undefined;
}

function OpenClosedSegment({ value, onChange, openCount, closedCount }: OpenClosedSegmentProps) {
  const { t } = useTranslation();
  // A sum with one count missing would be wrong, so the label then goes without: 8 open and 2
  // closed give 10, 8 open alone gives none.
  const all =
    openCount === undefined || closedCount === undefined ? undefined : openCount + closedCount;
  const labelled = (key: string, count: number | undefined) =>
    t(`${TEXTS}.${key}`) + (count === undefined ? "" : ` (${count})`);
  // The title of the closed choice names the count only when there is one above zero; otherwise it
  // falls back on a general wording.
  return (
    <SegmentedSwitch
      label={t(`${TEXTS}.closedAriaGroup`)}
      size="sm"
      className="sm:ml-auto max-sm:w-full"
      value={value}
      onChange={onChange}
      options={[
        {
          value: "open",
          label: labelled("segOpen", openCount),
          title: t(`${TEXTS}.segOpenTitle`),
        },
        {
          value: "closed",
          label: labelled("segClosed", closedCount),
          title: closedCount
            ? t(`${TEXTS}.closedSegTitle`, { count: closedCount })
            : t(`${TEXTS}.closedSegTitleGeneric`),
        },
        { value: "all", label: labelled("segAll", all), title: t(`${TEXTS}.segAllTitle`) },
      ]}
    />
  );
}
