/*
 * Builds the filing routes on live data. For a known firm it reads the register's index, sorts it
 * into quarters and leaves the text of a quarter unread until a route asks for it. Index and lines
 * pass through a memory cache and are kept in an archive on disk, which also supplies the index
 * when the register fails. The performance route alone gets a time limit.
 */
import { runPool } from "../../src/core/format/async";
import type { PriceHistoryPoint } from "../../src/core/market/records";
import { type FiledLine, groupLines, inDollars } from "../filings/holdings";
import { type FilingSources, filingRoutes, type KnownQuarters } from "../filings/routes";
import type { ReadSplits } from "../filings/splits";
import { HttpError, type Routes } from "../router";
import { createArchive } from "./filingsArchive";
import { type FiledPeriod, type FilerIndex, readFiledForm, readFilerIndex } from "./filingsForm";
import { FILERS, type Filer, numberFor } from "./filingsInvestors";
import type { ReadRegister } from "./filingsRegister";
import { createTickerLookup } from "./filingsTickers";
import type { Remember } from "./memoryCache";
import type { AskIdentifiers } from "./openFigi";

const HOUR_MS = 3_600_000;
const PRICES_AT_ONCE = 5;
/** The page gives up after thirty seconds; what was asked until then is known the next time. */
const ANSWER_MS = 25_000;

export interface RegisterHosts {
  /** Lists what each firm has sent in. */
  lists: string;
  /** Keeps the texts. */
  texts: string;
}

export const REGISTER_HOSTS: RegisterHosts = {
  lists: "https://data.sec.gov",
  texts: "https://www.sec.gov",
};

interface LiveFilingSettings {
  register: RegisterHosts;
  readRegister: ReadRegister;
  askIdentifiers: AskIdentifiers;
  /** Where filings are kept, which never change. */
  archiveFolder: string | undefined;
  remember: Remember;
  readSplits: ReadSplits;
  readPrices: (ticker: string) => Promise<PriceHistoryPoint[]>;
}

interface KeptIndex {
  /** When the register told this. */
  seenAt: string;
  periods: FiledPeriod[];
}

