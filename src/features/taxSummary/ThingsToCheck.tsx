/*
 * Lists, on screen, the points that can make the tax boxes wrong, and leads the user to where each
 * can be settled. ThingsToCheck takes one finished summary and hands each of its lists to a
 * notice, which renders nothing when its list is empty. The notices on splits, sales and entries
 * share GainWarning for their layout and differ in their cases and texts; their button calls back
 * to open the journal. Dividends of mixed tax are instead answered in a dialog opened right here.
 */
import { type ReactNode, type Ref, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatDate, formatDateAs } from "../../core/format/dates";
import { formatQuantity } from "../../core/format/numbers";
import type { RealizedGain, SplitWithoutRatio } from "../../core/journal/realizedGains";
import type { DividendEntry } from "../../core/journal/records";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { Button } from "../../ui/Button";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { AddTransactionDialog } from "../journal/dialog/AddTransactionDialog";
import { QuestionsNotice } from "../journal/questions/QuestionsNotice";
import { UntoldSharesNotice } from "../journal/questions/UntoldSharesNotice";
import { countOpenPoints, type TaxSummary } from "./taxSummary";

/**
 * With 7 cases, 5 get a line of their own and a last line counts the other 2.
 */
const LISTED = 5;

/**
 * What it takes to open the journal at a security. Splits, sales and dividend entries all carry
 * both fields, so a case can be passed on as it is.
 */
interface Security {
  accountId: string;
  ticker: string;
}

/**
 * The texts come as functions because they depend on the case: line gives what follows the bold
 * name, and more gets the number of cases left out, not the total.
 */
interface WarningProps<Case> {
  nameOf: TaxSummary["nameOf"];
  onOpenJournal: (security: Security) => void;
  cases: readonly Case[];
  title: string;
  body: string;
  line: (found: Case) => string;
  more: (count: number) => string;
  hint?: ReactNode;
  tone?: "error" | "warning";
}

type ForAllWarnings = Pick<WarningProps<Security>, "nameOf" | "onOpenJournal">;

/**
 * The frame shared by the warnings on splits, entries and sales. Each case needs a key that is
 * unique in its list, as React tells the rows apart by it; callers add it when they map their
 * cases.
 */
function GainWarning<Case extends Security & { key: string }>(props: WarningProps<Case>) {
  const { cases, title, body, line, more, hint, tone = "error" } = props;
  const { nameOf, onOpenJournal } = props;
  const { t } = useTranslation();
  // An empty list leaves first undefined, and so no notice. Otherwise the button opens the journal
  // at this first case, even when several securities are listed.
  const [first] = cases;
  if (!first) return null;
  return (
    <Notice
      isStanding
      tone={tone}
      title={title}
      action={
        <Button type="button" size="sm" onClick={() => onOpenJournal(first)}>
          {t("ifuExport.openJournalBtn")}
        </Button>
      }
    >
      <p className="text-sm">{body}</p>
      <ul className="mt-2 text-sm">
        {cases.slice(0, LISTED).map((found) => (
          <li key={found.key}>
            <b>{nameOf(found.ticker)}</b>
            {line(found)}
          </li>
        ))}
        {cases.length > LISTED && (
          <li>
            <em>{more(cases.length - LISTED)}</em>
          </li>
        )}
      </ul>
      {hint && <p className="mt-2 text-xs">{hint}</p>}
    </Notice>
  );
}

/**
 * Only the first ten characters count, so a date with a time, such as 2024-03-05T10:00, reads the
 * same as the plain day.
 */
const numericDay = (date: string) =>
  formatDateAs(date.slice(0, 10), { day: "2-digit", month: "2-digit", year: "numeric" });

interface SplitsWarningProps extends ForAllWarnings {
  splits: readonly SplitWithoutRatio[];
}

/**
 * Keyed by the split's own transaction, so two splits of one security stay apart. The amount shown
 * is converted to the display currency from the euros that the split carries.
 */
