import type { Investor } from "../../src/core/market/investorRecords";

export interface Filer extends Investor {
  /** The firm's numbers in the register of the United States, one after the other. */
  registrations: readonly Registration[];
  /** Stands in the name that the register gives for each of them. */
  registeredAs: string;
}

interface Registration {
  cik: number;
  /** The first quarter that was filed under this number. */
  since: string;
}

/** Who files under a new number may file the same shares under both for a while. */
const LATER_REGISTRATIONS: Record<string, Registration> = {
  pershing: { cik: 2026053, since: "2026-06-30" },
};

/** The number under which a quarter counts. */
export function numberFor({ registrations }: Filer, period: string): number | undefined {
  return registrations.findLast(({ since }) => since <= period)?.cik;
}

type Row = [
  id: string,
  gerant: string,
  structure: string,
  site: string,
  cik: number,
  registeredAs: string,
];

/** Firms that choose few securities: of those that trade thousands a filing says little. */
const ROWS: Row[] = [
  ["berkshire", "Greg Abel", "Berkshire Hathaway", "berkshirehathaway.com", 1067983, "BERKSHIRE"],
  ["pershing", "Bill Ackman", "Pershing Square", "pershingsquareholdings.com", 1336528, "PERSHING"],
  ["thirdpoint", "Daniel Loeb", "Third Point", "thirdpoint.com", 1040273, "THIRD POINT"],
  ["baupost", "Seth Klarman", "Baupost Group", "baupost.com", 1061768, "BAUPOST"],
  ["icahn", "Carl Icahn", "Icahn Enterprises", "ielp.com", 921669, "ICAHN"],
  ["tiger", "Chase Coleman", "Tiger Global", "tigerglobal.com", 1167483, "TIGER GLOBAL"],
  ["viking", "Andreas Halvorsen", "Viking Global", "vikingglobal.com", 1103804, "VIKING GLOBAL"],
  ["coatue", "Philippe Laffont", "Coatue Management", "coatue.com", 1135730, "COATUE"],
  ["elliott", "Paul Singer", "Elliott Investment", "elliottmgmt.com", 1791786, "ELLIOTT"],
  ["himalaya", "Li Lu", "Himalaya Capital", "himalayacapital.com", 1709323, "HIMALAYA"],
  ["fundsmith", "Terry Smith", "Fundsmith", "fundsmith.co.uk", 1569205, "FUNDSMITH"],
  ["tci", "Chris Hohn", "TCI Fund Management", "tcifund.com", 1647251, "TCI FUND"],
  ["dalal", "Mohnish Pabrai", "Dalal Street", "pabraifunds.com", 1549575, "DALAL"],
  ["oaktree", "Howard Marks", "Oaktree Capital", "oaktreecapital.com", 949509, "OAKTREE"],
  ["ark", "Cathie Wood", "ARK Invest", "ark-invest.com", 1697748, "ARK INVESTMENT"],
  ["greenlight", "David Einhorn", "Greenlight Capital", "greenlightcapital.com", 1489933, "DME"],
  ["markel", "Thomas Gayner", "Markel Group", "markel.com", 1096343, "MARKEL"],
  ["fairfax", "Prem Watsa", "Fairfax Financial", "fairfax.ca", 915191, "FAIRFAX"],
  ["ariel", "John Rogers", "Ariel Investments", "arielinvestments.com", 936753, "ARIEL"],
  ["valueact", "Mason Morfit", "ValueAct Capital", "valueact.com", 1418814, "VALUEACT"],
];

export const FILERS: readonly Filer[] = ROWS.map(
  ([id, gerant, structure, host, cik, registeredAs]) => ({
    id,
    gerant,
    structure,
    registrations: [{ cik, since: "" }, LATER_REGISTRATIONS[id] ?? []].flat(),
    registeredAs,
    site: `https://www.${host}`,
  }),
);
