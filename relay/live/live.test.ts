/*
 * Drives the relay's routes against HTTP servers on this machine that play the outside sources.
 * Two servers share one request handler, so the sign-in really crosses from one host to another
 * and back. Before each test the shared `service` state is reset, the servers start, and the
 * routes are built from their addresses, in that order. A test then sets `service.answers` and the
 * switches beside it, calls a handler through `ask`, and checks both the answer and what the
 * handler recorded. Afterwards the real clock returns and the servers stop.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { QuotesAnswer } from "../../src/core/market/records";
import { isBuiltInRate } from "../../src/core/reference/currencies";
import { HttpError, type Routes } from "../router";
import { liveRoutes } from "./routes";

/**
 * Silences the console and records what would have been printed. The spy lives as long as the
 * module, so its calls are cleared before each test; otherwise the count of warnings would run on
 * from one test to the next.
 */
const warned = vi.spyOn(console, "warn").mockReturnValue();

/** A local stand-in for the finance data service: it wants consent, cookies and a crumb. */
const service = {
  calls: [] as string[],
  running: 0,
  mostAtOnce: 0,
  /** How it takes the consent form: sends on, shows a page, or gives no session for it. */
  consent: "redirect" as "redirect" | "page" | "nothing",
  isLimited: false,
  /** Which programs it turns away, by the name that they give. */
  refusedNames: /Chrome/,
  refusalStatus: 429,
  refusals: 0,
  /** Answers by path, beside signing in. */
  answers: {} as Record<string, (url: URL, body?: unknown) => unknown>,
};

/**
 * Servers that still have to be stopped. The two addresses below are module variables because
 * `handle` reads them at the time of a request, when both servers are known.
 */
let servers: Server[] = [];
let site = "";
let consent = "";

const AGREED = "A1=agreed; Max-Age=3600";
/**
 * The token is escaped as HTML: `a&#x2F;b` stands for `a/b`. A client that copies the attribute as
 * it is written would send the wrong token and get a 400.
 */
const CONSENT_PAGE =
  '<form method="post"><input type="hidden" name="csrfToken" value="a&#x2F;b"></form>';

/**
 * Answers for both servers. The order matters: a call is recorded, then the program's name is
 * checked, then come the sign-in paths, then the crumb, and last the answers that a test has set.
 */
