/*
 * Renders one PDF of a year with many wide rows, then reads the printed strings back out of its
 * bytes. The tests check that figures stay whole, rows stay on one page, and the names and tax
 * rates are printed. saveFile is mocked, so the blob is taken from its last call.
 */
import { beforeAll, describe, expect, it, vi } from "vitest";
import type { Account } from "../../core/accounts/records";
import { saveFile } from "../../core/files/saveFile";
import { buy, sell } from "../../testing/entries";
import { taxSummaryPdf } from "./summaryPdf";

vi.mock("../../core/files/saveFile", () => ({ saveFile: vi.fn(async () => ({ kind: "saved" })) }));

describe("a year of many large sales", () => {
  const label = "Compte-titres ouvert avec mes parents chez Interactive Brokers en 2019";
  const account = { id: "cto", type: "cto", label, ownerId: "b" } as Account;
  const entry = { accountId: "cto", brokerReference: "0b54c1f2-77a1-4c0e-9d55-0f2b9d9e7e10" };
  // Forty times 2500 sells exactly the 100 000 shares bought. At 20 euros each a row costs 50
  // 000,00, and the proceeds add up to 49 382 715,60.
  const sales = Array.from({ length: 40 }, () =>
    sell(2500, 1234567.89, { ...entry, date: "2025-03-31" }),
  );
  let pages: string[][];

  beforeAll(async () => {
    const entries = [buy(100000, 2000000, { ...entry, date: "2020-01-02" }), ...sales];
    const owner = { ownerId: "b", ownerLabel: "Marie-Antoinette de la Tour du Pin Chambly" };
    const holders = [{ id: "b", nom: "b", createdAt: "" }];
    await taxSummaryPdf(entries, [account], {
      year: 2025,
      accountId: "cto",
      titulaires: holders,
      ...owner,
    });
    const [file] = vi.mocked(saveFile).mock.lastCall ?? [];
    const bytes = Buffer.from(await (file as Blob).arrayBuffer()).toString("latin1");
    // Each page's content ends with "endstream", and each printed string stands as "(text) Tj". A
    // cell that was broken shows up as several strings, and streams without text are dropped.
    pages = bytes
      .split("endstream")
      .map((page) => [...page.matchAll(/\((.*?)\) Tj/g)].map(([, text = ""]) => text))
      .filter((texts) => texts.length > 0);
  });

  it("breaks no figure, day or quantity", () => {
    const texts = pages.flat();
    for (const whole of ["31/03/2025", "2 500", "1 234 567,89", "50 000,00", "49 382 715,60"]) {
      expect(texts).toContain(whole);
    }
  });

  it("keeps each row on one page", () => {
    expect(pages.length).toBeGreaterThan(1);
    for (const texts of pages) {
      const rows = texts.filter((text) => text === "31/03/2025").length;
      expect(texts.filter((text) => text.endsWith("2019"))).toHaveLength(
        rows + Number(texts === pages[0]), // the header names the account too
      );
    }
  });

  it("tells the flat tax of the year, which isn't one for gains and dividends", () => {
    const end = (pages.at(-1) ?? []).join(" ");
    expect(end).toContain("PFU 31,4 % sur les plus-values, 30 % sur les dividendes");
  });

  it("names the holder and the account in full", () => {
    // The first string is the title; the two after it are the wrapped line of holder and account.
    const header = (pages[0] ?? []).slice(1, 3).join(" ");
    expect(header).toContain("Marie-Antoinette de la Tour du Pin Chambly");
    expect(header).toContain(label);
  });
});
