import { isOutOfMemoryError } from "../../src/features/ai/addresses";
import { isRecord } from "../router";

type RefusalKind =
  "invalid_key" | "rate_limit" | "no_credit" | "too_long" | "unavailable" | "unknown";

/** What the provider refused, in words for the user. It never holds the key. */
export class ProviderError extends Error {
  override name = "ProviderError";

  constructor(
    message: string,
    readonly kind: RefusalKind,
    /** 0 when no answer came. */
    readonly status = 0,
  ) {
    super(message);
  }
}

export function tooLong(model: string, status: number): ProviderError {
  const advice = "Envoyez-en moins à la fois ou choisissez un autre modèle.";
  return new ProviderError(
    `La demande est trop longue pour ${model}. ${advice}`,
    "too_long",
    status,
  );
}

// The same trouble comes under many numbers: an empty account as 400, 401, 402, 403 or 429. So the
// words count first, and the number only where they say nothing.
const TOO_LONG =
  /context.?(length|window)|(is|are|request|prompt).too.(long|large)|reduce the length|maximum prompt length|input token count/i;
const NO_CREDIT =
  /insufficient.{0,20}(credit|balance|quota)|credit balance|(any|available|more) credits|credits? (is|are|have been) (depleted|exhausted)|spending (limit|cap)|billing.(hard.limit|not.active)|key limit exceeded|api usage limits|inactive subscription/i;
const REFUSED_KEY =
  /api.?key.{0,20}(not valid|invalid|incorrect|expired|leaked)|(not valid|invalid|incorrect|wrong).{0,10}api.?key/i;
const RATE_LIMIT = /rate.?limit|too many requests|resource.?exhausted/i;
const PER_DAY = /per.?day|daily|\b[RT]PD\b|journali/i;

/** `words` are the provider's own, as it sent them. */
export function refusal(
  label: string,
  model: string,
  status: number,
  words: string,
): ProviderError {
  const refused = (message: string, kind: RefusalKind) => new ProviderError(message, kind, status);
  if (isOutOfMemoryError(words)) {
    return refused(`Mémoire insuffisante pour charger ${model}.`, "unknown");
  }
  if (status === 413 || TOO_LONG.test(words)) return tooLong(model, status);
  if (status === 402 || NO_CREDIT.test(words)) {
    return refused(`Crédit ${label} épuisé.`, "no_credit");
  }
  // A 403 alone may as well mean a country, a model or an address that is closed.
  if (status === 401 || REFUSED_KEY.test(words) || (status === 403 && /permission/i.test(words))) {
    return refused(`Clé API ${label} invalide ou refusée.`, "invalid_key");
  }
  if (status === 429 || RATE_LIMIT.test(words)) {
    return PER_DAY.test(words)
      ? refused(`Quota journalier ${label} atteint.`, "rate_limit")
      : refused(`Trop de requêtes par minute pour ${label}.`, "rate_limit");
  }
  if (status === 404) return refused(`${label} ne connaît pas le modèle ${model}.`, "unknown");
  if (status >= 500) return refused(`${label} est indisponible (HTTP ${status}).`, "unavailable");
  const number = status >= 400 ? ` (HTTP ${status})` : "";
  return refused(`${label} a refusé la requête${number}.`, "unknown");
}

/** Some providers report a failure within an answer of 200, at times with the number that it would have had. */
export function reportedFailure(
  answer: Record<string, unknown>,
): { status: number; words: string } | undefined {
  const [choice] = Array.isArray(answer.choices) ? answer.choices : [];
  const error = answer.error || (isRecord(choice) && choice.error);
  if (!error) return undefined;
  const numbers = isRecord(error) ? [error.code, error.status].map(Number) : [];
  const status = numbers.find((number) => number >= 400 && number < 600) ?? 200;
  return { status, words: JSON.stringify(error) };
}
