interface Described {
  sector: string | null;
  industry: string | null;
  name: string | null;
  isEtf: boolean;
}

type Rules = readonly (readonly [pattern: RegExp, sectorId: string])[];

const FUND = /\betf\b|exchange.traded fund|ucits|tracker|index fund/;

const FUND_THEMES: Rules = [
  [/uranium|nuclear/, "uranium"],
  [/gold|silver|precious/, "or"],
  [/rare earth|critical mineral/, "terres_rares"],
  [/copper|base metal/, "cuivre"],
  [/quantum|artificial intelligence|robotic/, "tech_quantique"],
  [/clean energy|renewable|solar|hydrogen/, "energie"],
];

const BUSINESSES: Rules = [
  [/uranium|nuclear|enrichment|reactor/, "uranium"],
  [/rare earth|neodymium|lanthanide|dysprosium|praseodymium/, "terres_rares"],
  [/\bsilver\b/, "argent"],
  [/\bgold\b|platinum|palladium|precious metal/, "or"],
  [/copper|cobalt|nickel|lithium|zinc/, "cuivre"],
  [/quantum|qubit|annealing/, "tech_quantique"],
  [/memory|mram|reram|feram|ssd|nand|dram|semiconductor|chip|wafer|fab|photonic/, "tech_memoire"],
  [/robotic|humanoid|drone|autonomous|defen[sc]e/, "robotique"],
  [/artificial intelligence|machine learning|neural network/, "tech_quantique"],
  [
    /biotech|pharmaceutical|pharma\b|clinical|medical|drug development|therapeutics|vaccine/,
    "sante",
  ],
  [/hydrogen|solar|wind|geothermal|fusion|battery storage/, "energie"],
];

/** The service's own sectors; inside one, its industries tell more. */
const SERVICE_SECTORS: readonly { sector: RegExp; industries?: Rules; otherwise: string }[] = [
  { sector: /energy/, otherwise: "energie" },
  {
    sector: /materials/,
    industries: [
      [/silver/, "argent"],
      [/gold/, "or"],
      [/copper|lithium/, "cuivre"],
    ],
    otherwise: "materiaux",
  },
  { sector: /healthcare/, otherwise: "sante" },
  {
    sector: /technology/,
    industries: [
      [/semiconductor|memory|chip/, "tech_memoire"],
      [/quantum|artificial intelligence/, "tech_quantique"],
      [/robot|drone|defen[sc]e/, "robotique"],
    ],
    otherwise: "autre",
  },
  {
    sector: /industrials/,
    industries: [[/robot|drone|defen[sc]e/, "robotique"]],
    otherwise: "industrie",
  },
  { sector: /financial|banks/, otherwise: "finance" },
  { sector: /real estate/, otherwise: "immobilier" },
  { sector: /utilities/, otherwise: "utilities" },
  { sector: /consumer (cyclical|discretionary)/, otherwise: "consommation_discretionaire" },
  { sector: /consumer (defensive|staples)/, otherwise: "consommation_essentielle" },
  { sector: /communication/, otherwise: "services_communication" },
];

function firstMatch(rules: Rules, text: string): string | undefined {
  return rules.find(([pattern]) => pattern.test(text))?.[1];
}

/** A sector of our catalogue, guessed from what the finance data service says; the first rule wins. */
export function classifySector({ sector, industry, name, isEtf }: Described): string {
  const text = [sector, industry, name]
    .map((part) => part ?? "")
    .join(" ")
    .toLowerCase();
  if (isEtf || FUND.test(text)) return firstMatch(FUND_THEMES, text) ?? "etf_diversifie";
  const business = firstMatch(BUSINESSES, text);
  if (business) return business;
  const known = SERVICE_SECTORS.find((row) => row.sector.test(sector?.toLowerCase() ?? ""));
  if (!known) return "autre";
  return firstMatch(known.industries ?? [], industry?.toLowerCase() ?? "") ?? known.otherwise;
}
