/*
 * Shows what parsing a file gave: its name and importer, counts, period, types of transaction, and
 * the messages it raised. Warnings are parted twice, first into those on the whole file and those
 * on its rows, then the latter into rows left out and mere caveats. Those on the whole file stand
 * as notices of their own, while the others and the errors go through one list that merges equal
 * texts. Nothing is changed from here, as the component only renders its props.
 */
import { CircleCheck, FileSpreadsheet, Info } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { formatQuantity } from "../../../core/format/numbers";
import { Badge } from "../../../ui/Badge";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";
import type { BrokerImporter, ImportMessage, ParseResult } from "../records";
import { importerLabel } from "../registry";
import { importableCount } from "./useBrokerImport";

const TEXTS = "txDialogs.importBroker";
const MAX_WARNINGS = 50;
const MAX_ERRORS = 20;

/**
 * A message belongs to the whole file only if its row is 0 and it names no security. Row 0 with a
 * subject is the first data row, so it counts among the lines.
 */
function splitImportMessages(messages: readonly ImportMessage[]) {
  return {
    global: messages.filter(({ row, about }) => row === 0 && !about),
    line: messages.filter(({ row, about }) => row !== 0 || about),
  };
}

interface ImportPreviewProps {
  result: ParseResult;
  fileName: string;
  importer: BrokerImporter | undefined;
}

/** What a file would bring, before anything is written. */
export function ImportPreview({ result, fileName, importer }: ImportPreviewProps) {
  const { t } = useTranslation();
  const { summary, warnings, errors, kind, meta } = result;
  const isSnapshot = kind === "positions_snapshot";
  // The warnings tile counts only those of the lines. The ones on the whole file are shown in full
  // but not counted.
  const { global: about, line: ofLines } = splitImportMessages(warnings);
  // Rows left out are listed unfolded, as their content will be lacking. Caveats start folded.
  const leftOut = ofLines.filter(({ isLeftOut }) => isLeftOut);
  const caveats = ofLines.filter(({ isLeftOut }) => !isLeftOut);
  const { from, to } = summary.dateRange;
  // The most frequent type comes first. Types with equal counts keep their order, as the sort is
  // stable.
  const types = Object.entries(summary.types).sort(([, a], [, b]) => b - a);

  return (
    <section className="space-y-4" data-testid="import-preview">
      <header className="flex flex-wrap items-center gap-2">
        <FileSpreadsheet aria-hidden size={18} className="shrink-0 text-muted" />
        <span className="min-w-0 truncate font-medium">{fileName}</span>
        {importer && (
          <Badge
            variant="green"
            title={t(`${TEXTS}.preview.parserApplied`, { parser: importerLabel(importer) })}
          >
            <CircleCheck aria-hidden size={12} />
            {importerLabel(importer)}
          </Badge>
        )}
        {meta?.format === "detailed" && (
          <Badge variant="green" title={t(`${TEXTS}.preview.formatDetailedTooltip`)}>
            {t(`${TEXTS}.preview.formatDetailed`)}
          </Badge>
        )}
        {meta?.format === "standard" && (
          <Badge title={t(`${TEXTS}.preview.formatStandardTooltip`)}>
            <Info aria-hidden size={12} />
            {t(`${TEXTS}.preview.formatStandard`)}
          </Badge>
        )}
      </header>
      {isSnapshot && (
        <Notice tone="warning" title={t(`${TEXTS}.snapshot.title`)}>
          <div className="mt-1 space-y-1">
            {["intro", "whatWorks", "whatDoesntWork"].map((name) => (
              <p key={name}>
                <RichText i18nKey={`${TEXTS}.snapshot.${name}`} tags={{ 0: bold, 1: bold }} />
              </p>
            ))}
            <p className="text-sm text-muted">{t(`${TEXTS}.snapshot.tip`)}</p>
          </div>
        </Notice>
      )}
      <dl className="grid grid-cols-2 gap-2 md:grid-cols-4">
        <ImportStatTile label={t(`${TEXTS}.stats.rowsRead`)} value={summary.totalRows} />
        <ImportStatTile
          label={t(`${TEXTS}.stats.${isSnapshot ? "positionsParsed" : "transactionsParsed"}`)}
          value={importableCount(result)}
          tone="text-gain"
        />
        <ImportStatTile
          label={t(`${TEXTS}.stats.warnings`)}
          value={ofLines.length}
          tone={ofLines.length > 0 ? "text-warning" : undefined}
        />
        <ImportStatTile
          label={t(`${TEXTS}.stats.errors`)}
          value={errors.length}
          tone={errors.length > 0 ? "text-loss" : undefined}
        />
      </dl>
      {from && to && (
        <p className="text-sm text-muted">
          {t(`${TEXTS}.preview.dateRange`)} {from.slice(0, 10)} → {to.slice(0, 10)}
        </p>
      )}
      {types.length > 0 && (
        <div className="flex flex-wrap items-center gap-2 text-sm">
          <span className="text-muted">{t(`${TEXTS}.preview.detailByType`)}</span>
          {types.map(([type, count]) => (
            <Badge key={type}>
              <b>{formatQuantity(count)}</b>{" "}
              {t(`transactions.type.${type}`, { defaultValue: type })}
            </Badge>
          ))}
        </div>
      )}
      {about.map(({ reason }) => (
        <Notice key={reason}>{reason}</Notice>
      ))}
      {leftOut.length > 0 && (
        <details open className="rounded-lg border border-warning/40 px-4">
          <summary className="py-3 text-sm text-warning">
            {t(`${TEXTS}.warnings.leftOut`, { count: leftOut.length })}
          </summary>
          <MessageList messages={leftOut} max={MAX_WARNINGS} moreKey="andMore" />
          {leftOut.some(({ about, isMissed }) => about && isMissed) && (
            <p className="pb-3 text-sm">{t(`${TEXTS}.warnings.askedLater`)}</p>
          )}
        </details>
      )}
      {caveats.length > 0 && (
        <details className="rounded-lg border border-border px-4">
          <summary className="py-3 text-sm text-warning">
            {t(`${TEXTS}.warnings.lineSummary`, { count: caveats.length })}
          </summary>
          <MessageList messages={caveats} max={MAX_WARNINGS} moreKey="andMore" />
        </details>
      )}
      {errors.length > 0 && (
        <details open className="rounded-lg border border-loss/40 px-4">
          <summary className="py-3 text-sm text-loss">
            <RichText i18nKey={`${TEXTS}.errors.summary`} count={errors.length} />
          </summary>
          <MessageList messages={errors} max={MAX_ERRORS} moreKey="andMoreOther" />
        </details>
      )}
    </section>
  );
}

