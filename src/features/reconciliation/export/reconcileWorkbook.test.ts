/*
 * Exports a small ledger and reads the produced file back, so the checks cover real cells rather
 * than the rows handed to the writer. File names are checked separately.
 */
import { read } from "@e965/xlsx";
import { expect, test, vi } from "vitest";
import { saveFile } from "../../../core/files/saveFile";
import type { ReconciliationEntry, ReconciliationMonth } from "../records";
import { exportReconcileXlsx, reconcileExportFileName, yearsWithSheets } from "./reconcileWorkbook";

// Vitest hoists this above the imports, so the workbook code gets the mock. Nothing is written,
// and the file can be taken from the recorded call.
vi.mock("../../../core/files/saveFile", () => ({ saveFile: vi.fn(async () => ({})) }));

const entry = (label: string, amount: number, fields: Partial<ReconciliationEntry> = {}) => ({
  id: label,
  label,
  amount,
  pointed: false,
  source: "manual" as const,
  ...fields,
});
/**
 * The entries add up to 34.4, so the closing balance is 134.4 and the gap to the bank's 150 is
 * 15.6.
 */
const march: ReconciliationMonth = {
  accountId: "a",
  month: "2024-03",
  openingBalance: 100,
  entries: [
    entry("=1+1", -45.5, { pointed: true, date: "2024-03-05" }),
    entry("Salaire", 200, { source: "template", date: "2024-03-02" }),
    entry("Voiture", -120.1, { source: "loan" }),
  ],
  realBankBalance: 150,
  updatedAt: "",
};

test("a year is a summary and twelve sheets, and a label is never run as a formula", async () => {
  const others = [
    { ...march, accountId: "b", month: "2022-01" },
    { ...march, month: "2023-12" },
  ];
  // Out of order and with another account's year, so sorting and filtering both show in the
  // result.
  const months = [march, ...others];
  expect(yearsWithSheets(months, "a")).toEqual([2023, 2024]);

  await exportReconcileXlsx({ id: "a", label: "Livret" }, months, 2024);
  const [file] = vi.mocked(saveFile).mock.lastCall ?? [];
  const { SheetNames, Sheets } = read(await new Response(file).arrayBuffer());
  expect(SheetNames).toHaveLength(13);
  expect(SheetNames.slice(0, 3)).toEqual(["Synthèse mensuelle", "Janvier", "Février"]);
  const summary = Sheets["Synthèse mensuelle"];
  // Row 4 is March, after the header, January and February.
  const cells = ["A4", "B4", "C4", "D4", "E4", "F4"].map((place) => summary?.[place]?.v);
  expect(cells).toEqual(["Mars 2024", 100, 34.4, 134.4, 150, 15.6]);
  expect(summary?.B5).toBeUndefined();

  const entries = Sheets.Mars;
  // The loan payment has no date and comes first; the others follow by day.
  expect([2, 3, 4].map((row) => entries?.[`B${row}`].v)).toEqual(["Voiture", "Salaire", "=1+1"]);
  expect(entries?.B4).toMatchObject({ t: "s" });
  expect(entries?.B4.f).toBeUndefined();
  expect(Sheets.Avril?.["!ref"]).toBe("A1:E1");
});

test.each([
  ["Livret d'épargne", "pointage_Livret_d_epargne_2024.xlsx"],
  [":::", "pointage_compte_2024.xlsx"],
])("the file of %s is named %s", (label, name) => {
  expect(reconcileExportFileName({ label }, 2024)).toBe(name);
});
