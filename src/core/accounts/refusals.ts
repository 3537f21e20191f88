import { i18n } from "../../i18n/i18n";
import type { AccountActionResult } from "./records";

export function refuse(
  reason: string,
  values: Record<string, string | number> = {},
): AccountActionResult {
  return { ok: false, error: i18n.t(`accountErrors.${reason}`, values) };
}

/** For changes that can't be judged, or kept, while a stored document isn't readable. */
export function documentsUnreachable(): Error {
  return new Error(i18n.t("accountErrors.backendUnreachable"));
}