async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const url = new URL(request.url ?? "/", `http://${request.headers.host}`);
  const cookies = request.headers.cookie ?? "";
  const send = (status: number, body: string, headers: Record<string, string> = {}) => {
    response.writeHead(status, headers);
    response.end(body);
  };
  // An empty cookie spreads to nothing, so the redirect then carries no `set-cookie` header at
  // all.
  const goTo = (location: string, cookie = "") =>
    send(302, "", { location, ...(cookie && { "set-cookie": cookie }) });
  // Recorded before any refusal, so refused calls count too. The query is left out, which lets
  // tests compare plain strings such as `GET /cookie`.
  service.calls.push(`${request.method} ${url.pathname}`);
  if (service.refusedNames.test(request.headers["user-agent"] ?? "")) {
    service.refusals += 1;
    return send(service.refusalStatus, "Too Many Requests");
  }

  switch (url.pathname) {
    case "/quote/AAPL":
      // The header of 40,000 characters is larger than the 16 KiB that Node accepts by default, so
      // a client that keeps that limit fails on this page.
      if (cookies.includes("A1=agreed"))
        return send(200, "<html></html>", { "x-long": "x".repeat(40_000) });
      // Without the cookie the visitor is sent to the other server, whose port makes it a
      // different host.
      return goTo(`${consent}/consent`);
    case "/consent":
      return goTo("/v2/collectConsent?sessionId=7", "session=7; Path=/; HttpOnly");
    case "/v2/collectConsent": {
      if (request.method === "GET") return send(200, CONSENT_PAGE);
      let form = "";
      for await (const chunk of request) form += chunk;
      // Wants the decoded token, encoded anew for a form (`a/b` becomes `a%2Fb`), with the
      // agreement right behind it. Further fields may follow, as only the start is compared.
      const isComplete = form.startsWith("csrfToken=a%2Fb&agree=agree");
      // The session cookie from `/consent` must come back as well, so a client that drops cookies
      // between redirects gets no further.
      if (!isComplete || !cookies.includes("session=7")) return send(400, "");
      if (service.consent === "redirect") return goTo("/copyConsent");
      // Both remaining modes answer 200 with the same page; they differ only in whether the agreed
      // cookie comes with it.
      const isGiven = service.consent === "page";
      return send(200, "<html></html>", isGiven ? { "set-cookie": AGREED } : {});
    }
    case "/copyConsent":
      // The cookie is set by the host that took the form, while the redirect leads back to the
      // site, so the client must carry it from one host to the other.
      return goTo(`${site}/quote/AAPL`, AGREED);
    case "/cookie":
      // The cookie comes with a 404: a client that looks at the status first would miss it.
      return send(404, "", { "set-cookie": AGREED });
    // The crumb needs the agreed cookie. `isLimited` refuses it even then, which blocks signing in
    // without touching the paths that need no crumb.
    case "/v1/test/getcrumb":
      return cookies.includes("A1=agreed") && !service.isLimited
        ? send(200, "c1")
        : send(429, "Too Many Requests");
  }

  // The first path that matches wins, in the order in which a test has set them. A longer path
  // must therefore be set before a shorter one that it begins with.
  const answer = Object.entries(service.answers).find(([path]) => url.pathname.startsWith(path));
  // Quotes and statements need the crumb; the history under `/v8/` and the search under `/v1/`
  // don't.
  const needsCrumb = /^\/(v7|v10|ws)\//.test(url.pathname);
  if (needsCrumb && url.searchParams.get("crumb") !== "c1") return send(401, "{}");
  if (!answer) return send(404, "{}");
  // Each request is held for 5 ms while it is counted. Without the wait, requests sent together
  // could finish one by one and `mostAtOnce` would stay at 1.
  service.running += 1;
  service.mostAtOnce = Math.max(service.mostAtOnce, service.running);
  await new Promise((resolve) => setTimeout(resolve, 5));
  service.running -= 1;
  let sent = "";
  if (request.method === "POST") for await (const chunk of request) sent += chunk;
  // A body is parsed only if there is one; an empty string is passed on as it is, since
  // `JSON.parse` would throw on it.
  const body = await answer[1](url, sent && JSON.parse(sent));
  // A test returns an `HttpError` rather than throwing it to have the source fail with that status
  // and those headers.
  if (body instanceof HttpError) return send(body.status, "", body.headers);
  // Text goes out unchanged, which the tables of rates need; anything else is sent as JSON.
  send(200, typeof body === "string" ? body : JSON.stringify(body));
}

