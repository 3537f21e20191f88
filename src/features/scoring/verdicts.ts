/** From the worst to the best. */
const VERDICTS = ["vendre", "alleger", "conserver", "renforcer"] as const;
export type Verdict = (typeof VERDICTS)[number];

const CONFIDENCES = ["faible", "moyenne", "elevee"] as const;
export type Confidence = (typeof CONFIDENCES)[number];

/**
 * Turns each group of words, parted by single spaces, into a table from word to value. The words
 * must already be in the form that bareWord gives, or no answer will ever meet them. A word listed
 * in two groups keeps the later one.
 */
function synonyms<Value extends string>(groups: Record<Value, string>): Record<string, Value> {
  return Object.fromEntries(
    Object.entries<string>(groups).flatMap(([value, words]) =>
      words.split(" ").map((word) => [word, value as Value]),
    ),
  );
}

/** Whole answers of providers, without accents, blanks and hyphens. */
const VERDICT_SYNONYMS = synonyms<Verdict>({
  renforcer:
    "favorable renforcer buy strongbuy acheter accumulate increase add augmenter outperform initier initiate",
  conserver:
    "neutre conserver hold maintain keep tenir attendre wait neutral marketperform waitandsee surveiller monitor watch watchlist",
  alleger: "peufavorable alleger reduce trim lighten decrease partialsell reduire underperform",
  vendre:
    "defavorable vendre sell strongsell liquidate exit sortir ecarter eviter passer skip avoid pass",
});

/** Words inside a longer answer, the most cautious family first. */
const VERDICT_FAMILIES: [RegExp, Verdict][] = [
  [/strongsell|sell|vendre|liquidate|exit|sortir|ecarter|eviter|passer|avoid|skip/, "vendre"],
  [/reduce|trim|lighten|decrease|alleger|reduire|underperform/, "alleger"],
  [
    /strongbuy|buy|renforcer|acheter|accumulate|increase|augmenter|outperform|initier|initiate/,
    "renforcer",
  ],
  [
    /hold|maintain|keep|conserver|tenir|attendre|wait|neutral|marketperform|surveiller|monitor|watch/,
    "conserver",
  ],
];

const CONFIDENCE_SYNONYMS = synonyms<Confidence>({
  elevee: "elevee haute high forte strong veryhigh",
  moyenne: "moyenne medium moderate modere mid average intermediate",
  faible: "faible low weak basse verylow",
});

/**
 * The first family that matches wins, so the order settles mixed answers: "medium-high" becomes
 * "elevee" and "low to medium" becomes "faible".
 */
const CONFIDENCE_FAMILIES: [RegExp, Confidence][] = [
  [/elevee|haute|high|forte|strong/, "elevee"],
  [/faible|low|weak|basse/, "faible"],
  [/moyen|medium|moderate|mid|average|intermediate/, "moyenne"],
];

/**
 * NFD splits an accented letter into the letter and its mark, which the replacement then strips
 * along with blanks, underscores and hyphens: "Élevée" gives "elevee" and "Strong Buy" gives
 * "strongbuy". Anything but a string counts as empty.
 */
function bareWord(value: unknown): string {
  if (typeof value !== "string") return "";
  return value
    .toLowerCase()
    .normalize("NFD")
    .replace(/[\u0300-\u036f_\s-]/g, "");
}

/**
 * The whole word is looked up before the families are tried, as their patterns match anywhere
 * inside it. "Partial sell" is "alleger" in the table, whereas the first family would find "sell"
 * in it and answer "vendre".
 */
function match<Value extends string>(
  value: unknown,
  table: Record<string, Value>,
  families: [RegExp, Value][],
  fallback: Value,
): Value {
  const word = bareWord(value);
  if (!word) return fallback;
  // Only the table's own keys count: an answer such as "constructor" would otherwise find what a
  // plain object inherits.
  if (Object.hasOwn(table, word)) return table[word] ?? fallback;
  return families.find(([pattern]) => pattern.test(word))?.[1] ?? fallback;
}

/** Providers name their verdicts as they like; what can't be read says nothing either way. */
export function normalizeVerdict(value: unknown): Verdict {
  return match(value, VERDICT_SYNONYMS, VERDICT_FAMILIES, "conserver");
}

export function normalizeConfidence(value: unknown): Confidence {
  return match(value, CONFIDENCE_SYNONYMS, CONFIDENCE_FAMILIES, "moyenne");
}
