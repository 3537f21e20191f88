import type { HttpAnswer, HttpClient } from "./httpClient";

/** As long as pages wait that aren't told when to ask again. */
const USUAL_PAUSE_S = 30;

/** Whether an answer refuses because of too many requests, and for how long, in seconds. */
export function pauseAfter({ status, headers }: HttpAnswer): number {
  if (status !== 429) return 0;
  const told = Number.parseInt(headers["retry-after"] ?? headers["Retry-After"] ?? "", 10);
  return Number.isNaN(told) ? USUAL_PAUSE_S : Math.max(told, 0);
}

/**
 * Leaves the service alone after such a refusal: the requests that follow get it too, with the
 * seconds that are left. Only those for data, as a visitor without a session is refused alike.
 */
export function pausingWhenLimited(http: HttpClient): HttpClient {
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