async function listen(): Promise<string> {
  const server = createServer(handle);
  // Port 0 lets the system choose a free port. The address can be read only once the server
  // listens, hence the wait.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  servers.push(server);
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * `close` alone would leave connections in use open, and a request that hangs would hold the
 * server. The list is emptied so that a test may stop the servers itself and the cleanup after it
 * finds nothing to do.
 */
function stopServers(): void {
  for (const server of servers) {
    server.close();
    server.closeAllConnections();
  }
  servers = [];
}

let routes: Routes;

beforeEach(async () => {
  // Changes the object in place, because `handle` refers to this very object.
  Object.assign(service, {
    calls: [],
    mostAtOnce: 0,
    answers: {},
    consent: "redirect",
    isLimited: false,
    refusedNames: /Chrome/,
    refusalStatus: 429,
    refusals: 0,
  });
  warned.mockClear();
  site = await listen();
  consent = await listen();
  // Comes last, as it builds the routes from the two addresses.
  openRelay(5_000);
});

/**
 * Points every source at the local servers. The consent host is given with its port, the one thing
 * that tells the two servers apart. A test may call this again to replace the routes with ones
 * that have another time limit.
 */
function openRelay(timeoutMs: number): void {
  routes = liveRoutes({
    hosts: {
      api: site,
      site,
      consentHost: new URL(consent).host,
      cookie: `${site}/cookie`,
      domain: "127.0.0.1",
    },
    identifierRegister: `${site}/register`,
    filingRegister: { lists: site, texts: site },
    rateRegisters: { fred: `${site}/fred`, bis: `${site}/bis` },
    timeoutMs,
  });
}

afterEach(() => {
  // Done here rather than at the end of a test, so that a test that fails halfway doesn't leave
  // its faked clock to the next.
  vi.useRealTimers();
  stopServers();
});

/**
 * Calls a handler directly by its key, such as `GET /quotes`, without a router. Path parameters
 * are therefore passed separately, and the route is written with its placeholders.
 */
function ask(
  route: string,
  { symbol = "", type = "", query = {}, body = {} } = {},
): Promise<unknown> {
  const handler = routes[route];
  if (!handler) throw new Error(`No route ${route}`);
  const request = {
    params: { symbol, type },
    query: new URLSearchParams(query),
    body,
    headers: {},
    signal: new AbortController().signal,
  };
  return Promise.resolve(handler(request));
}

/**
 * Answers as the quote service does: it gives rows for the symbols it knows and leaves the others
 * out. Of `TTE.PA,UNKNOWN` only the first gets a row.
 */
const quoteRows = (known: Record<string, object>) => (url: URL) => ({
  quoteResponse: {
    result: (url.searchParams.get("symbols") ?? "")
      .split(",")
      .filter((symbol) => known[symbol])
      .map((symbol) => ({ symbol, ...known[symbol] })),
  },
});

test("quotes come through the consent page, which is passed once", async () => {
  service.answers["/v7/finance/quote"] = quoteRows({
    "TTE.PA": { regularMarketPrice: 60.5, currency: "EUR" },
    "USDEUR=X": { regularMarketPrice: 0.91 },
  });
  const query = { tickers: "TTE.PA,UNKNOWN" };
  const answer = await ask("GET /quotes", { query });
  expect(answer).toMatchObject({
    quotes: { "TTE.PA": { prix: 60.5, devise: "EUR" } },
    fxRates: { USD: 0.91, EUR: 1 },
  });
  await ask("GET /quotes", { query });
  // Two requests for quotes, yet one form sent: the session of the first serves the second.
  expect(service.calls.filter((call) => call === "POST /v2/collectConsent")).toHaveLength(1);
  // A ticker without a row is missing from the answer; it doesn't make the request fail.
  expect(await ask("GET /quotes", { query: { tickers: "UNKNOWN" } })).toMatchObject({ quotes: {} });
});

// The separate cookie address is a second way to a session, expected only when the form has
// brought no cookie.
test.each([
  { consent: "page" as const, isCookieAsked: false },
  { consent: "nothing" as const, isCookieAsked: true },
])("a consent form that is answered with a $consent: there is a session", async (given) => {
  service.consent = given.consent;
  service.answers["/v7/"] = quoteRows({ "USDEUR=X": { regularMarketPrice: 0.91 } });
  expect(await ask("GET /quotes/fx")).toMatchObject({ USD: 0.91 });
  expect(service.calls.includes("GET /cookie")).toBe(given.isCookieAsked);
});

test.each([
  ["whole browsers", /Chrome/, 429],
  ["all but whole browsers", /^Mozilla\/5.0$/, 429],
  ["all but whole browsers", /^Mozilla\/5.0$/, 403],
])(
  "a service that refuses %s (%s, %i) gets the right name from then on",
  async (_, names, status) => {
    // The patterns exclude each other: one refuses names that contain `Chrome`, the other the bare
    // `Mozilla/5.0` and nothing longer. A relay with one fixed name would fail one of the cases.
    Object.assign(service, { refusedNames: names, refusalStatus: status });
    service.answers["/v7/"] = quoteRows({ "TTE.PA": { regularMarketPrice: 60 } });
    service.answers["/v8/"] = () => ({ chart: { result: [] } });
    const answer = await ask("GET /quotes", { query: { tickers: "TTE.PA" } });
    expect(answer).toMatchObject({ quotes: { "TTE.PA": { prix: 60 } } });
    // The first request may be refused while the name is being found. Counting starts afresh here,
    // and the second request goes to another path, so the name must hold for the service as a
    // whole.
    service.refusals = 0;
    await ask("GET /quotes/history/:symbol", { symbol: "TTE.PA" });
    expect(service.refusals).toBe(0);
  },
);

test("a service that limits requests is left alone for a while, then asked again", async () => {
  // Only `Date` is faked. The sockets and the 5 ms wait in `handle` need real timers, and the
  // faked clock stands still until it is set.
  vi.useFakeTimers({ toFake: ["Date"] });
  service.isLimited = true;
  service.answers["/v7/"] = quoteRows({ "USDEUR=X": { regularMarketPrice: 0.91 } });
  await expect(ask("GET /quotes/fx")).rejects.toThrow("refuse l'accès");
  service.answers["/v8/"] = () => new HttpError(429, "", { "retry-after": "20" });
  const history = (symbol: string) => ask("GET /quotes/history/:symbol", { symbol });
  await expect(history("A")).rejects.toMatchObject({ status: 429 });

  service.calls = [];
  vi.setSystemTime(Date.now() + 5_000);
  await expect(ask("GET /quotes/fx")).rejects.toThrow("refuse l'accès");
  // Of the 20 seconds asked for, 5 have passed, so 15 are left. Another symbol gets the same
  // refusal: the pause holds for the service, not for one symbol.
  await expect(history("B")).rejects.toMatchObject({ headers: { "retry-after": "15" } });
  expect(service.calls).toEqual([]);

  service.isLimited = false;
  // By now 35 seconds have passed since the refusals.
  vi.setSystemTime(Date.now() + 30_000);
  expect(await ask("GET /quotes/fx")).toMatchObject({ USD: 0.91 });
});

test("an answer counts under the name that was asked for, and symbols of no type are none", async () => {
  service.answers["/v7/"] = (url) => {
    const { quoteResponse } = quoteRows({
      "USDEUR=X": { regularMarketPrice: 0.91 },
      "JPY=X": { regularMarketPrice: 150 },
      "GONE.PA": { quoteType: "NONE" },
      "IE0000000099.LU": { quoteType: "NONE" },
      "IE0000000099.F": { quoteType: "MUTUALFUND", regularMarketPrice: 12 },
    })(url);
    // The service may answer under another name for the same pair. A relay that looked rows up by
    // the returned symbol alone would lose `USDEUR=X`, which comes back as `EUR=X`.
    const otherNames: Record<string, string> = { "USDEUR=X": "EUR=X", "JPY=X": "USDJPY=X" };
    const result = quoteResponse.result.map((row) => {
      return { ...row, symbol: otherNames[row.symbol] ?? row.symbol };
    });
    return { quoteResponse: { result } };
  };
  service.answers["/v1/finance/search"] = () => ({ quotes: [] });
  service.answers["/register"] = () => [{ warning: "No identifier found." }];

  const answer = await ask("GET /quotes", { query: { tickers: "JPY=X,GONE.PA" } });
  const { quotes, fxRates } = answer as QuotesAnswer;
  // `toEqual` also proves that `GONE.PA`, whose type is `NONE`, is absent.
  expect(quotes).toEqual({ "JPY=X": expect.objectContaining({ prix: 150 }) });
  expect(fxRates.USD).toBe(0.91);
  // The dollar's rate was read from the service; the pound had no row, so its built-in rate stays
  // and is recognised as such.
  expect(isBuiltInRate("USD", fxRates)).toBe(false);
  expect(isBuiltInRate("GBP", fxRates)).toBe(true);
  // Neither the search nor the register knows this ISIN. What is left is its quote under a market
  // suffix, where `.LU` has no type and is passed over for `.F`.
  const search = await ask("GET /quotes/search", { query: { q: "IE0000000099" } });
  expect(search).toMatchObject({ query: "IE0000000099.F", results: [{ type: "MUTUALFUND" }] });
});

test("the whole history comes day by day", async () => {
  const bars = (...days: string[]) => ({
    timestamp: days.map((day) => Date.parse(`${day}T00:00Z`) / 1000),
    indicators: { quote: [{ close: days.map((_, index) => 0.9 + index / 100) }] },
  });
  // Of a range that it finds too long the service gives a bar for each quarter.
  service.answers["/v8/"] = ({ searchParams }) => {
    // The relay must give both ends of the period. If it names a range instead, it gets the two
    // quarterly bars and the dates below don't match.
    const isByDay = searchParams.has("period1") && searchParams.has("period2");
    const days = isByDay ? ["2020-03-12", "2020-03-13"] : ["2020-01-01", "2020-04-01"];
    return { chart: { result: [bars(...days)] } };
  };
  const query = { period: "max" };
  const answer = await ask("GET /quotes/history/:symbol", { symbol: "USDEUR=X", query });
  expect(answer).toMatchObject({ history: [{ date: "2020-03-12" }, { date: "2020-03-13" }] });
});

test("an unreachable source is told in the answer, and once on the console", async () => {
  stopServers();
  const failure = await ask("GET /quotes", { query: { tickers: "A" } }).catch((error) => error);
  expect(failure).toBeInstanceOf(HttpError);
  expect(failure).toMatchObject({ status: 502, message: expect.stringContaining("npm run demo") });
  await expect(ask("GET /quotes/fx")).rejects.toThrow("injoignables");
  await expect(ask("GET /quotes/history/:symbol", { symbol: "A" })).rejects.toThrow("injoignables");
  // Three requests have failed, each with its own error, but the console was told once.
  expect(warned).toHaveBeenCalledTimes(1);
  expect(warned.mock.calls[0]?.[0]).toContain("npm run demo");
});

test("a source that doesn't answer in time counts as unreachable", async () => {
  openRelay(300);
  // A promise that stays open keeps the request without an answer, so only the relay's limit of
  // 300 ms can end it.
  service.answers["/v8/"] = () => new Promise(() => {});
  await expect(ask("GET /quotes/history/:symbol", { symbol: "A" })).rejects.toThrow("injoignables");
});

test("the page learns when it may ask again", async () => {
  service.answers["/v8/"] = () => new HttpError(429, "", { "retry-after": "7" });
  const failure = await ask("GET /quotes/history/:symbol", { symbol: "A" }).catch((error) => error);
  expect(failure).toMatchObject({ status: 429, headers: { "retry-after": "7" } });
});

test("a batch asks a handful at once, remembers, and names what fails", async () => {
  const symbols = Array.from({ length: 30 }, (_, index) => `S${index}`);
  // Set before `/v8/`, or the general answer would win. The symbols run from S0 to S29, so no
  // other one begins with S3.
  service.answers["/v8/finance/chart/S3"] = () => new HttpError(500, "");
  service.answers["/v8/"] = () => ({
    chart: { result: [{ timestamp: [1_700_000_000], indicators: { quote: [{ close: [5] }] } }] },
  });
  const body = { tickers: symbols, period: "1y" };
  const first = (await ask("POST /quotes/history-batch", { body })) as {
    histories: object;
    failed: string[];
  };
  expect(Object.keys(first.histories)).toHaveLength(29);
  expect(first.failed).toEqual(["S3"]);
  // 1,700,000,000 seconds after the epoch fall on 14 November 2023 in UTC.
  expect(first.histories).toMatchObject({ S1: [{ date: "2023-11-14", prix: 5 }] });
  // Both bounds count: more than one shows that requests overlap, at most six that the service
  // isn't flooded.
  expect(service.mostAtOnce).toBeGreaterThan(1);
  expect(service.mostAtOnce).toBeLessThanOrEqual(6);
  service.calls = [];
  await ask("POST /quotes/history-batch", { body });
  // The 29 histories are remembered. A failure isn't, so S3 is asked again, and just once.
  expect(service.calls).toEqual(["GET /v8/finance/chart/S3"]);
});

test("splits are those of the weeks around the day asked", async () => {
  const split = (day: string, numerator: number, denominator: number) => ({
    date: Date.parse(`${day}T14:30Z`) / 1000,
    numerator,
    denominator,
  });
  service.answers["/v8/"] = () => ({
    chart: {
      result: [
        { events: { splits: { a: split("2024-06-10", 10, 1), b: split("2021-07-20", 1, 4) } } },
      ],
    },
  });
  const around = (day?: string) =>
    ask("GET /quotes/splits/:symbol", { symbol: "X", query: day ? { around: day } : {} });
  const forward = { date: "2024-06-10", numerator: 10, denominator: 1, direction: "forward" };
  // The split of 10 June lies 21 days before the day asked; the one of 2021 is far outside.
  expect(await around("2024-07-01")).toEqual({ ticker: "X", splits: [forward] });
  // Both splits are more than a year away from this day.
  expect(await around("2023-01-01")).toEqual({ ticker: "X", splits: [] });
  // Without a day there is no limit, and the older split comes first though the service named it
  // second. One share for four makes it a reverse split.
  expect(await around()).toMatchObject({ splits: [{ direction: "reverse" }, forward] });
});

test("statements are read as published, oldest first", async () => {
  const entry = (asOfDate: string, raw: number) => ({
    asOfDate,
    currencyCode: "USD",
    reportedValue: { raw },
  });
  // The newer quarter is given first, so the order in the result has to come from sorting. Figures
  // that the service doesn't give become null, and a statement without any figure is an empty
  // list.
  service.answers["/ws/"] = () => ({
    timeseries: {
      result: [
        {
          meta: { type: ["quarterlyTotalRevenue"] },
          quarterlyTotalRevenue: [entry("2025-06-30", 12), entry("2025-03-31", 10)],
        },
        {
          meta: { type: ["quarterlyFreeCashFlow"] },
          quarterlyFreeCashFlow: [entry("2025-03-31", -1)],
        },
      ],
    },
  });
  const query = { period: "quarterly" };
  expect(await ask("GET /quotes/financials/:symbol", { symbol: "X", query })).toEqual({
    ticker: "X",
    resultat: [
      { date: "2025-03-31", revenue: 10, operatingIncome: null, netIncome: null },
      { date: "2025-06-30", revenue: 12, operatingIncome: null, netIncome: null },
    ],
    bilan: [],
    tresorerie: [{ date: "2025-03-31", operatingCashFlow: null, freeCashFlow: -1 }],
    devise: "USD",
    source: "yahoo",
    sourcesDisponibles: ["yahoo"],
  });
});

test("a company listed in the United States also has what it has filed itself", async () => {
  // The value is the year itself, so the expected rows show which year each came from.
  const revenue = (year: number) => ({
    start: `${year}-01-01`,
    end: `${year}-12-31`,
    val: year,
    form: "10-K",
    filed: `${year + 1}-02-01`,
  });
  const assets = { end: "2024-12-31", val: 1, filed: "2025-02-01" };
  // The company's number is filled up with zeros to ten digits in the address: 320193 becomes
  // `CIK0000320193`. No statements are set for the finance service, so the filings are the sole
  // source named.
  Object.assign(service.answers, {
    "/files/company_tickers.json": () => ({ 0: { cik_str: 320193, ticker: "AAPL" } }),
    "/api/xbrl/companyfacts/CIK0000320193.json": () => ({
      facts: {
        "us-gaap": {
          Revenues: { units: { USD: [2023, 2024].map(revenue) } },
          Assets: { units: { USD: [assets] } },
        },
      },
    }),
  });
  const answer = await ask("GET /quotes/financials/:symbol", { symbol: "AAPL" });
  expect(answer).toMatchObject({
    ticker: "AAPL",
    source: "edgar",
    sourcesDisponibles: ["edgar"],
    resultat: [{ revenue: 2023 }, { revenue: 2024 }],
  });
});

test("of a bank and of a foreign company every year is read, with the whole revenue", async () => {
  const year = (from: number, val: number, form = "10-K", filed = `${from + 1}-02-20`) => {
    return { start: `${from}-01-01`, end: `${from}-12-31`, val, form, filed };
  };
  // Twelve months that end in mid-year. They are as long as a business year, so length alone
  // doesn't rule them out; the value 999 would show up at once if they were taken for one.
  const trailing = { ...year(2024, 999, "6-K"), start: "2024-07-01", end: "2025-06-30" };
  const inUsd = (...rows: object[]) => ({ units: { USD: rows } });
  const Assets = inUsd({ end: "2025-12-31", val: 1, filed: "2026-02-20" });
  const facts = {
    1: {
      "us-gaap": {
        Assets,
        RevenueFromContractWithCustomerExcludingAssessedTax: inUsd(
          ...[2022, 2023, 2024, 2025].map((from) => year(from, 30)),
        ),
        Revenues: inUsd(year(2023, 110)),
        RevenuesNetOfInterestExpense: inUsd(year(2024, 120)),
        InterestIncomeExpenseNet: inUsd(year(2024, 1), year(2025, 90)),
        NoninterestIncome: inUsd(year(2024, 1), year(2025, 40)),
      },
    },
    2: {
      "ifrs-full": {
        Assets,
        Revenue: inUsd(
          year(2024, 70, "6-K"),
          year(2024, 71, "20-F", "2025-04-01"),
          trailing,
          year(2025, 80, "20-F"),
        ),
      },
    },
  };
  Object.assign(service.answers, {
    "/files/company_tickers.json": () => ({
      0: { cik_str: 1, ticker: "BANK" },
      1: { cik_str: 2, ticker: "ABROAD" },
    }),
    "/api/xbrl/companyfacts/CIK0000000001.json": () => ({ facts: facts[1] }),
    "/api/xbrl/companyfacts/CIK0000000002.json": () => ({ facts: facts[2] }),
  });
  const revenueOf = async (symbol: string) => {
    const answer = await ask("GET /quotes/financials/:symbol", { symbol });
    const { resultat } = answer as { resultat: { date: string; revenue: number }[] };
    return resultat.map(({ date, revenue }) => [date.slice(0, 7), revenue]);
  };
  // For 2022 there is just the revenue from contracts, 30. For 2023 and 2024 the totals 110 and
  // 120 win over that 30, and over 1 + 1 = 2 in 2024. For 2025 no total is given, so interest and
  // other income are added: 90 + 40 = 130.
  expect(await revenueOf("BANK")).toEqual([
    ["2022-12", 30],
    ["2023-12", 110],
    ["2024-12", 120],
    ["2025-12", 130],
  ]);
  // The year 2024 was filed twice, 70 in February and 71 in April; the figure filed first stands.
  expect(await revenueOf("ABROAD")).toEqual([
    ["2024-12", 70],
    ["2025-12", 80],
  ]);
});

test.each([
  {
    name: "an ISIN that the service knows",
    typed: "fr0000120271",
    found: { FR0000120271: "TTE.PA" },
    tickers: ["TTE.PA"],
    rewrite: { reason: "isin_to_yahoo", from: "FR0000120271", to: "TTE.PA" },
  },
  {
    name: "an ISIN that only the register knows",
    typed: "US0000000001",
    found: {},
    tickers: ["ACME", "ACM.PA"],
    rewrite: { reason: "isin_to_yahoo", from: "US0000000001", to: "ACME" },
  },
  {
    name: "a ticker with its market after a colon",
    typed: "700 : hk",
    found: { "0700.HK": "0700.HK" },
    tickers: ["0700.HK"],
    rewrite: { reason: "bloomberg_to_yahoo", from: "700 : hk", to: "0700.HK" },
  },
  {
    name: "a bare number",
    typed: "603993",
    found: {},
    tickers: ["603993.SS"],
    rewrite: { reason: "numeric_ticker_fallback", from: "603993", to: "603993.SS" },
  },
  { name: "a name", typed: "Total", found: { Total: "TTE.PA" }, tickers: ["TTE.PA"] },
])("search: $name", async ({ typed, found, tickers, rewrite }) => {
  service.answers["/v1/finance/search"] = (url) => {
    // `found` is keyed by the text that must reach the service, not by what was typed:
    // `fr0000120271` has to arrive in capitals, and `700 : hk` as `0700.HK`.
    const symbol = (found as Record<string, string>)[url.searchParams.get("q") ?? ""];
    const company = { index: "a company without listing" };
    return { quotes: symbol ? [company, { symbol, shortname: "X", exchange: "PAR" }] : [] };
  };
  // An empty object is enough for a row, so these symbols exist without a price.
  service.answers["/v7/"] = quoteRows({ ACME: {}, "ACM.PA": {}, "603993.SS": {} });
  // The same three listings for whatever is asked. The one with the market `??` has no suffix and
  // must not show up in the results.
  service.answers["/register"] = () => [
    {
      data: [
        { ticker: "ACME", exchCode: "US" },
        { ticker: "ACM", exchCode: "FP" },
        { ticker: "ACM", exchCode: "??" },
      ],
    },
  ];
  const answer = (await ask("GET /quotes/search", { query: { q: typed } })) as {
    results: { ticker: string }[];
    rewrites: object[];
  };
  expect(answer.results.map((row) => row.ticker)).toEqual(tickers);
  expect(answer.rewrites).toEqual(rewrite ? [rewrite] : []);
});

test("listings: all of an ISIN, asked in tens and once; no answer isn't none", async () => {
  const isins = Array.from({ length: 12 }, (_, index) => `IE00000000${10 + index}`);
  // The first four play a part of their own below; the other eight are ordinary securities with
  // the same two listings.
  const [fund = "", unlisted = "", unsearched = "", faulty = "", ...others] = isins;
  const questions: number[] = [];
  let isLimited = false;
  service.answers["/v1/finance/search"] = (url) => {
    const isin = url.searchParams.get("q");
    // A refused search leaves it open whether there are more listings, so this ISIN must be
    // missing from the answer although the register knows it.
    if (isin === unsearched) return new HttpError(403, "");
    return { quotes: isin === fund ? [{ symbol: "IWDA.AS" }] : [] };
  };
  service.answers["/v7/"] = quoteRows({ "BP.L": {} });
  service.answers["/register"] = (_url, body) => {
    const asked = body as { idValue: string }[];
    questions.push(asked.length);
    if (isLimited) return new HttpError(429, "");
    return asked.map(({ idValue }) => {
      // A warning means that there is no listing, which gives an empty list. An error means that
      // nothing is known, so that ISIN is left out.
      if (idValue === unlisted) return { warning: "No identifier found." };
      if (idValue === faulty) return { error: "Internal error." };
      return {
        data:
          idValue === fund
            ? [
                { ticker: "EUNL", exchCode: "GY" },
                { ticker: "IWDA", exchCode: "NA" },
              ]
            : [
                { ticker: "BRK/B", exchCode: "US" },
                { ticker: "BP/", exchCode: "LN" },
              ],
      };
    });
  };
  const listingsOf = async (asked: string[]) => {
    const answer = await ask("POST /quotes/listings", { body: { isins: asked } });
    return (answer as { listings: Record<string, string[]> }).listings;
  };

  const listings = await listingsOf(isins);
  // `BP/` in London becomes `BP.L` and `BRK/B` becomes `BRK-B`. The latter is kept though the
  // service has no quote for it.
  expect(listings).toEqual({
    [fund]: ["IWDA.AS", "EUNL.DE"],
    [unlisted]: [],
    ...Object.fromEntries(others.map((isin) => [isin, ["BP.L", "BRK-B"]])),
  });
  // Twelve ISINs make one question of ten and one of two.
  expect(questions).toEqual([10, 2]);

  isLimited = true;
  // The fund is remembered and isn't asked again; the faulty one is, and its refusal leaves it out
  // without spoiling the rest.
  expect(await listingsOf([fund, faulty])).toEqual({ [fund]: ["IWDA.AS", "EUNL.DE"] });
  await listingsOf([faulty]);
  expect(questions).toEqual([10, 2, 1]); // left alone for a minute after its refusal
  const unknown = ask("GET /quotes/search", { query: { q: "IE0000000099" } });
  // While the register is left alone, an unknown ISIN is an error and not an empty result, which
  // would read as "doesn't exist".
  await expect(unknown).rejects.toThrow("sans réponse");

  service.calls = [];
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 11 * 3_600_000 });
  expect(await listingsOf([fund])).toEqual({ [fund]: ["IWDA.AS", "EUNL.DE"] });
  expect(service.calls).toEqual([]); // each start asks for those of a whole journal
});

