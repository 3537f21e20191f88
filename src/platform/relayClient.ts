import { DESKTOP_SECRET_HEADER, desktopBridge } from "./desktopBridge";
import { RELAY_BASE_PATH } from "./product";

const DEFAULT_TIMEOUT_MS = 30_000;

type RelayFailure = "timeout" | "network" | "status";

/**
 * Tells what went wrong and never what was sent: a request can carry the whole
 * settings document, API keys included.
 */
export class RelayError extends Error {
  override name = "RelayError";

  constructor(
    message: string,
    readonly path: string,
    readonly failure: RelayFailure,
    /** 0 when no answer came. */
    readonly status = 0,
    /** Names in lower case. */
    readonly headers: Record<string, string> = {},
  ) {
    super(message);
  }
}

interface RequestOptions {
  query?: Record<string, string | undefined>;
  timeoutMs?: number;
  signal?: AbortSignal;
  /** Sent to its end also when the page is being left. */
  keepalive?: boolean;
}

const LONG_TEXT = 1_000_000;

/** The page stands still for seconds while the browser takes a very long text, but not a blob. */
const bodyOf = (json: string) => (json.length > LONG_TEXT ? new Blob([json]) : json);

async function request<Answer>(
  method: string,
  path: string,
  jsonBody: string | undefined,
  { query = {}, timeoutMs = DEFAULT_TIMEOUT_MS, signal, keepalive = false }: RequestOptions,
): Promise<Answer> {
  const given = Object.entries(query).filter((entry): entry is [string, string] => !!entry[1]);
  const search = given.length > 0 ? `?${new URLSearchParams(given)}` : "";
  const timeout = AbortSignal.timeout(timeoutMs);
  let response: Response;
  let text: string;
  try {
    response = await fetch(`${RELAY_BASE_PATH}${path}${search}`, {
      method,
      keepalive,
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
      headers: {
        ...(jsonBody !== undefined && { "content-type": "application/json" }),
        ...documentRights(path),
      },
      ...(jsonBody !== undefined && { body: bodyOf(jsonBody) }),
    });
    text = await response.text();
  } catch {
    throw timeout.aborted
      ? new RelayError(`Le serveur KVN n'a pas répondu à temps (${path}).`, path, "timeout")
      : new RelayError(`Le serveur KVN n'est pas joignable (${path}).`, path, "network");
  }
  if (!response.ok) throw refusal(path, response, text);
  return readJson(path, response, text) as Answer;
}

function documentRights(path: string): Record<string, string> {
  const isForDocuments = path === "/storage" || path.startsWith("/storage/");
  const secret = isForDocuments ? desktopBridge()?.relaySecret : undefined;
  return secret ? { [DESKTOP_SECRET_HEADER]: secret } : {};
}

function refusal(path: string, response: Response, text: string): RelayError {
  let reason: unknown;
  try {
    reason = JSON.parse(text).error;
  } catch {
    // An answer without a reason of its own.
  }
  const message =
    typeof reason === "string" && reason
      ? reason
      : `Le serveur KVN a répondu ${response.status} (${path}).`;
  return new RelayError(
    message,
    path,
    "status",
    response.status,
    Object.fromEntries(response.headers),
  );
}

function readJson(path: string, response: Response, text: string): unknown {
  if (text === "") return null;
  try {
    return JSON.parse(text);
  } catch {
    // Typically the start page of a server that isn't the relay.
    const message = `Le serveur KVN a donné une réponse illisible (${path}).`;
    throw new RelayError(message, path, "status", response.status);
  }
}

export const relay = {
  get: <Answer>(path: string, options: RequestOptions = {}) =>
    request<Answer>("GET", path, undefined, options),
  post: <Answer>(path: string, body: unknown, options: RequestOptions = {}) =>
    request<Answer>("POST", path, JSON.stringify(body), options),
  /** For a body that is JSON text already. */
  postJson: <Answer>(path: string, json: string, options: RequestOptions = {}) =>
    request<Answer>("POST", path, json, options),
  delete: (path: string, options: RequestOptions = {}) =>
    request<unknown>("DELETE", path, undefined, options),
};

export function isRequestTimeout(error: unknown): boolean {
  return error instanceof RelayError && error.failure === "timeout";
}
