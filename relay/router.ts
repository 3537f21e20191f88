import type { IncomingHttpHeaders } from "node:http";
import { isRecord } from "../src/core/storage/storedValues";

export { isRecord };

export interface RelayRequest {
  params: Record<string, string>;
  query: URLSearchParams;
  /** The parsed JSON body; check it before use. Never log it: it can carry the user's API keys. */
  body: unknown;
  headers: IncomingHttpHeaders;
  /** Aborted when the page gave up waiting. */
  signal: AbortSignal;
}

/** Marks what the relay itself asks of an address that the user typed. */
export const FROM_RELAY = "x-kvn-relay";

/** What it returns is sent as JSON. */
type Handler = (request: RelayRequest) => unknown | Promise<unknown>;

/** "GET /quotes/history/:symbol" to the function that answers it. */
export type Routes = Record<string, Handler>;

/** An answer other than 200; the page shows its message. */
export class HttpError extends Error {
  override name = "HttpError";

  constructor(
    readonly status: number,
    message: string,
    readonly headers: Record<string, string> = {},
  ) {
    super(message);
  }
}

interface CompiledRoute {
  method: string;
  segments: string[];
  handler: Handler;
}

export function compileRoutes(routes: Routes): CompiledRoute[] {
  return Object.entries(routes).map(([route, handler]) => {
    const [method = "", path = ""] = route.split(" ");
    return { method, segments: path.split("/").slice(1), handler };
  });
}

export function findRoute(
  routes: CompiledRoute[],
  method: string,
  asked: string[],
): { handler: Handler; params: Record<string, string> } | null {
  for (const { segments, handler, ...route } of routes) {
    if (route.method !== method || segments.length !== asked.length) continue;
    const params: Record<string, string> = {};
    const matches = segments.every((segment, index) => {
      const value = asked[index] ?? "";
      if (!segment.startsWith(":")) return segment === value;
      params[segment.slice(1)] = value;
      return value !== "";
    });
    if (matches) return { handler, params };
  }
  return null;
}

/** The parts of a path in their normal form: one address has many spellings, and every check sees this one. */
export function decodeSegments(path: string): string[] {
  try {
    return path.split("/").slice(1).map(decodeURIComponent);
  } catch {
    throw new HttpError(400, "Adresse illisible.");
  }
}

/** A text field of a JSON body, or an empty text. */
export function textField(body: unknown, name: string): string {
  const value = isRecord(body) ? body[name] : undefined;
  return typeof value === "string" ? value : "";
}

/** The texts of a list in a JSON body; anything else in it is left out. */
export function textList(body: unknown, name: string): string[] {
  const value = isRecord(body) ? body[name] : undefined;
  return Array.isArray(value) ? value.filter((item) => typeof item === "string") : [];
}