export function liveFilingRoutes(settings: LiveFilingSettings): Routes {
  const { register, readRegister, remember, readPrices } = settings;
  const archive = createArchive(settings.archiveFolder);

  async function readPeriods(cik: number, registeredAs: string): Promise<FiledPeriod[]> {
    const number = String(cik).padStart(10, "0");
    const index = parseIndex(await readRegister(`${register.lists}/submissions/CIK${number}.json`));
    // Better no filing than that of another firm.
    if (!index?.name.toUpperCase().includes(registeredAs)) {
      throw new HttpError(502, "Le registre ne connaît pas cet investisseur sous son numéro.");
    }
    return index.periods;
  }

  async function readIndex(filer: Filer) {
    const periods: FiledPeriod[] = [];
    for (const { cik } of filer.registrations) {
      const filed = await readPeriods(cik, filer.registeredAs);
      // Registrations run from the oldest to the newest, so putting each in front keeps the newest
      // quarter first. A quarter filed under two numbers is kept from the one that `numberFor`
      // gives: with a change on 2026-06-30, June comes from the later and March from the earlier.
      periods.unshift(...filed.filter(({ period }) => numberFor(filer, period) === cik));
    }
    const kept: KeptIndex = { seenAt: new Date().toISOString(), periods };
    await archive.write(indexName(filer), kept);
    return { periods, oldSince: undefined };
  }

  /** Lines never change once they were filed. */
  function readLines(filer: Filer, { period, submissions }: FiledPeriod): Promise<FiledLine[]> {
    // Named after the last submission: when an amendment arrives the name changes, so neither
    // cache nor archive returns the lines from before it.
    const name = `filing-${submissions.at(-1)?.accession}`;
    return remember(name, 24 * HOUR_MS, async () => {
      const kept = await archive.read<FiledLine[]>(name);
      if (kept) return kept;
      let lines: FiledLine[] = [];
      // Order matters: an addition is appended to what came before, another amendment replaces all
      // of it. One unreadable text throws before the write, so half a quarter is never archived.
      for (const { accession, filedOn } of submissions) {
        const address = `${folderOf(filer, period, accession)}/${accession}.txt`;
        const form = readFiledForm(await readRegister(address), filedOn);
        if (!form) throw new HttpError(502, `La déclaration du ${period} est illisible.`);
        lines = form.isAddition ? [...lines, ...form.lines] : form.lines;
      }
      await archive.write(name, lines);
      return lines;
    });
  }

  const folderOf = (filer: Filer, period: string, accession: string) =>
    `${register.texts}/Archives/edgar/data/${numberFor(filer, period)}/${accession.replaceAll("-", "")}`;

  async function quartersOf(id: string): Promise<KnownQuarters> {
    const filer = FILERS.find((known) => known.id === id);
    if (!filer) return { quarters: [] };
    const index = remember(`filer ${id}`, 6 * HOUR_MS, () => readIndex(filer));
    // Placed outside `remember`, so an old index isn't remembered as a fresh one for six hours.
    // Without a kept index the first failure goes on to the caller.
    const { periods, oldSince } = await index.catch(async (failure) => {
      const kept = await archive.read<KeptIndex>(indexName(filer));
      if (!kept) throw failure;
      return { periods: kept.periods, oldSince: kept.seenAt };
    });
    const quarters = periods.map((filed) => {
      // The first submission is the form itself, so date and source stay those of the form when
      // amendments follow.
      const [{ accession, filedOn }] = filed.submissions;
      return {
        period: filed.period,
        filedOn,
        sourceUrl: `${folderOf(filer, filed.period, accession)}/${accession}-index.htm`,
        // Converted after the archive, on the quarter's lines together, so that the few lines of
        // an addition are scaled with their form.
        read: async () => groupLines(inDollars(await readLines(filer, filed))),
      };
    });
    return { quarters, seenAt: oldSince };
  }

  /** Of years of prices only the last one of each month is kept. */
  const monthCloses = (ticker: string) =>
    remember(`month closes ${ticker}`, 12 * HOUR_MS, async () => {
      const history = await readPrices(ticker);
      // Relies on prices from oldest to newest: a day stays if the next one lies in another month.
      // The last day has no next one and stays too, even in the middle of a month.
      return history.filter(
        ({ date }, index) => history[index + 1]?.date.slice(0, 7) !== date.slice(0, 7),
      );
    });

  const sources: FilingSources = {
    investors: FILERS.map(({ id, gerant, structure, site }) => ({ id, gerant, structure, site })),
    quartersOf,
    tickersOf: createTickerLookup(settings.askIdentifiers, archive),
    splitsOf: settings.readSplits,
    pricesOf: async (tickers) => {
      const prices = new Map<string, PriceHistoryPoint[]>();
      let isComplete = true;
      await runPool(tickers, PRICES_AT_ONCE, async (ticker) => {
        try {
          prices.set(ticker, await monthCloses(ticker));
        } catch {
          isComplete = false;
        }
      });
      return { prices, isComplete };
    },
    clock: () => new Date(),
  };
  const routes = filingRoutes(sources);
  const measure = "GET /investors/:id/performance";
  return {
    ...routes,
    [measure]: (request) => withinTime(Promise.resolve(routes[measure]?.(request))),
  };
}

/**
 * The latest number names the file, so an index kept under an earlier one isn't read once a new
 * number is added.
 */
const indexName = ({ registrations }: Filer) => `filer-${registrations.at(-1)?.cik}`;

function parseIndex(text: string): FilerIndex | null {
  try {
    return readFilerIndex(JSON.parse(text));
  } catch {
    return null;
  }
}

/** The work goes on: asked again a minute later, most of it is done. */
function withinTime(answer: Promise<unknown>): Promise<unknown> {
  let timer: NodeJS.Timeout | undefined;
  const later = new Promise((resolve) => {
    const incomplete = { mesurable: false, raison: "resolution_incomplete" };
    timer = setTimeout(() => resolve(incomplete), ANSWER_MS);
  });
  // Whichever settles first is the answer. `race` also listens to the loser, so a late failure
  // isn't reported as unhandled. The timer is cleared so that it doesn't run on after a quick
  // answer.
  return Promise.race([answer, later]).finally(() => clearTimeout(timer));
}
