/*
 * Explains an empty search result and suggests what to type instead. The query is sorted by its
 * shape alone, the shape picks at most one piece of advice, and a folding list of ticker suffixes
 * follows whatever the shape was. The tag table is also used by the search box for its own
 * translated texts.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { RichText } from "../RichText";

const TEXTS = "discovery.stockSearch";

/**
 * The text field ends a translation key and is the React key too, so it must be unique. Suffix and
 * example may be left out, and then nothing is drawn for them.
 */
const CONVENTIONS = [
  { suffix: ".SS", text: "shanghai", example: "603993.SS" },
  { suffix: ".SZ", text: "shenzhen", example: "000858.SZ" },
  { suffix: ".HK", text: "hongKong", example: "3993.HK" },
  { suffix: ".TO / .V", text: "toronto", example: "NXE.TO" },
  { suffix: ".AX", text: "australia", example: "LYC.AX" },
  { suffix: ".PA / .DE / .L / .MI", text: "europe" },
  { text: "us", example: "AAPL" },
];

/**
 * Maps tag names in the translated texts to elements. A tag used in a translation needs its entry
 * here.
 */
export const searchTextTags = {
  c: (text: ReactNode) => <code>{text}</code>,
  ct: (text: ReactNode) => <code>{text}</code>,
  q: (text: ReactNode) => (
    <q className="font-semibold wrap-break-word [&:lang(fr)]:[quotes:'«_'_'_»']">{text}</q>
  ),
  hl: (text: ReactNode) => <strong className="font-semibold text-warning">{text}</strong>,
  ex: (text: ReactNode) => <em>{text}</em>,
};

type QueryShape = "bloomberg" | "numeric" | "isin" | "name";

/**
 * "AAPL:US" is bloomberg, "603993" numeric, and two letters followed by ten letters or digits
 * isin. The three patterns exclude one another; the rest is a name.
 */
function queryShape(query: string): QueryShape {
  if (/^[a-z0-9.-]+\s*:\s*[a-z]{2,5}$/i.test(query)) return "bloomberg";
  if (/^\d+$/.test(query.trim())) return "numeric";
  return /^[A-Z]{2}[A-Z0-9]{10}$/i.test(query.trim()) ? "isin" : "name";
}

/** The advice that fits what was typed; none for a number that names no known market. */
function adviceKey(query: string): string | null {
  const shape = queryShape(query);
  if (shape === "name") return "checkSpelling";
  // Six digits get advice, so "603993" does and "3993" doesn't.
  if (shape === "numeric" && query.length !== 6) return null;
  // The shape itself becomes the end of the translation key, so renaming one means renaming its
  // text.
  return shape;
}

/** What to try when a search found nothing. */
export function StockSearchNoResults({ query }: { query: string }) {
  const { t } = useTranslation();
  const advice = adviceKey(query);
  return (
    <div className="space-y-2 p-3 text-sm text-muted">
      <p className="text-base text-text">
        <RichText i18nKey={`${TEXTS}.noResults.title`} values={{ query }} tags={searchTextTags} />
      </p>
      {advice && (
        <p>
          <RichText
            i18nKey={`${TEXTS}.noResults.${advice}`}
            values={{ query }}
            tags={searchTextTags}
          />
        </p>
      )}
      <details>
        <summary className="py-2.5 font-medium text-brand max-sm:py-3">
          {t(`${TEXTS}.conventions.summary`)}
        </summary>
        <ul className="space-y-1">
          {CONVENTIONS.map(({ suffix, text, example }) => (
            <li key={text}>
              {suffix && <code>{suffix}</code>} {t(`${TEXTS}.conventions.${text}`)}{" "}
              {example && <code>{example}</code>}
            </li>
          ))}
          <li className="border-t border-border pt-2">
            <RichText i18nKey={`${TEXTS}.conventions.isin`} tags={searchTextTags} />
          </li>
        </ul>
      </details>
      <p>
        <RichText i18nKey={`${TEXTS}.renamedTip`} tags={searchTextTags} />
      </p>
    </div>
  );
}
