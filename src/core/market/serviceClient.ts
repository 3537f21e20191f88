import type { HttpAnswer, HttpClient } from "./httpClient";

/** Programs that present themselves as a whole browser are refused most of the time. */
const SHORT_NAME = "Mozilla/5.0";
const BROWSER_NAME =
  "Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/124.0 Mobile Safari/537.36";

/** As long as pages wait that aren't told when to ask again. */
const USUAL_PAUSE_S = 30;

/** Whether an answer refuses because of too many requests, and for how long, in seconds. */
export function pauseAfter({ status, headers }: HttpAnswer): number {
  if (status !== 429) return 0;
  const told = Number.parseInt(headers["retry-after"] ?? headers["Retry-After"] ?? "", 10);
  return Number.isNaN(told) ? USUAL_PAUSE_S : Math.max(told, 0);
}

/** How every request to the finance data service leaves, from the relay and from phones. */
export function createServiceClient(http: HttpClient): HttpClient {
  return pausingWhenLimited(underAcceptedName(http));
}

/** Keeps the name that was accepted last. A refusal counts when both names meet it. */
function underAcceptedName(http: HttpClient): HttpClient {
  let acceptedName = SHORT_NAME;
  return async (url, options = {}) => {
    const askAs = (name: string) =>
      http(url, { ...options, headers: { ...options.headers, "User-Agent": name } });
    const name = acceptedName;
    const answer = await askAs(name);
    if (!isRefused(answer)) return answer;
    const otherName = name === SHORT_NAME ? BROWSER_NAME : SHORT_NAME;
    const otherAnswer = await askAs(otherName);
    if (isRefused(otherAnswer)) return answer;
    acceptedName = otherName;
    return otherAnswer;
  };
}

const isRefused = ({ status }: HttpAnswer) => status === 429 || status === 403;

/**
 * Leaves the service alone after too many requests: those that follow are refused too, with the
 * seconds that are left. Only those for data, as a visitor without a session is refused alike.
 */
function pausingWhenLimited(http: HttpClient): HttpClient {
  let pausedUntil = 0;
  return async (url, options = {}) => {
    if (options.responseType !== "json") return http(url, options);
    const leftS = Math.ceil((pausedUntil - Date.now()) / 1000);
    if (leftS > 0) return { status: 429, data: null, headers: { "retry-after": String(leftS) } };
    const answer = await http(url, options);
    const pauseS = pauseAfter(answer);
    if (pauseS > 0) pausedUntil = Date.now() + pauseS * 1000;
    return answer;
  };
}
