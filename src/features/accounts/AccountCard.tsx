/*
 * Draws one account as a card: a heading with name, type and holder, then either the full figures
 * or a single line of them. The figures arrive ready-made in `stats`; the parts here choose what
 * to show, in which colour and in which format. Only the holder's name and the display currency
 * come from elsewhere, through hooks. The heading's link is stretched over the whole card, which
 * the card's positioning has to allow for.
 */
import {
  Archive,
  Bitcoin,
  BriefcaseBusiness,
  Coins,
  Landmark,
  type LucideIcon,
} from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { useStore } from "zustand";
import type { Account, AccountType } from "../../core/accounts/records";
import {
  ACCOUNT_TYPE_I18N_KEYS,
  accountDisplayLabel,
  accountOwnerId,
  openingDayOf,
  plainBrokerName,
  titulaireDisplayName,
} from "../../core/accounts/rules";
import { mergeClassNames } from "../../core/format/classNames";
import { formatDateAs } from "../../core/format/dates";
import { getFormatLocale, MISSING } from "../../core/format/locale";
import { formatPercent, roundCents, withSign } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { AutoFitText, FitTogether } from "../../ui/AutoFitText";
import { Badge } from "../../ui/Badge";
import { Card } from "../../ui/Card";
import { Heading } from "../../ui/Heading";
import { type Trend, trendColor, trendOf } from "../../ui/trend";
import type { AccountStats } from "./accountStats";
import { formatOpeningDate } from "./openingDay";

/**
 * Types that aren't listed get the Landmark icon in AccountHeading.
 */
const TYPE_ICONS: Partial<Record<AccountType, LucideIcon>> = {
  cto: BriefcaseBusiness,
  metaux: Coins,
  crypto: Bitcoin,
};

interface AccountCardProps {
  to: string;
  account: Account;
  stats: AccountStats;
  /** Stand beside the name, apart from the link. */
  actions?: ReactNode;
  compact?: boolean | undefined;
}

/** One account and its figures; the whole card leads to it. */
export function AccountCard({ to, account, stats, actions, compact = false }: AccountCardProps) {
  return (
    <Card className="@container relative flex flex-col gap-4 p-4 hover:border-field">
      <div className="flex items-start gap-2">
        <AccountHeading to={to} account={account} />
        {actions && <div className="relative z-1 -mt-1 -mr-2 flex shrink-0">{actions}</div>}
      </div>
      {compact ? (
        <CompactFigures account={account} stats={stats} />
      ) : (
        <AccountFigures to={to} account={account} stats={stats} />
      )}
    </Card>
  );
}

function AccountHeading({ to, account }: Pick<AccountCardProps, "to" | "account">) {
  const { t } = useTranslation();
  const holder = useHolderName(account);
  // A type without a translation key is handed to `t` as it stands, so the badge below still has
  // something to look up.
  const Icon = TYPE_ICONS[account.type] ?? Landmark;
  const openingDay = openingDayOf(account);
  // Stays empty when the opening day isn't known; the line under the name then leaves it out,
  // separator included, as it does for a missing holder or broker.
  const openedOn =
    openingDay && t("portfolio.accountCard.openedOn", { date: formatOpeningDate(openingDay) });
  // The `after` layer of the link covers the card, so a click beside the name leads to the account
  // too. The link's text stays just the name, which is what a screen reader announces.
  return (
    <div className="flex min-w-0 flex-1 gap-3">
      <Icon aria-hidden size={20} className="mt-0.5 shrink-0 text-muted" />
      <div className="min-w-0">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <Heading className="min-w-0 text-lg font-semibold text-text">
            <Link to={to} className="break-words after:absolute after:inset-0 after:rounded-xl">
              {accountDisplayLabel(account)}
            </Link>
          </Heading>
          <Badge>{t(ACCOUNT_TYPE_I18N_KEYS[account.type] ?? account.type)}</Badge>
          {account.archivedAt && (
            <Badge variant="orange">
              <Archive aria-hidden size={12} />
              {t("portfolio.accountCard.archived")}
            </Badge>
          )}
        </div>
        <p className="mt-0.5 text-sm text-muted">
          {[holder, plainBrokerName(account.broker), openedOn].filter(Boolean).join(" · ")}
        </p>
      </div>
    </div>
  );
}

/** Worth saying where the household has several. */
function useHolderName(account: Account): string | undefined {
  // The household's holders come from the store, so the name follows when one is renamed or added.
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const ownerId = accountOwnerId(account, titulaires);
  const holder = titulaires.find(({ id }) => id === ownerId);
  // With a single holder the name would say the same on every card. An owner who isn't among the
  // holders gives no name either.
  return titulaires.length > 1 && holder ? titulaireDisplayName(holder) : undefined;
}

/**
 * The full layout: four figures in a grid, then notes that appear only where they apply, then the
 * counts and a second, visible link to the account.
 */
