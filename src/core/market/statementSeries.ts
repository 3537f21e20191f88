import { fieldsOf, listOf, numberOf, textOf } from "./serviceValues";

/** The figures that a company published for the period that ended on one day. */
export interface PublishedRow {
  date: string;
  currency: string | null;
  figures: Record<string, number>;
}

/**
 * "annualTotalRevenue" and "quarterlyTotalRevenue" both become `TotalRevenue`.
 * Rows come in the order in which the service first names their day.
 */
export function mapTimeseries(answer: unknown, series: readonly string[]): PublishedRow[] {
  const rows = new Map<string, PublishedRow>();
  for (const item of listOf(fieldsOf(fieldsOf(answer).timeseries).result)) {
    const name = textOf(listOf(fieldsOf(fieldsOf(item).meta).type)[0]);
    if (!name || !series.includes(name)) continue;
    for (const entry of listOf(fieldsOf(item)[name])) {
      const date = textOf(fieldsOf(entry).asOfDate);
      const value = numberOf(fieldsOf(entry).reportedValue);
      if (!date || value === null) continue;
      const currency = textOf(fieldsOf(entry).currencyCode);
      const row = rows.get(date) ?? { date, currency, figures: {} };
      row.figures[name.replace(/^(annual|quarterly)/, "")] = value;
      rows.set(date, row);
    }
  }
  return [...rows.values()];
}

export function newestFirst(rows: readonly PublishedRow[]): PublishedRow[] {
  return rows.toSorted((a, b) => (a.date < b.date ? 1 : -1));
}