interface ImportStatTileProps {
  label: string;
  value: number;
  /**
   * Undefined is allowed explicitly, because the callers pass it when a count is 0. The default
   * colour applies then.
   */
  tone?: string | undefined;
}

function ImportStatTile({ label, value, tone = "text-text" }: ImportStatTileProps) {
  return (
    <div className="rounded-lg border border-border bg-raised px-3 py-2">
      <dt className="text-xs text-muted">{label}</dt>
      <dd className={`text-lg font-semibold tabular-nums ${tone}`}>{formatQuantity(value)}</dd>
    </div>
  );
}

interface MessageListProps {
  messages: readonly ImportMessage[];
  max: number;
  /**
   * Rows and errors have different wordings for what was cut off, so the caller picks the key.
   */
  moreKey: "andMore" | "andMoreOther";
}

const NAMED_LINES = 5;

/** The security of a row that nobody could read, and its day. */
function subjectOf({ about }: ImportMessage): string {
  // No subject means no prefix, and the text is then the reason alone.
  if (!about) return "";
  // The first one present wins: name, then ticker, then ISIN. An empty name is still taken here,
  // and is then left out of the text.
  const name = about.instrumentName ?? about.ticker ?? about.isin;
  // The empty last element makes the result end in a separator, ready for the reason to follow:
  // name · day · reason. Without a name it begins with the day.
  return [...(name ? [name] : []), formatDate(about.date.slice(0, 10)), ""].join(" · ");
}

/** Each reason once, with the lines that it holds for. The header is the file's first line. */
function MessageList({ messages, max, moreKey }: MessageListProps) {
  const { t } = useTranslation();
  // Keyed by the full text, subject included, so the same reason for two securities stays apart.
  // The map keeps the order in which the texts first appear.
  const linesOf = new Map<string, number[]>();
  for (const message of messages) {
    const text = subjectOf(message) + message.reason;
    const lines = linesOf.get(text);
    if (lines) lines.push(message.row + 2);
    else linesOf.set(text, [message.row + 2]);
  }
  // Counts texts, not messages: 53 different texts with a limit of 50 leave 3 hidden. It is
  // negative for a short list, hence the test for more than 0 below.
  const hidden = linesOf.size - max;
  const labelOf = (lines: readonly number[]) => {
    if (lines.length === 1) return t(`${TEXTS}.warnings.lineLabel`, { line: lines[0] });
    // A reason that holds for seven lines names the first five and an ellipsis, and the count
    // gives all seven.
    const named = lines.slice(0, NAMED_LINES).join(", ") + (lines.length > NAMED_LINES ? "…" : "");
    return t(`${TEXTS}.warnings.linesLabel`, { count: lines.length, lines: named });
  };
  return (
    <ul className="max-h-60 space-y-1 overflow-y-auto pb-3 text-sm text-muted">
      {[...linesOf].slice(0, max).map(([text, lines]) => (
        <li key={text}>
          {labelOf(lines)} · {text}
        </li>
      ))}
      {hidden > 0 && <li>{t(`${TEXTS}.warnings.${moreKey}`, { count: hidden })}</li>}
    </ul>
  );
}
