import { fieldsOf, listOf, textOf } from "../../src/core/market/serviceValues";
import { type FiledLine, quarterEnd } from "../filings/holdings";
import { readXmlRows } from "../xml";

/** Until then the form gave values in thousands of dollars. */
const WHOLE_DOLLARS_SINCE = "2023-01-03";

interface Submission {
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

interface FiledForm {
  lines: FiledLine[];
  /** An amendment that only adds lines to the form before it. */
  isAddition: boolean;
}

/** The whole text of a submission: its cover and its table, both in XML. Null when it can't be read. */
export function readFiledForm(text: string, filedOn: string): FiledForm | null {
  const unitUsd = filedOn < WHOLE_DOLLARS_SINCE ? 1000 : 1;
  const { rows, cover } = readXmlRows(text, "infoTable");
  const lines: FiledLine[] = [];
  for (const row of rows) {
    const cusip = (row.get("cusip") ?? "").toUpperCase();
    const value = countOf(row.get("value"));
    const quantity = countOf(row.get("sshprnamt"));
    if (!cusip || value === null || quantity === null) return null;
    lines.push({
      cusip: cusip.padStart(9, "0"), // spreadsheets cut the zeros at its start
      issuer: row.get("nameofissuer") || cusip,
      titleOfClass: row.get("titleofclass") ?? "",
      option: row.get("putcall") || null,
      valueUsd: value * unitUsd,
      quantity,
      quantityType: (row.get("sshprnamttype") ?? "").toUpperCase(),
    });
  }
  // A firm may have sold everything, and then says so on the cover.
  if (lines.length === 0 && countOf(cover.get("tableentrytotal")) !== 0) return null;
  return { lines, isAddition: /new holdings/i.test(cover.get("amendmenttype") ?? "") };
}

function countOf(text = ""): number | null {
  const figure = text.replaceAll(",", "");
  return /^\d+(\.\d+)?$/.test(figure) ? Number(figure) : null;
}