function SplitsWarning({ splits, ...shared }: SplitsWarningProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  return (
    <GainWarning
      cases={splits.map((split) => ({ ...split, key: split.splitTxId }))}
      {...shared}
      title={t("ifuExport.splitWarnTitle", { count: splits.length })}
      body={t("ifuExport.splitWarnBody")}
      line={({ splitType, splitDate, sellsAfterCount, proceedsAtRiskEur }) =>
        t("ifuExport.splitLine", {
          count: sellsAfterCount,
          type: t(
            splitType === "REVERSE_SPLIT"
              ? "ifuExport.splitTypeReverse"
              : "ifuExport.splitTypeForward",
          ),
          date: numericDay(splitDate),
          proceeds: format(proceedsAtRiskEur),
        })
      }
      more={(count) => t("ifuExport.splitMore", { count })}
      hint={<RichText i18nKey="ifuExport.splitHint" />}
    />
  );
}

interface EntryWarningProps extends ForAllWarnings {
  entries: TaxSummary["entriesWithoutRate"];
  /**
   * Without a rate the boxes are wrong; with that of the day on which it was typed they may be, and with
   * a dividend of which only the net amount is known.
   */
  kind: "rate" | "typedRate" | "netDividend";
}

/**
 * Serves three lists with one layout. The kind picks the tone and is also a part of the
 * translation keys: "typedRate" reads ifuExport.typedRateWarnTitle and
 * ifuExport.typedRateWarnBody, so a new kind needs both texts.
 */
function EntryWarning({ entries, kind, ...shared }: EntryWarningProps) {
  const { t } = useTranslation();
  return (
    <GainWarning
      tone={kind === "rate" ? "error" : "warning"}
      cases={entries.map((entry) => ({ ...entry, key: entry.id }))}
      {...shared}
      title={t(`ifuExport.${kind}WarnTitle`, { count: entries.length })}
      body={t(`ifuExport.${kind}WarnBody`)}
      line={({ deviseInstrument: devise, date }) =>
        t("ifuExport.rateLine", { devise, date: numericDay(date) })
      }
      more={(count) => t("ifuExport.oversellMore", { count })}
    />
  );
}

interface SalesWarningProps extends ForAllWarnings {
  sales: readonly RealizedGain[];
}

/**
 * The place in the list serves as key, since one security may be sold twice on the same day. That
 * is enough here because the rows hold no state of their own.
 */
function OversoldWarning({ sales, ...shared }: SalesWarningProps) {
  const { t } = useTranslation();
  return (
    <GainWarning
      cases={sales.map((sale, index) => ({ ...sale, key: `${index}` }))}
      {...shared}
      title={t("ifuExport.oversellWarnTitle", { count: sales.length })}
      body={t("ifuExport.oversellWarnBody")}
      line={({ oversoldQty, date }) =>
        t("ifuExport.oversellLine", { qty: formatQuantity(oversoldQty), date: numericDay(date) })
      }
      more={(count) => t("ifuExport.oversellMore", { count })}
    />
  );
}

/**
 * Shows the whole quantity sold, where the oversold warning shows just the part beyond what was
 * held.
 */
function CostWarning({ sales, ...shared }: SalesWarningProps) {
  const { t } = useTranslation();
  return (
    <GainWarning
      cases={sales.map((sale, index) => ({ ...sale, key: `${index}` }))}
      {...shared}
      title={t("ifuExport.costWarnTitle", { count: sales.length })}
      body={t("ifuExport.costWarnBody")}
      line={({ quantitySold, date }) =>
        t("ifuExport.costLine", { qty: formatQuantity(quantitySold), date: numericDay(date) })
      }
      more={(count) => t("ifuExport.oversellMore", { count })}
    />
  );
}

