/*
 * Lists the investors as cards in alphabetical order and opens the filing sheet of the one that is
 * clicked. The list, the benchmarks and the default benchmark come from one request, and the last
 * two are simply passed on to the sheet. The only state kept here is the chosen investor, whose
 * presence decides whether the sheet is mounted. Loading, failure and an empty answer each have
 * their own display, and cards already at hand stay visible during the first two.
 */
import { ExternalLink, Info, Users } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { safeExternalLink } from "../../../core/format/links";
import { compareText } from "../../../core/format/text";
import type { Investor } from "../../../core/market/investorRecords";
import { Card, CardContent } from "../../../ui/Card";
import { EmptyState } from "../../../ui/EmptyState";
import { Notice } from "../../../ui/Notice";
import { Spinner } from "../../../ui/Spinner";
import { InvestorFilingSheet } from "./InvestorFilingSheet";
import { investorAvatarTone, investorInitials } from "./investorAvatar";
import { useInvestors } from "./investorsData";

const TEXTS = "investors";

/** What known managers hold, from their quarterly filings. */
export function InvestorsTab({ enabled = true }: { enabled?: boolean }) {
  const { t } = useTranslation();
  const { investisseurs, benchmarks, benchmarkDefaut, loading, error } = useInvestors(enabled);
  // Holds the investor's record itself, not its id, so an open sheet doesn't depend on finding it
  // again in the list.
  const [chosen, setChosen] = useState<Investor>();
  // toSorted makes a copy, which leaves the array from the hook unchanged; sorting in place would
  // alter data that other users of the hook may share.
  const sorted = investisseurs.toSorted((a, b) => compareText(a.gerant, b.gerant));
  const isEmpty = sorted.length === 0;
  // The sheet is mounted only while an investor is chosen. Closing it discards its period, its
  // unfolded line and its claim to open a security still being looked up, so the next investor
  // starts afresh. The empty state waits until there is neither loading nor error, so it can't
  // pass off a failed request as an empty list.
  return (
    <div className="space-y-4">
      <Introduction />
      {loading && isEmpty && (
        <Card role="status">
          <CardContent className="flex items-center gap-3 text-muted">
            <Spinner />
            {t(`${TEXTS}.loading`)}
          </CardContent>
        </Card>
      )}
      {error && (
        <Notice tone="error" title={t(`${TEXTS}.error`)}>
          <p className="text-sm text-muted">{error}</p>
        </Notice>
      )}
      <ul className="grid gap-3 empty:hidden sm:grid-cols-2 xl:grid-cols-3">
        {sorted.map((investor) => (
          <li key={investor.id} className="min-w-0">
            <InvestorCard investor={investor} onOpen={() => setChosen(investor)} />
          </li>
        ))}
      </ul>
      {!loading && !error && isEmpty && (
        <EmptyState icon={<Users size={24} />} title={t(`${TEXTS}.empty`)} />
      )}
      {chosen && (
        <InvestorFilingSheet
          investisseur={chosen}
          benchmarks={benchmarks}
          benchmarkDefaut={benchmarkDefaut}
          open
          onClose={() => setChosen(undefined)}
        />
      )}
    </div>
  );
}

/**
 * Stands above the list whatever its state, so the explanation can be read while loading and after
 * a failure.
 */
function Introduction() {
  const { t } = useTranslation();
  return (
    <Card>
      <CardContent className="flex gap-3">
        <Info aria-hidden size={18} className="mt-px shrink-0 text-info" />
        <div className="max-w-prose space-y-1">
          <h2 className="font-semibold">{t(`${TEXTS}.intro.title`)}</h2>
          <p>{t(`${TEXTS}.intro.what`)}</p>
          <p className="text-sm text-muted">{t(`${TEXTS}.intro.limits`)}</p>
        </div>
      </CardContent>
    </Card>
  );
}

interface InvestorCardProps {
  investor: Investor;
  onOpen: () => void;
}

/**
 * The button and the link are siblings because a link inside a button isn't valid HTML and both
 * clicks would fall on the same element. Without a link the button is the last child and rounds
 * the right corners itself.
 */
function InvestorCard({ investor, onOpen }: InvestorCardProps) {
  const { t } = useTranslation();
  const { id, gerant, structure } = investor;
  // An address that isn't a web page, such as a javascript: one, yields nothing, and the card is
  // then drawn without its link.
  const site = safeExternalLink(investor.site);
  // The link contains just a hidden icon, so this text is its only accessible name as well as its
  // tooltip.
  const siteName = t(`${TEXTS}.officialSite`, { structure });
  return (
    <Card className="flex items-stretch">
      <button
        type="button"
        data-testid={`investor-card-${id}`}
        onClick={onOpen}
        className="flex min-h-16 min-w-0 flex-1 items-center gap-3 rounded-l-xl px-4 py-3 text-left last:rounded-r-xl hover:bg-raised"
      >
        <span
          aria-hidden
          className={mergeClassNames(
            "flex size-10 shrink-0 items-center justify-center rounded-full border font-semibold",
            investorAvatarTone(id),
          )}
        >
          {investorInitials(gerant)}
        </span>
        <span className="min-w-0">
          <span className="block truncate font-medium">{gerant}</span>
          <span className="block truncate text-sm text-muted">{structure}</span>
        </span>
      </button>
      {site && (
        <a
          href={site}
          target="_blank"
          rel="noopener noreferrer"
          title={siteName}
          aria-label={siteName}
          data-testid={`investor-site-${id}`}
          className="flex w-11 shrink-0 items-center justify-center rounded-r-xl border-l border-border text-muted hover:bg-raised hover:text-text"
        >
          <ExternalLink aria-hidden size={16} />
        </a>
      )}
    </Card>
  );
}
