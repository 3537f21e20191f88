/*
 * Carries requests to the finance data service over Node's own HTTP modules. A call waits for one
 * of six turns, then passes through the service client to `send`, which adds the cookies, makes
 * the exchange and keeps the new cookies. The cookies, the count of failures and the pause belong
 * to one client and are shared by all its calls. Network faults count towards the pause, while an
 * answer of any status clears the count; only afterwards are bad statuses of JSON answers turned
 * into errors.
 */
import { request as httpRequest, type IncomingHttpHeaders } from "node:http";
import { request as httpsRequest } from "node:https";
import { promisify } from "node:util";
import { gunzip } from "node:zlib";
import type { HttpAnswer, HttpClient, HttpOptions } from "../../src/core/market/httpClient";
import { createServiceClient, pauseAfter } from "../../src/core/market/serviceClient";
import { answerBytes, MAX_ANSWER_BYTES } from "../answerText";
import { HttpError } from "../router";
import { createCookieJar } from "./cookies";

const TIMEOUT_MS = 8_000; // a page gives up on its search after 10 seconds
/**
 * Also the number of failures in a row that starts the pause, which is one full round of parallel
 * requests.
 */
const AT_ONCE = 6;
const PAUSE_MS = 10_000;
/** Pages with long policies and many cookies pass the 16 KB that Node accepts by default. */
const MAX_HEADER_BYTES = 256 * 1024;

const unpack = promisify(gunzip);

const UNREACHABLE =
  "Les données de marché sont injoignables pour le moment : vérifiez la connexion à Internet, puis " +
  "réessayez. Pour essayer l'application sans réseau, avec des données fictives : npm run demo";
const LIMITED =
  "La source des données de marché limite le nombre de demandes. Réessayez dans un instant.";

/**
 * The relay's way to the finance data service. What reaches the page as a failure raises an
 * `HttpError` with the message to show; every other status is an answer.
 */
export function createServiceHttp(timeoutMs = TIMEOUT_MS): HttpClient {
  const cookies = createCookieJar();
  const takeTurn = limitAtOnce(AT_ONCE);
  let failuresInARow = 0;
  let pausedUntil = 0;

  async function send(url: URL, options: HttpOptions): Promise<HttpAnswer> {
    const cookie = cookies.headerFor(url);
    // The jar's cookie comes last, so it wins over a `cookie` header from the caller.
    const headers = { ...options.headers, ...(cookie && { cookie }) };
    const answer = await exchange(url, { ...options, headers }, timeoutMs);
    // Kept whatever the status is, so cookies set by a redirect or a refusal are there for the
    // next request.
    cookies.keep(url, answer.headers["set-cookie"] ?? []);
    return {
      status: answer.status,
      data: options.responseType === "json" ? parseJson(answer.text) : answer.text,
      headers: singleHeaders(answer.headers),
    };
  }

  // Warns on the first failure of a row only, or each waiting request would repeat the line. The
  // code stands in for the message, which is empty on some connection errors.
  function noteFailure(url: URL, error: unknown): void {
    failuresInARow += 1;
    if (failuresInARow === 1) {
      const { message, code } = error as NodeJS.ErrnoException;
      console.warn(
        `[relay] ${url.host} can't be reached (${message || code}). ` +
          "Without a network, npm run demo shows the application with made-up data.",
      );
    }
    // Hundreds of requests may be waiting for their turn to time out.
    if (failuresInARow >= AT_ONCE) pausedUntil = Date.now() + PAUSE_MS;
  }

  const request = createServiceClient(async (address, options = {}) => {
    // Tested when the turn has come, so requests that queued up before the pause fail at once too.
    // It is thrown outside the `catch` below and therefore doesn't prolong the pause.
    if (Date.now() < pausedUntil) throw new HttpError(502, UNREACHABLE);
    const url = new URL(address);
    for (const [name, value] of Object.entries(options.query ?? {})) {
      url.searchParams.set(name, value);
    }
    // Timeouts, broken connections and bodies that can't be unpacked all end here, and the page
    // gets one and the same message.
    const answer = await send(url, options).catch((error: unknown) => {
      noteFailure(url, error);
      throw new HttpError(502, UNREACHABLE);
    });
    failuresInARow = 0;
    return answer;
  });

  // The turn is held for the whole call to the service client, and a refusal is raised only after
  // that client has seen the answer.
  return (address, options = {}) =>
    takeTurn(async () => {
      const answer = await request(address, options);
      // Pages are part of signing in, where a refusal leads to the next step.
      if (options.responseType === "json") refuseFailures(answer);
      return answer;
    });
}

/** One request and its answer; redirects are left to the caller. */
function exchange(url: URL, { method = "GET", headers, body }: HttpOptions, timeoutMs: number) {
  const start = url.protocol === "http:" ? httpRequest : httpsRequest;
  return new Promise<{ status: number; headers: IncomingHttpHeaders; text: string }>(
    (resolve, reject) => {
      // Asks for gzip alone, the one packing that is undone below. The time limit runs from here
      // and isn't renewed when the headers arrive.
      const request = start(url, {
        method,
        headers: { ...headers, "accept-encoding": "gzip" },
        maxHeaderSize: MAX_HEADER_BYTES,
        signal: AbortSignal.timeout(timeoutMs),
      });
      request.on("error", reject);
      // Nobody awaits this listener, so an error has to reach `reject` by hand; otherwise the
      // caller would wait forever.
      request.on("response", async (response) => {
        try {
          const bytes = await answerBytes(response);
          // An answer without a body may still be marked as gzip, and unpacking zero bytes fails.
          const isPacked = response.headers["content-encoding"] === "gzip" && bytes.length > 0;
          // The limit holds for the unpacked size as well, since a small packed body can grow far
          // beyond it.
          const unpacked = isPacked
            ? await unpack(bytes, { maxOutputLength: MAX_ANSWER_BYTES })
            : bytes;
          const text = unpacked.toString("utf8");
          resolve({ status: response.statusCode ?? 0, headers: response.headers, text });
        } catch (error) {
          reject(error);
        }
      });
      request.end(body);
    },
  );
}

/**
 * Leaves out headers with several values, such as `set-cookie`, which `send` has already taken
 * from the full headers.
 */
function singleHeaders(headers: IncomingHttpHeaders): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).filter((entry): entry is [string, string] => {
      return typeof entry[1] === "string";
    }),
  );
}

/**
 * Other statuses, 401 and 404 among them, stay answers for the caller to judge.
 */
function refuseFailures(answer: HttpAnswer): void {
  const { status } = answer;
  if (status === 429) {
    throw new HttpError(429, LIMITED, { "retry-after": String(pauseAfter(answer)) });
  }
  if (status >= 500) {
    throw new HttpError(502, `La source des données de marché est en panne (erreur ${status}).`);
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null; // a page of the service's own in place of the answer
  }
}

/**
 * Runs at most `limit` tasks at once and lets the others wait in the order they came.
 */
function limitAtOnce(limit: number) {
  let running = 0;
  const waiting: (() => void)[] = [];
  return async <Result>(task: () => Promise<Result>): Promise<Result> => {
    if (running >= limit) await new Promise<void>((resolve) => waiting.push(resolve));
    else running += 1;
    try {
      return await task();
    } finally {
      // A finished or failed task hands its turn straight to the next one and leaves `running` as
      // it is. With six running and a seventh waiting, the count stays at 6; lowering it first
      // would let a newcomer slip in before the seventh wakes.
      const next = waiting.shift();
      if (next) next();
      else running -= 1;
    }
  };
}
