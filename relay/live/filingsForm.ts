import { fieldsOf, listOf, textOf } from "../../src/core/market/serviceValues";
import { decodeEntities } from "../entities";
import { type FiledLine, quarterEnd } from "../filings/holdings";

/** Until then the form gave values in thousands of dollars. */
const WHOLE_DOLLARS_SINCE = "2023-01-03";

export interface Submission {
  /** The register's own number: digits and dashes. */
  accession: string;
  filedOn: string;
}

export interface FiledPeriod {
  /** Last day of the quarter. */
  period: string;
  /** The form, then what was sent in to complete or to replace it. */
  submissions: [Submission, ...Submission[]];
}

export interface FilerIndex {
  name: string;
  /** Newest first. */
  periods: FiledPeriod[];
}

/** The register's list of all that a firm has sent in, newest first, in columns. */
export function readFilerIndex(answer: unknown): FilerIndex | null {
  const { name, filings } = fieldsOf(answer);
  const columns = fieldsOf(fieldsOf(filings).recent);
  const textAt = (column: string, row: number) => textOf(listOf(columns[column])[row]) ?? "";
  const rows = listOf(columns.form).map((form, row) => ({
    form,
    accession: textAt("accessionNumber", row),
    filedOn: textAt("filingDate", row),
    reportDate: textAt("reportDate", row),
  }));
  if (!textOf(name) || rows.length === 0) return null;

  const periods = new Map<string, FiledPeriod>();
  for (const { form, accession, filedOn, reportDate } of rows.reverse()) {
    const isNumbered = /^\d{10}-\d{2}-\d{6}$/.test(accession);
    if (!isNumbered || !isDay(filedOn) || !isDay(reportDate)) continue;
    const period = quarterEnd(reportDate, 0);
    const submission = { accession, filedOn };
    const known = periods.get(period);
    if (form === "13F-HR" && !known) periods.set(period, { period, submissions: [submission] });
    else if (form === "13F-HR" || form === "13F-HR/A") known?.submissions.push(submission);
  }
  return {
    name: textOf(name) ?? "",
    periods: [...periods.values()].sort((a, b) => b.period.localeCompare(a.period)),
  };
}

const isDay = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text);

export interface FiledForm {
  lines: FiledLine[];
  /** An amendment that only adds lines to the form before it. */
  isAddition: boolean;
}

/** The whole text of a submission: its cover and its table, both in XML. Null when it can't be read. */
export function readFiledForm(text: string, filedOn: string): FiledForm | null {
  const unitUsd = filedOn < WHOLE_DOLLARS_SINCE ? 1000 : 1;
  const lines: FiledLine[] = [];
  for (const [, row = ""] of text.matchAll(elementPattern("infoTable", "g"))) {
    const cusip = contentOf(row, "cusip").toUpperCase();
    const value = countOf(row, "value");
    const quantity = countOf(row, "sshPrnamt");
    if (!cusip || value === null || quantity === null) return null;
    lines.push({
      cusip: cusip.padStart(9, "0"), // spreadsheets cut the zeros at its start
      issuer: contentOf(row, "nameOfIssuer") || cusip,
      titleOfClass: contentOf(row, "titleOfClass"),
      option: contentOf(row, "putCall") || null,
      valueUsd: value * unitUsd,
      quantity,
      quantityType: contentOf(row, "sshPrnamtType").toUpperCase(),
    });
  }
  // A firm may have sold everything, and then says so on the cover.
  if (lines.length === 0 && countOf(text, "tableEntryTotal") !== 0) return null;
  return { lines, isAddition: /new holdings/i.test(contentOf(text, "amendmentType")) };
}

/** Each firm's software has its own prefix for the names. */
function elementPattern(name: string, flags = ""): RegExp {
  const tag = `(?:[\\w.-]+:)?${name}`;
  return new RegExp(`<${tag}(?:\\s[^>]*)?>([^]*?)</${tag}\\s*>`, flags);
}

function contentOf(xml: string, name: string): string {
  return decodeEntities(elementPattern(name).exec(xml)?.[1] ?? "").trim();
}

function countOf(xml: string, name: string): number | null {
  const text = contentOf(xml, name).replaceAll(",", "");
  return /^\d+(\.\d+)?$/.test(text) ? Number(text) : null;
}
