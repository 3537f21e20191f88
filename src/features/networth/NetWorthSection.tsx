/*
 * Draws the net worth card: the totals on top, then one list of wealth items and one of
 * liabilities. The section reads the scoped records, passes them with the exchange rates and
 * today's date to computeNetWorth, and spreads the result into Totals. ItemRow and LiabilityRow
 * turn a record into the props of the shared Row layout, and report a click on their edit button
 * back to the section. The `edited` state then decides which dialog is mounted, so at most one is
 * open. A link whose hash names a row opens the section and marks that row through useLinkedRow.
 */
import { ArrowLeftRight, ArrowRight, Pencil, Trash2 } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link, useLocation } from "react-router";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { formatCurrency } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { convertToEur } from "../../core/reference/currencies";
import { useReading } from "../../core/storage/useReading";
import {
  useDisplayCurrency,
  useScopedLiabilities,
  useScopedWealthItems,
} from "../../core/valuation/hooks";
import { isCashCategory } from "../../core/wealth/categories";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { liabilityRemainingAt, loanMonthlyPayment } from "../../core/wealth/loans";
import type { Liability, WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { AutoFitText } from "../../ui/AutoFitText";
import { Button } from "../../ui/Button";
import { CollapsibleSection } from "../../ui/CollapsibleSection";
import { IconButton } from "../../ui/IconButton";
import { trendColor } from "../../ui/trend";
import { useToday } from "../../ui/useToday";
import { LiabilityTypeIcon, WealthCategoryIcon } from "../../ui/WealthIcons";
import { removeBankAccount, removeLoan } from "../reconciliation/removals";
import { AssetDialog } from "./AssetDialog";
import { CreditDialog } from "./CreditDialog";
import { computeNetWorth } from "./netWorth";
import { TransferBetweenItemsDialog } from "./TransferBetweenItemsDialog";

/**
 * Prefix of the translation keys used here: `${TEXTS}.transfer.button` becomes
 * "patrimoine.transfer.button".
 */
const TEXTS = "patrimoine";
/**
 * Must agree with the `id` that Row gives its list item. For "#patrimoine-wi-1", the hash without
 * "#" is the element's id, and the hash without this whole prefix is the record's id, "wi-1".
 */
const ANCHOR = "#patrimoine-";
/**
 * Counted from the moment the link is handled, so the smooth scrolling takes its share of this
 * time.
 */
const HIGHLIGHT_MS = 2500;

/**
 * Judges the amount as it reads in cents: 0.004 rounds to 0 and is not shown, 0.006 rounds to one
 * cent and is. Negative amounts are not shown either.
 */
const isShown = (amount: number) => Math.round(amount * 100) > 0;

/**
 * Which dialog is open, null for none. The key of the object, `item` or `liability`, tells the two
 * kinds of record apart. It holds the record as it was when the button was clicked, not its id.
 */
type Edited = { item: WealthItem } | { liability: Liability } | "transfer" | null;

/** What the household owns beside its portfolio, what it owes, and what remains. */
export function NetWorthSection({ financialAssetsEur }: { financialAssetsEur: number }) {
  const { t } = useTranslation();
  const wealthItems = useScopedWealthItems();
  const liabilities = useScopedLiabilities();
  // Both stores are asked on each render, and their states are gathered so that a single test
  // below covers the two.
  const readings = [useReading(wealthStore), useReading(liabilitiesStore)];
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const today = useToday();
  const [isExpanded, setIsExpanded] = useState(true);
  const [edited, setEdited] = useState<Edited>(null);
  // A link can arrive while the user has the section collapsed, so it is expanded for the row to
  // be seen.
  const highlighted = useLinkedRow(() => setIsExpanded(true));
  const close = () => setEdited(null);

  // One failed store is enough to hide the whole card. This return must stay below the last hook,
  // because React needs the same hooks to run in the same order on each render.
  if (readings.includes("failed")) return null; // all debts and no assets, or the reverse
  const summary = computeNetWorth({
    financialAssetsEur,
    wealthItems,
    liabilities,
    todayIso: today,
    fxRates,
  });
  // A transfer needs a source and a destination, hence the button only from two items on. A loan's
  // payer is looked up among the scoped items, so an account outside that scope is not named. The
  // dialogs are mounted only while they are open, so each opening starts with fresh state.
  return (
    <CollapsibleSection
      emoji="🏛️"
      title={t(`${TEXTS}.sectionTitle`)}
      expanded={isExpanded}
      onExpandedChange={setIsExpanded}
    >
      <div data-testid="net-worth-card" className="space-y-6">
        <Totals {...summary} />
        <div className="grid grid-cols-1 gap-6 lg:grid-cols-2">
          <Block
            title={t(`${TEXTS}.assetsTitle`)}
            empty={t(`${TEXTS}.assetsEmpty`)}
            action={
              wealthItems.length > 1 && (
                <Button size="sm" onClick={() => setEdited("transfer")}>
                  <ArrowLeftRight aria-hidden size={16} />
                  {t(`${TEXTS}.transfer.button`)}
                </Button>
              )
            }
          >
            {wealthItems.map((item) => (
              <ItemRow
                key={item.id}
                item={item}
                isHighlighted={highlighted === item.id}
                onEdit={() => setEdited({ item })}
              />
            ))}
          </Block>
          <Block title={t(`${TEXTS}.liabilitiesTitle`)} empty={t(`${TEXTS}.liabilitiesEmpty`)}>
            {liabilities.map((liability) => (
              <LiabilityRow
                key={liability.id}
                liability={liability}
                payer={wealthItems.find(({ id }) => id === liability.debitedFromAccountId)}
                today={today}
                isHighlighted={highlighted === liability.id}
                onEdit={() => setEdited({ liability })}
              />
            ))}
          </Block>
        </div>
        <p className="text-sm text-muted">{t(`${TEXTS}.disclaimer`)}</p>
      </div>
      {edited === "transfer" && <TransferBetweenItemsDialog items={wealthItems} onClose={close} />}
      {edited !== null && edited !== "transfer" && "item" in edited && (
        <AssetDialog existing={edited.item} onClose={close} />
      )}
      {edited !== null && edited !== "transfer" && "liability" in edited && (
        <CreditDialog existing={edited.liability} onClose={close} />
      )}
    </CollapsibleSection>
  );
}

/** Other screens link to a row: it is scrolled to and stands out for a moment. */
function useLinkedRow(onLinked: () => void): string | null {
  // The router gives each navigation a new `key`, even one to the address already shown. With
  // `key` among the effect's dependencies, a second click on the same link scrolls and highlights
  // again, though the hash hasn't changed.
  const { hash, key } = useLocation();
  const [highlighted, setHighlighted] = useState<string | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same link works twice
  useEffect(() => {
    // Without a hash, or with one for something else, nothing is opened or scrolled.
    if (!hash.startsWith(ANCHOR)) return;
    onLinked();
    setHighlighted(hash.slice(ANCHOR.length));
    // Scrolling waits for the next frame, so that React can first render the section expanded by
    // onLinked and the row has its place on the page. An id without an element, such as that of a
    // deleted record, is passed over by the `?.`.
    const frame = requestAnimationFrame(() =>
      document
        .getElementById(hash.slice(1))
        ?.scrollIntoView({ behavior: "smooth", block: "center" }),
    );
    const timer = setTimeout(() => setHighlighted(null), HIGHLIGHT_MS);
    // Runs before the effect handles the next link, and on unmount. Without it, a second link
    // followed 2 seconds after the first would lose its highlight half a second later, when the
    // first timer ends.
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [hash, key]);
  return highlighted;
}

/**
 * Takes the whole result of computeNetWorth as its props, so its type follows that function.
 * Financial assets are left out when they come to less than a cent, while the other assets and the
 * debt stay visible even at zero.
 */
function Totals(summary: ReturnType<typeof computeNetWorth>) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { financialAssetsEur, totalOtherAssets, totalDebt, netWorth } = summary;
  // The debt comes as a positive amount and gets its minus sign here: 1200 is shown as "−"
  // followed by the formatted 1200. An amount that rounds to no cents is replaced by a plain 0, so
  // that no "−0" appears.
  const debt = isShown(totalDebt) ? `−${format(totalDebt)}` : format(0);
  // The net worth is coloured by its own sign. The debt is negated for trendColor, so that owing
  // money is coloured like a negative figure.
  return (
    <div>
      <p className="text-xs font-medium tracking-wide text-muted uppercase">
        {t(`${TEXTS}.netWorthLabel`)}
      </p>
      <AutoFitText
        data-testid="net-worth-value"
        className={mergeClassNames("text-2xl font-semibold tabular-nums", trendColor(netWorth))}
      >
        {format(netWorth)}
      </AutoFitText>
      <dl className="mt-1 flex flex-wrap gap-x-6 gap-y-1 text-sm">
        {isShown(financialAssetsEur) && (
          <Figure label={t(`${TEXTS}.financialAssets`)} value={format(financialAssetsEur)} />
        )}
        <Figure label={t(`${TEXTS}.otherAssets`)} value={format(totalOtherAssets)} />
        <Figure label={t(`${TEXTS}.totalDebt`)} value={debt} className={trendColor(-totalDebt)} />
      </dl>
    </div>
  );
}

/**
 * One label and value pair, to be placed inside a `dl`. The value is already formatted text.
 */
function Figure(props: { label: string; value: string; className?: string }) {
  return (
    <div className="flex gap-2">
      <dt className="text-muted">{props.label}</dt>
      <dd className={mergeClassNames("font-medium tabular-nums", props.className)}>
        {props.value}
      </dd>
    </div>
  );
}

interface BlockProps {
  title: string;
  empty: string;
  /**
   * May also be `false`, which React doesn't draw, so a caller can write `condition && <Button>`.
   */
  action?: ReactNode;
  /**
   * An array rather than any node, because Block tells an empty list by its length. Both callers
   * pass the result of a `map`.
   */
  children: ReactNode[];
}

/**
 * Shows the rows as a list or, when there are none, the `empty` text followed by a link to the
 * accounts page, where a record can be added.
 */
function Block({ title, empty, action, children }: BlockProps) {
  const { t } = useTranslation();
  return (
    <section>
      <header className="flex min-h-10 items-center justify-between gap-3">
        <h3 className="font-semibold">{title}</h3>
        {action}
      </header>
      {children.length > 0 ? (
        <ul className="divide-y divide-border">{children}</ul>
      ) : (
        <p className="text-muted">
          {empty}{" "}
          <Link to="/comptes" className="font-medium text-brand underline">
            {t(`${TEXTS}.addFromAccounts`)}
          </Link>
        </p>
      )}
    </section>
  );
}

interface RowProps {
  /**
   * The record's id, without the prefix that Row puts before it.
   */
  id: string;
  isHighlighted: boolean;
  icon: ReactNode;
  label: ReactNode;
  detail: ReactNode;
  /** What the value is, when the list's title doesn't say it. */
  valueLabel?: string;
  /**
   * Already formatted, in the record's own currency.
   */
  value: ReactNode;
  valueClass: string;
  /** When the value isn't in EUR. */
  valueEur: number | undefined;
  actions: ReactNode;
}

/**
 * The layout shared by assets and debts. It knows nothing of the records: the callers choose
 * texts, colours and buttons, and Row adds the anchor id, the highlight ring and the converted
 * value.
 */
function Row(props: RowProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const {
    id,
    isHighlighted,
    icon,
    label,
    detail,
    valueLabel,
    value,
    valueClass,
    valueEur,
    actions,
  } = props;
  // The element's id must keep the form that ANCHOR expects, or links to rows find nothing.
  // `relative` is needed too: ItemRow stretches its link over the nearest positioned ancestor,
  // which makes the whole row clickable. Without it the link would cover a larger part of the
  // page.
  return (
    <li
      id={`patrimoine-${id}`}
      className={mergeClassNames(
        "relative flex items-center gap-3 rounded-lg py-2 transition-shadow max-sm:items-start",
        isHighlighted && "ring-2 ring-brand",
      )}
    >
      <span className="shrink-0 text-muted max-sm:mt-0.5">{icon}</span>
      <span className="min-w-0 flex-1">
        <span className="font-medium max-sm:line-clamp-2 sm:block sm:truncate">{label}</span>
        <span className="block text-sm text-muted">{detail}</span>
      </span>
      {/* On a phone the buttons stand under the value: beside it they would leave no room for the name. */}
      <span className="flex shrink-0 items-center gap-3 max-sm:flex-col max-sm:items-end max-sm:gap-0">
        <span className="text-right tabular-nums">
          <span className={`block ${valueClass}`}>{value}</span>
          {valueLabel && <span className="block text-sm text-muted">{valueLabel}</span>}
          {valueEur !== undefined && (
            <span title={t(`${TEXTS}.fxAtCurrentRate`)} className="block text-sm text-muted">
              ≈ {format(valueEur)}
            </span>
          )}
        </span>
        <span className="flex max-sm:-mr-3">{actions}</span>
      </span>
    </li>
  );
}

/**
 * Gives undefined for an amount in EUR, and Row then leaves out its "≈" line. Other amounts are
 * converted at the rates in the portfolio store, and Row formats the result for the display
 * currency. As a hook it must be called on each render, without a condition.
 */
function useEurValue(amount: number, currency: string): number | undefined {
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  return currency === "EUR" ? undefined : convertToEur(amount, currency, fxRates);
}

interface EditActionsProps {
  /**
   * Differs between assets and loans, unlike the label of the delete button.
   */
  editLabel: string;
  onEdit: () => void;
  onDelete: () => void;
}

function EditActions({ editLabel, onEdit, onDelete }: EditActionsProps) {
  const { t } = useTranslation();
  return (
    <>
      <IconButton label={editLabel} onClick={onEdit}>
        <Pencil aria-hidden size={16} />
      </IconButton>
      <IconButton label={t(`${TEXTS}.delete`)} onClick={onDelete}>
        <Trash2 aria-hidden size={16} />
      </IconButton>
    </>
  );
}

interface ItemRowProps {
  item: WealthItem;
  isHighlighted: boolean;
  /**
   * Has an effect only for items that aren't cash accounts: the others show a link in place of the
   * buttons.
   */
  onEdit: () => void;
}

function ItemRow({ item, isHighlighted, onEdit }: ItemRowProps) {
  const { t } = useTranslation();
  const { id, label, category, value, devise } = item;
  // Set for cash accounts only, and it decides three things below: whether the name is a link,
  // whether the detail mentions opening the account, and whether the row ends with an arrow or
  // with edit and delete buttons.
  const page = isCashCategory(category) ? `/comptes-courants/${id}` : undefined;
  // A value of exactly zero is coloured as a gain. The arrow is hidden on a phone, where the link
  // stretched over the row does the same. `void` marks the promise of the removal as deliberately
  // not awaited.
  return (
    <Row
      id={id}
      isHighlighted={isHighlighted}
      icon={<WealthCategoryIcon category={category} size={18} />}
      label={
        page ? (
          <Link to={page} className="after:absolute after:inset-0 hover:underline">
            {label}
          </Link>
        ) : (
          label
        )
      }
      detail={t(`${TEXTS}.category.${category}`) + (page ? ` · ${t(`${TEXTS}.openAccount`)}` : "")}
      value={formatCurrency(value, devise)}
      valueClass={value >= 0 ? "text-gain" : "text-loss"}
      valueEur={useEurValue(value, devise)}
      actions={
        page ? (
          <Link
            to={page}
            aria-label={`${label} : ${t(`${TEXTS}.openAccount`)}`}
            className="inline-flex size-10 items-center justify-center rounded-lg text-muted hover:bg-raised hover:text-text max-sm:hidden"
          >
            <ArrowRight aria-hidden size={16} />
          </Link>
        ) : (
          <EditActions
            editLabel={t(`${TEXTS}.assetDialog.titleEdit`)}
            onEdit={onEdit}
            onDelete={() => void removeBankAccount(item, 0)}
          />
        )
      }
    />
  );
}

interface LiabilityRowProps {
  liability: Liability;
  /**
   * Undefined when the loan names no account, or one that isn't among the items shown.
   */
  payer: WealthItem | undefined;
  today: string;
  isHighlighted: boolean;
  onEdit: () => void;
}

function LiabilityRow(props: LiabilityRowProps) {
  const { liability, payer, today, isHighlighted, onEdit } = props;
  const { t } = useTranslation();
  const { id, label, type, devise } = liability;
  // The debt is worked out for the given day instead of being read from a field, so the row
  // follows the calendar without the record being changed.
  const remaining = liabilityRemainingAt(liability, today);
  const payment = formatCurrency(loanMonthlyPayment(liability), devise);
  // The removal is given the current month, cut from the day: "2026-03-05" gives "2026-03". The
  // confirmation text is translated here because it names the loan.
  const remove = () =>
    void removeLoan(liability, today.slice(0, 7), t(`${TEXTS}.creditDeleteConfirm`, { label }));
  // Undefined without a payer. The `?? ""` below keeps the word "undefined" out of the detail
  // line.
  const payerText = payer && ` · ${t(`${TEXTS}.debitedFromShort`, { account: payer.label })}`;
  return (
    <Row
      id={id}
      isHighlighted={isHighlighted}
      icon={<LiabilityTypeIcon type={type} size={18} />}
      label={label}
      detail={`${t(`${TEXTS}.monthlyLabel`)} ${payment}${payerText ?? ""}`}
      valueLabel={t(`${TEXTS}.remainingLabel`)}
      value={formatCurrency(remaining, devise)}
      valueClass="text-loss"
      valueEur={useEurValue(remaining, devise)}
      actions={
        <EditActions
          editLabel={t(`${TEXTS}.creditDialog.titleEdit`)}
          onEdit={onEdit}
          onDelete={remove}
        />
      }
    />
  );
}
