import { createInstance } from "i18next";
import { initReactI18next } from "react-i18next";
import { type Language, readSavedLanguage } from "./language";

const catalogues = {
  fr: () => import("./fr").then((module) => module.messagesFr),
  en: () => import("./en").then((module) => module.messagesEn),
};

/** The one translator: screens reach it through `useTranslation`, everything else through `i18n.t`. */
export const i18n = createInstance();

async function loadCatalogue(language: Language): Promise<void> {
  if (i18n.hasResourceBundle(language, "translation")) return;
  i18n.addResourceBundle(language, "translation", await catalogues[language]());
}

/** Must be awaited before anything is shown. */
export async function startTranslator(language: Language = readSavedLanguage()): Promise<void> {
  if (!i18n.isInitialized) {
    await i18n.use(initReactI18next).init({
      lng: language,
      fallbackLng: false,
      // French counts of a million fall in the class "many", which no text has.
      // `keepTwoPluralClasses` gives them the class "other".
      interpolation: { escapeValue: false }, // React escapes what it shows
      returnEmptyString: true,
      postProcess: "frenchSpaces", // the page registers it; tests read the texts as they are written
      resources: { [language]: { translation: await catalogues[language]() } },
      react: { useSuspense: false, bindI18n: "languageChanged" },
    });
    keepTwoPluralClasses();
  }
  await loadCatalogue(language);
  if (i18n.language !== language) await i18n.changeLanguage(language);
}

export async function switchLanguage(language: Language): Promise<void> {
  await loadCatalogue(language);
  await i18n.changeLanguage(language);
}

/** The catalogues know the plural classes "one" and "other" alone. */
function keepTwoPluralClasses(): void {
  const resolver = i18n.services.pluralResolver as {
    getSuffix: (code: string, count: number, options?: object) => string;
  };
  const getSuffix = resolver.getSuffix.bind(resolver);
  resolver.getSuffix = (code, count, options) => {
    const suffix = getSuffix(code, count, options);
    return suffix.endsWith("many") ? "_other" : suffix;
  };
}