function AccountFigures({ to, account, stats }: Omit<AccountCardProps, "actions" | "compact">) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { perfGlobale, delta24hPct, delta24hEUR } = stats;
  // One test decides both the colour of the cash figure and the hint below it, so they can't
  // disagree. Cash in credit stays neutral, since holding it is no gain.
  const isOverdrawn = trendOf(account.liquidites) === "down";
  // The tax note depends on the amount rounded to cents: a latent tax of 0.004 rounds to 0 and
  // shows nothing. The day's change needs its percentage; its amount is added in brackets only
  // when that is known too. When none of the notes applies, `empty:hidden` removes their
  // container, which would otherwise still take up a gap in the card. An unknown performance shows
  // the placeholder, while a known 0 is formatted as a percentage.
  return (
    <>
      <div className="grid grid-cols-2 gap-4 @lg:grid-cols-[1.3fr_1fr_1fr_1fr]">
        <AccountStatCell
          label={t("portfolio.accountCard.statTotalValue")}
          value={format(stats.valeurTotale)}
          valueClass="text-xl"
        />
        <FitTogether>
          <AccountStatCell
            label={t("portfolio.accountCard.statCash")}
            value={format(account.liquidites)}
            trend={isOverdrawn ? "down" : "neutral"}
          />
          <AccountStatCell
            label={t("portfolio.accountCard.statChange")}
            value={formatPercent(stats.plusValueLatentePct)}
            trend={trendOf(stats.plusValueLatenteEUR)}
          />
          <AccountStatCell
            label={t("portfolio.accountCard.statPerformance")}
            value={perfGlobale === null ? MISSING : formatPercent(perfGlobale)}
            trend={trendOf(perfGlobale)}
          />
        </FitTogether>
      </div>
      <div className="space-y-1 text-sm text-muted empty:hidden">
        {roundCents(stats.impotLatentEUR ?? 0) > 0 && (
          <p data-testid="account-net-of-tax">
            {t("portfolio.accountCard.netOfTax", {
              value: format(stats.valeurNetteFiscaliteEUR),
              rate: formatTaxRate(stats.tauxImpositionEffectifPct ?? 0),
            })}
          </p>
        )}
        {isOverdrawn && (
          <p data-testid="account-negative-cash-hint" className="text-loss">
            {t("portfolio.accountCard.negativeCashHint")}
          </p>
        )}
        {delta24hPct !== null && (
          <p>
            {t("portfolio.accountCard.change24h")}{" "}
            <span className={trendColor(delta24hPct)}>
              {formatPercent(delta24hPct)}
              {delta24hEUR !== null && ` (${withSign(delta24hEUR, format)})`}
            </span>
          </p>
        )}
      </div>
      <p className="mt-auto text-sm text-muted">
        {t("portfolio.accountCard.positions", { count: stats.nbPositions })} ·{" "}
        {stats.nbSansCours > 0 && `${t("portfolio.atCost.card", { count: stats.nbSansCours })} · `}
        {stats.nbSansCout > 0 && `${t("portfolio.noCost.card", { count: stats.nbSansCout })} · `}
        <Link to={to} className="font-medium whitespace-nowrap text-brand hover:underline">
          {t("portfolio.accountCard.viewDetail")}
        </Link>
      </p>
    </>
  );
}

/**
 * Number of positions and total value in one line, without colours, changes or warnings.
 */
function CompactFigures({ account, stats }: Pick<AccountCardProps, "account" | "stats">) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const parts = [
    t("portfolio.accountCard.positions", { count: stats.nbPositions }),
    format(stats.valeurTotale),
  ];
  // The badge in the heading only says that the account is archived; the day is told here.
  if (account.archivedAt) {
    const date = formatDateAs(account.archivedAt, { dateStyle: "short" });
    parts.push(t("portfolio.accountCard.archivedOn", { date }));
  }
  return <p className="text-sm text-muted">{parts.join(" · ")}</p>;
}

/**
 * Being a full record over Trend, it stops compiling when a trend is added without a colour.
 * Neutral takes the ordinary text colour, not the muted one of the labels.
 */
const CELL_COLORS: Record<Trend, string> = {
  up: "text-gain",
  down: "text-loss",
  neutral: "text-text",
};

interface AccountStatCellProps {
  label: string;
  value: string;
  icon?: ReactNode;
  /**
   * Leaving it out or passing undefined both mean neutral.
   */
  trend?: Trend | undefined;
  valueClass?: string | undefined;
}

function AccountStatCell({
  label,
  value,
  icon,
  trend = "neutral",
  valueClass = "text-lg",
}: AccountStatCellProps) {
  // `min-w-0` lets the cell become narrower than its text, as a grid item otherwise wouldn't, so a
  // long amount can't push its column wider. `leading-7` comes after the size class because
  // Tailwind's text sizes bring a line height of their own: with it, the larger total and the
  // other figures have lines of equal height.
  return (
    <div className="min-w-0">
      <p className="flex items-center gap-1 text-xs font-medium text-muted uppercase">
        {icon}
        {label}
      </p>
      <AutoFitText
        className={mergeClassNames("font-semibold", valueClass, "leading-7", CELL_COLORS[trend])}
      >
        {value}
      </AutoFitText>
    </div>
  );
}

/** Of a rate in percent, without the sign, which the texts bring. */
export function formatTaxRate(ratePct: number): string {
  // At most one decimal, and none for a whole number: 17.24 becomes 17.2 and 30 stays 30, with the
  // decimal mark of the format locale. The rate is already in percent, so it isn't multiplied by
  // 100.
  return ratePct.toLocaleString(getFormatLocale(), { maximumFractionDigits: 1 });
}
