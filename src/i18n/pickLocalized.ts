/** Texts that lie beside the data, outside the catalogues of the interface. */
export function pickLocalized(
  french: string,
  english: string | undefined,
  isEnglish: boolean,
): string {
  return (isEnglish && english) || french;
}
