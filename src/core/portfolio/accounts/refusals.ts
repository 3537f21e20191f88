import { i18n } from "../../../i18n/i18n";
import { type Refusal, refuse as refuseWith } from "../../format/refusal";

export function refuse(reason: string, values?: Record<string, string | number>): Refusal {
  return refuseWith(`accountErrors.${reason}`, values);
}

/** For changes that can't be judged, or kept, while a stored document isn't readable. */
export function documentsUnreachable(): Error {
  return new Error(i18n.t("accountErrors.backendUnreachable"));
}
