import { i18n } from "../../../../i18n/i18n";

/** What of a browser's failure names its cause; the first that fits counts. */
const CAUSES: [signs: string[], key: string][] = [
  [["notallowed", "denied"], "cameraDenied"],
  [["notfound", "no camera"], "cameraNotFound"],
  [["secure context", "https"], "cameraInsecure"],
];

export function cameraErrorMessage(text: string): string {
  const lowerCase = text.toLowerCase();
  const cause = CAUSES.find(([signs]) => signs.some((sign) => lowerCase.includes(sign)));
  return cause
    ? i18n.t(`qrImport.errors.${cause[1]}`)
    : i18n.t("qrImport.errors.cameraGeneric", { detail: text });
}