/** The answer to one dividend of a security is that to all. */
function MixedTaxWarning({ summary }: { summary: TaxSummary }) {
  const { t } = useTranslation();
  const [opened, setOpened] = useState<DividendEntry>();
  // Keyed by the displayed name, so that each security gets one button. A later dividend replaces
  // an earlier one of the same name, hence the button opens the last in the list.
  const lastOf = new Map(
    summary.dividendsOfMixedTax.map(({ ticker, entry }) => [summary.nameOf(ticker), entry]),
  );
  // The dialog stands outside the condition: when an answer empties the list the notice goes, but
  // the dialog stays mounted and can close by its own path.
  return (
    <>
      {lastOf.size > 0 && (
        <Notice
          tone="warning"
          title={t("ifuExport.mixedTaxTitle")}
          action={[...lastOf].slice(0, LISTED).map(([name, entry]) => (
            <Button key={name} type="button" size="sm" onClick={() => setOpened(entry)}>
              {t("ifuExport.mixedTaxAnswer", { name })}
            </Button>
          ))}
        >
          <p className="text-sm">{t("ifuExport.mixedTaxBody")}</p>
          {lastOf.size > LISTED && (
            <p className="mt-2 text-sm">
              <em>{t("ifuExport.oversellMore", { count: lastOf.size - LISTED })}</em>
            </p>
          )}
        </Notice>
      )}
      <AddTransactionDialog
        open={opened !== undefined}
        onClose={() => setOpened(undefined)}
        editingTransaction={opened}
      />
    </>
  );
}

/**
 * Takes the whole summary spread as props and reads two fields. Unlike the notices above, it lists
 * every account without a limit.
 */
function PartlyKnownWarning({ partlyKnown, year }: TaxSummary) {
  const { t } = useTranslation();
  if (partlyKnown.length === 0) return null;
  return (
    <Notice tone="warning" title={t("ifuExport.partlyKnownTitle", { year })}>
      <ul className="text-sm">
        {partlyKnown.map(({ account: { id, label }, since }) => (
          <li key={id}>{t("ifuExport.partlyKnownLine", { label, date: formatDate(since) })}</li>
        ))}
      </ul>
      <p className="mt-2 text-sm">{t("ifuExport.partlyKnownBody", { year })}</p>
    </Notice>
  );
}

interface ThingsToCheckProps {
  summary: TaxSummary;
  onOpenJournal: (security: Security) => void;
  ref: Ref<HTMLElement>;
}

/** All for which the boxes may be wrong. */
export function ThingsToCheck({ summary, onOpenJournal, ref }: ThingsToCheckProps) {
  const { t } = useTranslation();
  // These are summary lines, while the warning wants the journal entries behind them.
  const netDividends = summary.dividendsAfterTax.map(({ entry }) => entry);
  const shared = { nameOf: summary.nameOf, onOpenJournal };
  // Questions are added by their plain number, dismissed or not, so the section stays visible as
  // long as the list holds one. When empty it is hidden rather than removed, which keeps the
  // caller's ref attached.
  const isEmpty = countOpenPoints(summary) + summary.questions.length === 0;
  return (
    <section ref={ref} tabIndex={-1} className="space-y-3 outline-none" hidden={isEmpty}>
      <h3 className="font-semibold">{t("ifuExport.toCheck")}</h3>
      <QuestionsNotice questions={summary.questions} />
      <SplitsWarning {...shared} splits={summary.problematicSplits} />
      <OversoldWarning {...shared} sales={summary.oversoldSales} />
      <CostWarning {...shared} sales={summary.salesWithoutCost} />
      <UntoldSharesNotice holdings={summary.untoldShares} />
      <EntryWarning {...shared} kind="rate" entries={summary.entriesWithoutRate} />
      <EntryWarning {...shared} kind="typedRate" entries={summary.entriesAtTypedRate} />
      <EntryWarning {...shared} kind="netDividend" entries={netDividends} />
      <MixedTaxWarning summary={summary} />
      <PartlyKnownWarning {...summary} />
    </section>
  );
}
