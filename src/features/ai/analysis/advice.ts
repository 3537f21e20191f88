import type { StockAnalysis } from "./records";

/*
 * The application informs and gives no investment advice, whatever an AI was asked: sentences
 * that advise are left out of what it shows.
 */

// Letters with accents count as the edge of a word here: "à envisager" begins with one.
const wholeWords = (words: string) => new RegExp(`(?<!\\w)(?:${words})(?!\\w)`, "i");

const ADVICE_PHRASES = wholeWords(
  [
    "vous devriez|il faut|il faudrait|nous recommandons|je recommande|recommandation",
    "recommend|recommended|recommendation|advise|advised|advisable|you should|one should",
    "it is advisable|à envisager|envisager de",
    "stop-loss|stoploss|stop de protection|objectif de cours|price target|cours cible",
    "point d['’]entrée|entry point|take-profit|take profit",
  ].join("|"),
);

const SIZED = "position|exposure|exposition";
const SHARE_OF_PORTFOLIO = [
  new RegExp(`(?<!\\w)(?:${SIZED})(?!\\w)[^.;]{0,40}?\\d{1,3}\\s?[-–à]?\\s?\\d{0,3}\\s?%`, "i"),
  new RegExp(`\\d{1,3}\\s?[-–à]\\s?\\d{1,3}\\s?%[^.;]{0,30}?(?<!\\w)(?:${SIZED})(?!\\w)`, "i"),
];

const ORDERS = new RegExp(
  `^(?:${[
    "réduis|réduisez|reduce|trim|vends|vendez|sell|achète|achetez|buy|allège|allégez|allegez",
    "renforce|renforcez|conserve|conservez|hold|sors|sortez|exit|re-enter|reenter|revenez",
    "attends|attendez|wait|surveille|surveillez|monitor|watch|évite|évitez|avoid",
    "considère|considérez|consider|fixe|fixez|set|place|placez|prends|prenez|take",
    "maintiens|maintenez|maintain|augmente|augmentez|increase|diminue|diminuez|decrease",
    "limite|limitez|limit|privilégie|privilégiez|favor|favour|prefer",
  ].join("|")})(?!\\w)`,
  "i",
);

export function isAdviceSentence(text: string): boolean {
  return (
    ADVICE_PHRASES.test(text) ||
    SHARE_OF_PORTFOLIO.some((pattern) => pattern.test(text)) ||
    text.split(/[.,;:!?]+/).some((clause) => ORDERS.test(clause.trim()))
  );
}

export function withoutAdvice(texts: readonly string[]): string[] {
  return texts.filter((text) => text.trim() !== "" && !isAdviceSentence(text));
}

const sentencesOf = (text: string) => text.match(/[^.!?]+[.!?]*/g) ?? [];

export function stripAdviceSentences(text: string): string {
  const information = sentencesOf(text).filter((sentence) => !isAdviceSentence(sentence));
  return information.join("").trim();
}

/** The points of a free text, which providers write as a list or between semicolons. */
function itemsOf(text = ""): string[] {
  const items = text.split(/\s*[;\n]\s*|\s+[-•]\s+/);
  return items.map((item) => item.replace(/^[-–—•\s]+/, "").trim());
}

export const recommendedActionItems = (text: string | undefined) => withoutAdvice(itemsOf(text));

/** How much of an analysis isn't shown. Risks that are worded as advice would else be missed by nobody. */
export function countAdvice(analysis: StockAnalysis): number {
  const { synthese, points_cles, risques, recommandation_action } = analysis;
  const said = [
    ...sentencesOf(synthese),
    ...points_cles,
    ...risques,
    ...itemsOf(recommandation_action),
  ];
  return said.filter(isAdviceSentence).length;
}
