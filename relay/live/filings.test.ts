/*
 * Runs the live filing routes against a small HTTP server on this machine, which answers for both
 * the register of filings and the register of tickers. Each test fills the shared `outside`
 * object, starts a relay and asks a route; the server looks into `outside` at every request, so a
 * test can change the answers halfway. Relays started within one test share the archive folder but
 * have their own memory cache, which imitates a restart.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { InvestorFiling, InvestorPerformance } from "../../src/core/market/investorRecords";
import type { PriceHistoryPoint, StockSplit } from "../../src/core/market/records";
import { HttpError } from "../router";
import { liveFilingRoutes } from "./filings";
import { readFiledForm } from "./filingsForm";
import { createRegisterReader } from "./filingsRegister";
import { createMemoryCache } from "./memoryCache";
import { createIdentifierRegister } from "./openFigi";

/** A local stand-in for the two registers. */
const outside = {
  calls: [] as string[],
  agents: new Set<string | undefined>(),
  texts: {} as Record<string, string>,
  tickers: {} as Record<string, string>,
  splits: {} as Record<string, StockSplit[]>,
  isLimited: false,
};

let server: Server;
let address = "";
let archiveFolder = "";

beforeEach(async () => {
  Object.assign(outside, {
    calls: [],
    agents: new Set(),
    texts: {},
    tickers: {},
    splits: {},
    isLimited: false,
  });
  // A folder of its own for each test: a filing archived by one would otherwise be read by the
  // next, since the invented accession numbers repeat.
  archiveFolder = mkdtempSync(join(tmpdir(), "kvn-filings-"));
  server = createServer(async (request, response) => {
    const path = request.url ?? "";
    let body = "";
    for await (const chunk of request) body += chunk;
    outside.calls.push(path);
    if (path === "/identifiers") {
      const jobs = JSON.parse(body) as { idValue: string }[];
      // One answer for each job, in the same order, as the answers carry no code by which to match
      // them. A code without a ticker gets a warning in its place.
      const answers = jobs.map(({ idValue }) => {
        const ticker = outside.tickers[idValue];
        return ticker ? { data: [{ ticker, marketSector: "Equity" }] } : { warning: "none" };
      });
      response.writeHead(outside.isLimited ? 429 : 200).end(JSON.stringify(answers));
      return;
    }
    outside.agents.add(request.headers["user-agent"]);
    const text = outside.texts[path];
    response.writeHead(text === undefined ? 404 : 200).end(text);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterEach(() => {
  server.close();
  server.closeAllConnections();
  rmSync(archiveFolder, { recursive: true, force: true });
});

/** A relay that has just been started. */
function startRelay(readPrices: (ticker: string) => Promise<PriceHistoryPoint[]> = async () => []) {
  // Cache and readers are made anew here, while `archiveFolder` belongs to the running test. The
  // zero removes the wait between two register requests.
  const routes = liveFilingRoutes({
    register: { lists: address, texts: address },
    askIdentifiers: createIdentifierRegister(`${address}/identifiers`),
    readRegister: createRegisterReader("me@home.example", 0),
    archiveFolder,
    remember: createMemoryCache(),
    readSplits: async (ticker) => outside.splits[ticker] ?? [],
    readPrices,
  });
  const ask = async <Answer>(route: string, query = {}, id = "berkshire") => {
    const request = { params: { id }, query: new URLSearchParams(query) };
    return (await routes[`GET /investors/:id${route}`]?.(request as never)) as Answer;
  };
  return {
    filing: (query = {}, id?: string) => ask<InvestorFiling>("", query, id),
    performance: () => ask<InvestorPerformance>("/performance", { benchmark: "sp500" }),
  };
}

interface Sent {
  form?: string;
  filedOn: string;
  reportDate: string;
  lines: string;
  cover?: string;
}

/** Newest first, as the register lists them. */
function register(sent: Sent[], name = "BERKSHIRE HATHAWAY INC", cik = 1067983): void {
  // The first entry gets 0001067983-26-000100, the next 0001067983-26-000099. The index reader
  // skips numbers that don't have ten, two and six digits, so `cik` must have seven here.
  const accession = (index: number) => `000${cik}-26-${String(100 - index).padStart(6, "0")}`;
  const recent = {
    accessionNumber: sent.map((_, index) => accession(index)),
    filingDate: sent.map(({ filedOn }) => filedOn),
    reportDate: sent.map(({ reportDate }) => reportDate),
    form: sent.map(({ form = "13F-HR" }) => form),
  };
  outside.texts[`/submissions/CIK000${cik}.json`] = JSON.stringify({ name, filings: { recent } });
  sent.forEach(({ lines, cover = "" }, index) => {
    const number = accession(index);
    const folder = `/Archives/edgar/data/${cik}/${number.replaceAll("-", "")}`;
    outside.texts[`${folder}/${number}.txt`] = submission(lines, cover);
  });
}

/**
 * Cover and table are separate XML documents in one text, one with plain tags and one with the
 * prefix `ns1:`, so the reader has to cope with both. The type stays 13F-HR for amendments too;
 * what they do is read from the cover.
 */
const submission = (lines: string, cover = "") => `<SEC-DOCUMENT>
<DOCUMENT><TYPE>13F-HR<TEXT><XML>
<edgarSubmission xmlns="http://www.sec.gov/edgar/thirteenffiler">${cover}</edgarSubmission>
</XML></TEXT></DOCUMENT>
<DOCUMENT><TYPE>INFORMATION TABLE<TEXT><XML>
<ns1:informationTable xmlns:ns1="http://www.sec.gov/edgar/document/thirteenf/informationtable">
${lines}</ns1:informationTable>
</XML></TEXT></DOCUMENT>`;

/**
 * The issuer holds an ampersand written in two ways, by name and by number, to show that both are
 * decoded. `more` takes further tags such as an option's, and `type` tells shares (SH) from a
 * principal amount (PRN).
 */
const row = (cusip: string, value: number, shares: number, more = "", type = "SH") => `
<ns1:infoTable>
  <ns1:nameOfIssuer>AT&amp;T &#38; CO</ns1:nameOfIssuer>
  <ns1:titleOfClass>COM</ns1:titleOfClass>
  <ns1:cusip>${cusip}</ns1:cusip>
  <ns1:value>${value}</ns1:value>
  <ns1:shrsOrPrnAmt>
    <ns1:sshPrnamt>${shares}</ns1:sshPrnamt><ns1:sshPrnamtType>${type}</ns1:sshPrnamtType>
  </ns1:shrsOrPrnAmt>
  ${more}
  <ns1:investmentDiscretion>SOLE</ns1:investmentDiscretion>
</ns1:infoTable>`;

const amendment = (type: string) => `<amendmentType>${type}</amendmentType>`;

// The index is read from its end, so the form's 500, 300 and 200 come before the amendment's 100.
// The option's 300 stays out of the total, which leaves 800. Form 4 is passed over, and `37833100`
// regains its leading zero and so meets the 400 of the quarter before.
test("reads the latest filing beside the one before, with what was added later", async () => {
  outside.tickers = { "037833100": "AAPL", "084670702": "BRK/B", G1151C101: "ACN" };
  register([
    { form: "4", filedOn: "2026-12-01", reportDate: "2026-11-30", lines: "" },
    {
      form: "13F-HR/A",
      filedOn: "2026-11-20",
      reportDate: "2026-09-30",
      cover: amendment("NEW HOLDINGS"),
      lines: row("G1151C101", 100, 1),
    },
    {
      filedOn: "2026-11-14",
      reportDate: "2026-09-30",
      lines:
        row("37833100", 500, 5) +
        row("084670702", 300, 3, "<ns1:putCall>Put</ns1:putCall>") +
        row("000000AA0", 200, 150, "", "PRN"),
    },
    { filedOn: "2026-08-14", reportDate: "2026-06-30", lines: row("037833100", 400, 4) },
  ]);
  const filing = await startRelay().filing();
  expect(filing).toMatchObject({
    periode: "2026-09-30",
    periodes: ["2026-09-30", "2026-06-30"],
    deposeLe: "2026-11-14",
    totalActions: 800,
    nbOptions: 1,
  });
  const rows = filing.positions.map(({ ticker, option, typeQuantite, valeur, statut }) => {
    return [ticker, option, typeQuantite, valeur, statut];
  });
  expect(rows).toEqual([
    ["AAPL", null, "SH", 500, "renforcee"],
    ["BRK-B", "Put", "SH", 300, "nouvelle"],
    [null, null, "PRN", 200, "nouvelle"],
    ["ACN", null, "SH", 100, "nouvelle"],
  ]);
  expect(filing.positions[0]?.nom).toBe("AT&T & CO");
  expect(filing.codesIncomplets).toBeUndefined();
  expect([...outside.agents]).toEqual(["Kestrovane me@home.example"]);
});

// All these forms date from after 2023, so the reader takes 250 as it stands; for 1000 shares that
// is 25 cents each, against 240 dollars a quarter earlier, and it becomes 250,000. The amendment's
// 2 is scaled along with its form, to 2000, while June's 3 for 10 shares stays 3.
test("a firm that still files thousands of dollars is read in dollars, as the quarter before", async () => {
  register([
    {
      form: "13F-HR/A",
      filedOn: "2026-11-20",
      reportDate: "2026-09-30",
      cover: amendment("NEW HOLDINGS"),
      lines: row("G1151C101", 2, 10),
    },
    {
      filedOn: "2026-11-14",
      reportDate: "2026-09-30",
      lines: row("037833100", 250, 1000) + row("000000AA0", 90, 100_000, "", "PRN"),
    },
    {
      form: "13F-HR/A",
      filedOn: "2026-08-20",
      reportDate: "2026-06-30",
      cover: amendment("NEW HOLDINGS"),
      lines: row("G1151C101", 3, 10), // a warrant may cost 30 cents
    },
    { filedOn: "2026-08-14", reportDate: "2026-06-30", lines: row("037833100", 240_000, 1000) },
  ]);
  const { positions, totalActions } = await startRelay().filing();
  expect(positions.map(({ valeur, valeurPrecedente }) => [valeur, valeurPrecedente])).toEqual([
    [250_000, 240_000],
    [90_000, null],
    [2_000, 3],
  ]);
  expect(totalActions).toBe(342_000);
});

// Three for two turns 101 shares into 151.5, expected as 151, so holding 151 is no change; 100
// become 150, so holding 100 is a sale. The third share has no split, and its step from 100 to 200
// stays a purchase.
test("a split is no purchase, and hides no sale", async () => {
  outside.tickers = { "037833100": "AAPL", "67066G104": "NVDA", G1151C101: "ACN" };
  const split = { date: "2026-08-10", numerator: 3, denominator: 2, direction: "forward" } as const;
  // The split dated 2026-06-30 falls on the last day of the earlier quarter and must not count;
  // applied as well, it would make 227 out of 101.
  outside.splits = { AAPL: [split, { ...split, date: "2026-06-30" }], NVDA: [split] };
  const lines = (...[apple = "", nvidia = "", accenture = ""]: string[]) =>
    apple + nvidia + accenture;
  register([
    {
      filedOn: "2026-11-14",
      reportDate: "2026-09-30",
      lines: lines(
        row("037833100", 1500, 151),
        row("67066G104", 1000, 100),
        row("G1151C101", 900, 200),
      ),
    },
    {
      filedOn: "2026-08-14",
      reportDate: "2026-06-30",
      lines: lines(
        row("037833100", 1515, 101),
        row("67066G104", 1500, 100),
        row("G1151C101", 800, 100),
      ),
    },
  ]);
  const { positions } = await startRelay().filing();
  expect(
    positions.map(({ ticker, statut, quantitePrecedente }) => [ticker, statut, quantitePrecedente]),
  ).toEqual([
    ["AAPL", "inchangee", 151],
    ["NVDA", "allegee", 150],
    ["ACN", "renforcee", 100],
  ]);
});

// Quarters from 2026-06-30 on count under the new number, earlier ones under the old. Of the
// doubles, 8 therefore wins over 7 for June and 6 over 1 for March, and the comparison crosses
// from one number to the other: 8 against 6, then 6 against 5.
test("a firm that goes on under another number has one history, and each quarter once", async () => {
  const quarter = (reportDate: string, shares: number) => ({
    filedOn: reportDate,
    reportDate,
    lines: row("037833100", shares * 100, shares),
  });
  const before = [quarter("2026-06-30", 7), quarter("2026-03-31", 6), quarter("2025-12-31", 5)];
  const since = [quarter("2026-09-30", 9), quarter("2026-06-30", 8), quarter("2026-03-31", 1)];
  register(before, "Pershing Square Capital Management, L.P.", 1336528);
  register(since, "Pershing Square Inc.", 2026053);
  const relay = startRelay();
  const sharesOn = async (periode: string) => {
    const { positions } = await relay.filing({ periode }, "pershing");
    return positions.map(({ quantite, quantitePrecedente }) => [quantite, quantitePrecedente]);
  };
  const { periodes, sourceUrl } = await relay.filing({}, "pershing");
  expect(periodes).toEqual(["2026-09-30", "2026-06-30", "2026-03-31", "2025-12-31"]);
  expect(sourceUrl).toContain("/data/2026053/");
  expect(await sharesOn("2026-06-30")).toEqual([[8, 6]]);
  expect(await sharesOn("2026-03-31")).toEqual([[6, 5]]);
});

test("what was filed is asked once, and shown with its age when the register is down", async () => {
  const periods = [
    { filedOn: "2026-11-14", reportDate: "2026-09-30", lines: row("037833100", 500, 5) },
    { filedOn: "2026-08-14", reportDate: "2026-06-30", lines: row("037833100", 400, 4) },
  ];
  outside.tickers = { "037833100": "AAPL" };
  register(periods);
  const relay = startRelay();
  await relay.filing();
  await relay.filing({ periode: "2026-09-30" });
  // The first request needs four calls: the index, two texts and one question about tickers. The
  // second is answered from memory.
  expect(outside.calls).toHaveLength(4);

  outside.calls = [];
  // With no texts left the index answers 404. The new relay has an empty cache, so index, lines
  // and tickers come from the archive, and the failed index request is the only call.
  outside.texts = {};
  const later = await startRelay().filing();
  expect(later).toMatchObject({ periode: "2026-09-30", positions: [{ ticker: "AAPL" }] });
  expect(Date.now() - Date.parse(later.registreVuLe ?? "")).toBeLessThan(60_000);
  expect(outside.calls).toEqual(["/submissions/CIK0001067983.json"]);
});

test("says that tickers are missing as long as their register limits the questions", async () => {
  outside.isLimited = true;
  register([{ filedOn: "2026-11-14", reportDate: "2026-09-30", lines: row("037833100", 5, 5) }]);
  const relay = startRelay();
  expect(await relay.filing()).toMatchObject({ codesIncomplets: true });
  expect(await relay.performance()).toMatchObject({ raison: "resolution_incomplete" });
  expect(outside.calls.filter((path) => path === "/identifiers")).toHaveLength(1);
});

test("compares the filed lines with the closes at the end of each quarter", async () => {
  outside.tickers = { "037833100": "AAPL" };
  const ends = ["2025-06-30", "2025-09-30", "2025-12-31", "2026-03-31", "2026-06-30"];
  const lines = row("037833100", 500, 5);
  register(ends.toReversed().map((reportDate) => ({ filedOn: reportDate, reportDate, lines })));
  // Prices double from 1 to 64 along the seven dates. The 32 of 2026-09-29 is dropped, as another
  // close follows in the same month; the first three quarter ends have 1, 2 and 4, hence 100, 200
  // and 400.
  const prices = [...ends, "2026-09-29", "2026-09-30"].map((date, index) => ({
    date,
    prix: 2 ** index,
  }));
  const answer = await startRelay(async () => prices).performance();
  expect(answer).toMatchObject({ mesurable: true, debut: "2025-06-30" });
  expect(answer.points?.slice(0, 3).map(({ indice }) => indice)).toEqual([100, 200, 400]);
});

test("leaves out a share whose history can't be read, and says how much is covered", async () => {
  outside.tickers = { "037833100": "AAPL", "023135106": "AMZN" };
  const ends = ["2025-06-30", "2025-09-30", "2025-12-31", "2026-03-31", "2026-06-30"];
  const lines = row("037833100", 90, 5) + row("023135106", 10, 5);
  register(ends.toReversed().map((reportDate) => ({ filedOn: reportDate, reportDate, lines })));
  const prices = [...ends, "2026-09-30"].map((date) => ({ date, prix: 1 }));
  const without = (missing: string) =>
    startRelay(async (ticker) => {
      if (ticker === missing) throw new Error("down");
      return prices;
    });
  // The filed values are 90 and 10, so losing the second leaves 0.9 covered. Losing the first
  // leaves 0.1, and then no measure is given.
  const covered = { mesurable: true, couvertureMin: 0.9, couvertureMax: 0.9 };
  expect(await without("AMZN").performance()).toMatchObject(covered);
  const later = { mesurable: false, raison: "resolution_incomplete" };
  expect(await without("AAPL").performance()).toEqual(later);
});

// The index is found under the right number but its name lacks the expected word, so it is
// refused. Nothing was archived before, so the failure reaches the caller.
test("never shows the filings of another firm", async () => {
  register([{ filedOn: "2026-11-14", reportDate: "2026-09-30", lines: "" }], "SOMEBODY ELSE LLC");
  await expect(startRelay().filing()).rejects.toBeInstanceOf(HttpError);
});

// The filing date decides, not the quarter: 7 filed on 2022-11-14 means 7000 dollars, and from
// 2023-01-03 on it means 7.
test.each([
  { name: "thousands of dollars until 2022", filedOn: "2022-11-14", lines: [{ valueUsd: 7000 }] },
  { name: "dollars since", filedOn: "2023-02-14", lines: [{ valueUsd: 7 }] },
])("values are $name", ({ filedOn, lines }) => {
  expect(readFiledForm(submission(row("037833100", 7, 1)), filedOn)).toMatchObject({ lines });
});

// A form without rows is accepted only when its cover states a total of 0; the web page has
// neither. An emptied share count makes the whole form null, rather than dropping one line and
// showing a smaller portfolio.
test("a text that isn't a filing, or lacks a figure, is never an empty portfolio", () => {
  const soldEverything = submission("", "<tableEntryTotal>0</tableEntryTotal>");
  expect(readFiledForm(soldEverything, "2026-11-14")?.lines).toEqual([]);
  const withoutShares = row("037833100", 7, 1).replace(/<ns1:sshPrnamt>1/, "<ns1:sshPrnamt>");
  for (const text of ["<html>Undeclared tool</html>", submission(withoutShares)]) {
    expect(readFiledForm(text, "2026-11-14")).toBeNull();
  }
});
