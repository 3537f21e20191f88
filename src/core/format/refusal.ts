import { i18n } from "../../i18n/i18n";

/** A rule said no, which is no fault: the user is shown the text as it is. */
export interface Refusal {
  ok: false;
  error: string;
}

export function refuse(key: string, values: Record<string, unknown> = {}): Refusal {
  return { ok: false, error: i18n.t(key, values) };
}
