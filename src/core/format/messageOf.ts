import { i18n } from "../../i18n/i18n";
import { RelayError } from "../../platform/relayClient";

/** Failures that say what happened in one language only, or in a programmer's words. */
function wordsFor(error: Error): string | undefined {
  if (error.name === "QuotaExceededError") return "common.storageFull";
  if (!(error instanceof RelayError)) return undefined;
  if (error.failure === "network") return "common.serverUnreachable";
  return error.failure === "timeout" ? "common.serverTimeout" : undefined;
}

/** What a failure says of itself. Whatever isn't an error is written out, or gives way to `otherwise`. */
export function messageOf(error: unknown, otherwise = String(error)): string {
  if (!(error instanceof Error)) return otherwise;
  const words = wordsFor(error);
  return words ? i18n.t(words) : error.message;
}