test("the markets page gets what answers, asked once, and keeps it while its source is down", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-21T10:00:00Z") });
  service.answers = {
    "/v7/finance/quote": quoteRows({
      "USDEUR=X": { regularMarketPrice: 0.85, regularMarketChangePercent: -0.2 },
      "^FCHI": { regularMarketPrice: 8100, marketState: "REGULAR" },
    }),
    "/fred": (url) =>
      url.searchParams.get("id") === "ECBDFR"
        ? "observation_date,ECBDFR\n2025-06-11,2.00\n2026-12-20,1.75\n2026-12-21,.\n"
        : new HttpError(500, ""),
    "/bis/D.GB/": () =>
      "FREQ,REF_AREA,TIME_PERIOD,OBS_VALUE\nD,GB,2026-12-17,3.5\nD,GB,2026-12-18,NaN",
  };
  const quoted = (price: number | null) => expect.objectContaining({ price });
  // Sources that fail leave gaps instead of spoiling the page: the yields are null, and the
  // American rate falls back to a built-in value with its own date. `static_fallback` stays false
  // because two rates were read.
  const snapshot = {
    fx: expect.arrayContaining([
      expect.objectContaining({ code: "USD", price: 0.85, changePercent: -0.2 }),
      expect.objectContaining({ code: "GBP", price: null }),
    ]),
    indices: expect.arrayContaining([
      expect.objectContaining({ id: "cac40", price: 8100, marketState: "REGULAR" }),
    ]),
    yields: [quoted(null), quoted(null)],
    central_banks: {
      static_fallback: false,
      data: {
        ecb_deposit: { value: 1.75, date: "2026-12-20", partial_fallback: false },
        boe_bank_rate: { value: 3.5, date: "2026-12-17", partial_fallback: false },
        fed_funds_upper: { value: 3.75, date: "2025-12-11", partial_fallback: true },
        bund_10y: { value: null, date: null, partial_fallback: true },
      },
    },
  };
  expect(await ask("GET /marches/snapshot")).toMatchObject({ ...snapshot, cache_age_seconds: 0 });
  service.calls = [];
  await ask("GET /marches/snapshot");
  expect(service.calls).toEqual([]);

  const rate = { type: "centralbank", symbol: "ecb_deposit" };
  expect(await ask("GET /marches/history/:type/:symbol", rate)).toEqual({
    series: [
      { date: "2025-06-11", close: 2 },
      { date: "2026-12-20", close: 1.75 },
    ],
  });

  vi.setSystemTime(new Date("2026-12-21T18:00:00Z"));
  stopServers();
  // From 10:00 to 18:00 are eight hours, or 28,800 seconds. The age tells the reader how old the
  // kept figures are.
  const kept = await ask("GET /marches/snapshot");
  expect(kept).toMatchObject({ ...snapshot, cache_age_seconds: 8 * 3600 });
});

test("the markets page is refused only when no source answers", async () => {
  // These routes are new and have read nothing yet, so there is no earlier page to fall back on.
  stopServers();
  await expect(ask("GET /marches/snapshot")).rejects.toThrow("injoignables");
});
