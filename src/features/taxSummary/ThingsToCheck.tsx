import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { formatDateAs } from "../../core/format/dates";
import { formatQuantity } from "../../core/format/numbers";
import type { RealizedGain, SplitWithoutRatio } from "../../core/journal/realizedGains";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { Button } from "../../ui/Button";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { QuestionsNotice } from "../journal/questions/QuestionsNotice";
import type { TaxSummary } from "./taxSummary";

const LISTED = 5;

interface Security {
  accountId: string;
  ticker: string;
}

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

function GainWarning<Case extends Security & { key: string }>(props: WarningProps<Case>) {
  const { cases, title, body, line, more, hint, tone = "error" } = props;
  const { nameOf, onOpenJournal } = props;
  const { t } = useTranslation();
  const [first] = cases;
  if (!first) return null;
  return (
    <Notice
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

const numericDay = (date: string) =>
  formatDateAs(date.slice(0, 10), { day: "2-digit", month: "2-digit", year: "numeric" });

interface SplitsWarningProps extends ForAllWarnings {
  splits: readonly SplitWithoutRatio[];
}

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

interface ThingsToCheckProps {
  summary: TaxSummary;
  onOpenJournal: (security: Security) => void;
}

/** All for which the boxes may be wrong. */
export function ThingsToCheck({ summary, onOpenJournal }: ThingsToCheckProps) {
  const { t } = useTranslation();
  const { questions, problematicSplits, oversoldSales, salesWithoutCost } = summary;
  const { entriesWithoutRate, entriesAtTypedRate } = summary;
  const netDividends = summary.dividendsAfterTax.map(({ entry }) => entry);
  const shared = { nameOf: summary.nameOf, onOpenJournal };
  const ofEntries = [...entriesWithoutRate, ...entriesAtTypedRate, ...netDividends];
  const ofSales = [...problematicSplits, ...oversoldSales, ...salesWithoutCost];
  const isEmpty = questions.length + ofSales.length + ofEntries.length === 0;
  return (
    <section className="space-y-3" hidden={isEmpty}>
      <h3 className="font-semibold">{t("ifuExport.toCheck")}</h3>
      <QuestionsNotice questions={questions} />
      <SplitsWarning {...shared} splits={problematicSplits} />
      <OversoldWarning {...shared} sales={oversoldSales} />
      <CostWarning {...shared} sales={salesWithoutCost} />
      <EntryWarning {...shared} kind="rate" entries={entriesWithoutRate} />
      <EntryWarning {...shared} kind="typedRate" entries={entriesAtTypedRate} />
      <EntryWarning {...shared} kind="netDividend" entries={netDividends} />
    </section>
  );
}
