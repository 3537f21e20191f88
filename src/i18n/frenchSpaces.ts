import type { PostProcessorModule } from "i18next";

const BEFORE_PUNCTUATION = /(?<=\S) (?=[?!;%€»]|:(?!-))/g;
const AFTER_OPENING_QUOTE = /(?<=«) (?=\S)/g;

/**
 * French sets a space before its double punctuation marks and inside its quotation marks. Unless
 * it binds them, a line may begin with such a mark. (":-" belongs to a table in Markdown.)
 */
export function bindFrenchPunctuation(text: string): string {
  return text.replace(BEFORE_PUNCTUATION, "\u00a0").replace(AFTER_OPENING_QUOTE, "\u00a0");
}

/** English writes "-€5": a line that ended after the minus would show a debt as money. */
export const bindMinus = (text: string) => text.replace(/-(?=\p{Sc})/gu, "-\u2060");

/** Sets the texts as they are shown; the catalogues keep plain spaces, which are easier to write. */
export const frenchSpaces: PostProcessorModule = {
  type: "postProcessor",
  name: "frenchSpaces",
  process: (text, _key, _options, translator) => {
    if (typeof text !== "string") return text;
    return translator.language === "fr" ? bindFrenchPunctuation(text) : bindMinus(text);
  },
};
