/*
 * Shows a fund's profile: who runs it, its cost, size and distribution, its largest holdings and
 * its sectors. A type guard first sorts out profiles with nothing to say, which get one
 * explanatory line instead. After that the parts drop out one by one: a card whose value is falsy
 * and a list without rows render nothing. The small formatters at the top decide whether a zero
 * counts as a value or as a gap.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import type { EtfProfile } from "../../../core/market/fundamentalsRecord";
import { i18n } from "../../../i18n/i18n";
import { KpiCard } from "../../../ui/KpiCard";
import { RichText } from "../../../ui/RichText";
import { formatCompactAmount, fractionText } from "./figures";

const TEXTS = "etfProfile";

/**
 * A type predicate, so that past this check the panel can read the profile's fields without
 * testing for null again.
 */
function hasEtfProfileData(profile: EtfProfile | null | undefined): profile is EtfProfile {
  if (!profile) return false;
  // The currency is set aside because it says nothing by itself: a profile with just a currency
  // counts as empty. The lists are taken out too, since an empty array isn't null and would pass
  // for a fact.
  const { topHoldings, sectorWeightings, currency: _, ...facts } = profile;
  const hasLists = topHoldings.length > 0 || sectorWeightings.length > 0;
  // Zero is a fact here, so an expense ratio of 0 alone opens the panel, although its card then
  // stays away.
  return hasLists || Object.values(facts).some((fact) => fact !== null);
}

/** Nobody runs a fund for nothing: a zero is a gap in the data. */
const formatExpenseRatio = (ratio: number | null) => ratio && fractionText(ratio, 2);

/**
 * Null and 0 come back unformatted through `&&`, which is why a card's value may be 0. An amount
 * without a currency is formatted with an empty one.
 */
const formatFundAssets = (assets: number | null, currency: string | null) =>
  assets && formatCompactAmount(assets, currency ?? "");

/**
 * One decimal for the holdings; the sectors ask for none.
 */
const formatWeightPct = (weight: number | null, digits = 1) => fractionText(weight, digits);

/**
 * Zero is formatted here, unlike cost and size: a fund that pays nothing out is a real answer, and
 * the panel adds the accumulating hint to it.
 */
function distributionText(yearlyYield: number | null): string | null {
  return yearlyYield === null ? null : fractionText(yearlyYield, 2);
}

/** What a fund costs, how large it is and what it holds. */
export function EtfProfilePanel({ profile }: { profile: EtfProfile | null | undefined }) {
  const { t } = useTranslation();
  if (!hasEtfProfileData(profile)) {
    return (
      <p className="text-muted">
        <RichText
          i18nKey={`${TEXTS}.section.notAvailable`}
          tags={{ c: (text) => <code>{text}</code> }}
        />
      </p>
    );
  }
  const { family, category, expenseRatio, totalAssets, currency, distributionYield } = profile;
  return (
    <div className="space-y-6">
      {(family || category) && (
        <p>
          <strong className="font-semibold">{family}</strong>
          {family && category && " · "}
          {category}
        </p>
      )}
      <div className="grid gap-3 sm:grid-cols-3">
        <EtfProfileStat
          label={t(`${TEXTS}.section.terLabel`)}
          value={formatExpenseRatio(expenseRatio)}
          hint={t(`${TEXTS}.section.terHint`)}
        />
        <EtfProfileStat
          label={t(`${TEXTS}.section.aumLabel`)}
          value={formatFundAssets(totalAssets, currency)}
          hint={t(`${TEXTS}.section.aumHint`)}
        />
        <EtfProfileStat
          label={t(`${TEXTS}.section.distributionLabel`)}
          value={distributionText(distributionYield)}
          hint={distributionYield === 0 && t(`${TEXTS}.accumulating`)}
        />
      </div>
      <Holdings holdings={profile.topHoldings} />
      <SectorWeights weights={profile.sectorWeightings} />
      <p className="text-xs text-muted">{t(`${TEXTS}.section.disclaimer`)}</p>
    </div>
  );
}

interface EtfProfileStatProps {
  /**
   * Also printed as the card's heading, so it comes in already translated.
   */
  label: string;
  /** Nothing where the source has none. */
  value: string | 0 | null;
  hint: ReactNode;
}

/**
 * Drops null, 0 and an empty string alike. A zero that has been formatted is a non-empty string
 * and keeps its card.
 */
function EtfProfileStat({ label, value, hint }: EtfProfileStatProps) {
  return value ? <KpiCard label={label} value={value} hint={hint} /> : null;
}

/**
 * A name equal to the symbol isn't printed a second time. The symbol is the row's React key, so it
 * should occur once in the list.
 */
function Holdings({ holdings }: { holdings: EtfProfile["topHoldings"] }) {
  const { t } = useTranslation();
  if (holdings.length === 0) return null;
  return (
    <section>
      <h4 className="mb-1 font-semibold">{t(`${TEXTS}.section.topHoldings`)}</h4>
      <dl>
        {holdings.map(({ symbol, name, percent }) => (
          <div key={symbol} className="flex justify-between gap-4 border-b border-border py-2">
            <dt className="min-w-0 truncate">
              <span className="font-mono text-sm">{symbol}</span>
              {name && name !== symbol && <span className="text-muted"> {name}</span>}
            </dt>
            <dd className="tabular-nums">{formatWeightPct(percent)}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

/** The service's ids are English words with underscores. */
function etfSectorLabel(id: string): string {
  // "real_estate" becomes "real estate", and the next step makes it "Real estate".
  const words = id.replaceAll("_", " ").trim();
  // An id made up of underscores leaves no words after trimming; the id itself is then used.
  const defaultValue = words ? words[0]?.toUpperCase() + words.slice(1) : id;
  // The readable form is the fallback for a sector that has no translation.
  return i18n.t(`${TEXTS}.sector.${id}`, { defaultValue });
}

function SectorWeights({ weights }: { weights: EtfProfile["sectorWeightings"] }) {
  const { t } = useTranslation();
  // The first weight sets the scale of the bars, so the list is expected with the largest first:
  // after 0.3, a weight of 0.15 fills half. A later one that is larger is capped at full width.
  // The 1 avoids a division by zero when the first weight is 0, and the optional access covers an
  // empty list, which is turned away just below.
  const largest = weights[0]?.weight || 1;
  if (weights.length === 0) return null;
  return (
    <section>
      <h4 className="mb-1 font-semibold">{t(`${TEXTS}.section.sectorWeights`)}</h4>
      <dl>
        {weights.map(({ sector, weight }) => (
          <div
            key={sector}
            className="grid grid-cols-[minmax(0,10rem)_1fr_3rem] items-center gap-3 py-1.5"
          >
            <dt className="truncate text-muted">{etfSectorLabel(sector)}</dt>
            <dd aria-hidden className="h-2 overflow-hidden rounded-full bg-raised">
              <span
                className="block h-full rounded-full bg-brand-vane"
                style={{ width: `${Math.min((weight / largest) * 100, 100)}%` }}
              />
            </dd>
            <dd className="text-right tabular-nums">{formatWeightPct(weight, 0)}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
