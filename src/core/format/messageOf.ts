import { i18n } from "../../i18n/i18n";
import { RelayError } from "../../platform/relayClient";

/** Failures that say what happened in one language only, or in a programmer's words. */
function wordsFor(error: Error): string | undefined {
  if (error.name === "QuotaExceededError") return "common.storageFull";
  if (!(error instanceof RelayError)) return undefined;
  if (error.failure === "network") return "common.serverUnreachable";
  return error.failure === "timeout" ? "common.serverTimeout" : undefined;
}

/** The relay and the market's reader, which it shares with the page, speak French alone. */
const FRENCH_FAILURES: readonly [RegExp, key: string][] = [
  [/données de marché n'a donné aucun cours/, "marketNoQuotes"],
  [/données de marché a refusé de répondre/, "marketRefused"],
  [/données de marché est en panne/, "marketDown"],
  [/^(Instrument inconnu|Série inconnue)/, "unknownInstrument"],
  [/^Le serveur KVN a (répondu|donné)/, "serverTrouble"],
];

function inReadersLanguage(message: string): string {
  if (!i18n.language?.startsWith("en")) return message;
  const known = FRENCH_FAILURES.find(([pattern]) => pattern.test(message));
  return known ? i18n.t(`common.outside.${known[1]}`) : message;
}

/** What a failure says of itself. Whatever isn't an error is written out, or gives way to `otherwise`. */
export function messageOf(error: unknown, otherwise = String(error)): string {
  if (!(error instanceof Error)) return otherwise;
  const words = wordsFor(error);
  return words ? i18n.t(words) : inReadersLanguage(error.message);
}
