import { useTranslation } from "react-i18next";

/** Texts that lie beside the data, outside the catalogues of the interface. */
export function pickLocalized(
  french: string,
  english: string | undefined,
  isEnglish: boolean,
): string {
  return (isEnglish && english) || french;
}

export function usePickLocalized(): (french: string, english: string | undefined) => string {
  const { i18n } = useTranslation();
  const isEnglish = i18n.language.startsWith("en");
  return (french, english) => pickLocalized(french, english, isEnglish);
}
