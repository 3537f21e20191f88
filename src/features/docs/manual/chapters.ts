/*
 * Joins the declared chapters with their Markdown files, which a glob finds and loads on demand.
 * `DOC_CHAPTERS` is built once, as the module loads, with the French loader for each chapter;
 * `getChapter` swaps in the English one when language and file allow. The tables of files must
 * therefore stand above `DOC_CHAPTERS`, which reads them at once.
 */
import {
  Bot,
  Calculator,
  ChartCandlestick,
  ChartLine,
  CircleQuestionMark,
  GitCompareArrows,
  HandCoins,
  Landmark,
  LockKeyhole,
  type LucideIcon,
  MonitorSmartphone,
  NotebookPen,
  Rocket,
  Save,
  ScanSearch,
  Sprout,
  TrendingUp,
} from "lucide-react";

export interface DocChapter {
  /** The name of its file, without the ending. */
  id: string;
  /**
   * Read from the start of the id. Gaps, as from 12 to 14, do no harm, since neighbours are found
   * by position in the list.
   */
  number: number;
  icon: LucideIcon;
  /** Its key in the catalogue. */
  title: string;
  /** The text, in Markdown, loaded when the chapter is opened. */
  content: () => Promise<string>;
}

/** A new chapter needs a line here, and its file in both languages. */
export const CHAPTERS_META: Omit<DocChapter, "content">[] = [
  chapter("00-pourquoi-kvn", "pourquoiKvn", Sprout),
  chapter("01-premiers-pas", "premiersPas", Rocket),
  chapter("02-saisir-portefeuille", "saisirPortefeuille", NotebookPen),
  chapter("03-analyses-ia", "analysesIa", Bot),
  chapter("04-suivre-performance", "suivrePerformance", ChartLine),
  chapter("05-decisions", "decisions", ScanSearch),
  chapter("06-fiscalite-fr", "fiscaliteFr", Calculator),
  chapter("07-mode-demo-backup", "modeDemoBackup", Save),
  chapter("08-multi-plateforme", "multiPlateforme", MonitorSmartphone),
  chapter("09-faq", "faq", CircleQuestionMark),
  chapter("10-projection", "projection", TrendingUp),
  chapter("11-dividendes", "dividendes", HandCoins),
  chapter("12-comparer", "comparer", GitCompareArrows),
  chapter("14-marches", "marches", ChartCandlestick),
  chapter("15-patrimoine-net", "patrimoineNet", Landmark),
  chapter("17-coffre-fort", "coffreFort", LockKeyhole),
];

/**
 * Has to be a function declaration: `CHAPTERS_META` above calls it while the module loads, when a
 * constant would not be set yet.
 */
function chapter(id: string, titleKey: string, icon: LucideIcon) {
  // `parseInt` stops at the hyphen, so "06-fiscalite-fr" gives 6. An id without leading digits
  // would give NaN, which can't be sorted.
  return { id, number: Number.parseInt(id, 10), icon, title: `userDocs.chapterTitle.${titleKey}` };
}

type Files = Record<string, () => Promise<string>>;

/**
 * Not eager, so each value is a function that fetches its text when called. The pattern wants a
 * leading digit, which leaves out files such as a README.
 */
const FRENCH_FILES = byName(
  import.meta.glob<string>("/docs/user/[0-9]*.md", { query: "?raw", import: "default" }),
);
const ENGLISH_FILES = byName(
  import.meta.glob<string>("/docs/user/en/[0-9]*.md", { query: "?raw", import: "default" }),
);

function byName(files: Files): Files {
  // "/docs/user/en/09-faq.md" becomes "09-faq", so both languages share their keys. The `g` flag
  // is needed to remove the folder and the ending in one call.
  return Object.fromEntries(
    Object.entries(files).map(([path, load]) => [path.replace(/^.*\/|\.md$/g, ""), load]),
  );
}

/**
 * `map` makes a new array, so the sort leaves `CHAPTERS_META` in its written order.
 */
export const DOC_CHAPTERS: DocChapter[] = CHAPTERS_META.map((meta) => ({
  ...meta,
  content: FRENCH_FILES[meta.id] ?? missingText(meta),
})).sort((a, b) => a.number - b.number);

export const DEFAULT_CHAPTER_ID = "00-pourquoi-kvn";

/** In French where a chapter has no text in the reader's language. */
export function getChapter(id: string, language?: string): DocChapter | undefined {
  const found = DOC_CHAPTERS.find((each) => each.id === id);
  const english = language?.startsWith("en") ? ENGLISH_FILES[id] : undefined;
  // A copy, so the shared entry keeps its French loader. An id that isn't declared gives
  // undefined, even if an English file bears its name.
  return found && english ? { ...found, content: english } : found;
}

/**
 * Keeps the module loading when a declared chapter has no French file: it logs the gap at once and
 * returns a loader for a short notice.
 */
function missingText({ id, title }: Omit<DocChapter, "content">): () => Promise<string> {
  console.error(
    `[userDocs] Chapitre déclaré dans CHAPTERS_META mais fichier manquant : docs/user/${id}.md. ` +
      "Le serveur de développement n'a sans doute pas vu le nouveau fichier : redémarrez-le.",
  );
  const text = `# ${title}\n\n*Chapitre en cours de chargement. Redémarrez le serveur de dev si ce message persiste.*`;
  return async () => text;
}
