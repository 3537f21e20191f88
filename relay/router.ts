import type { IncomingHttpHeaders } from "node:http";
import { isRecord } from "../src/core/settings/storedValues";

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

/** What it returns is sent as JSON. */
export type Handler = (request: RelayRequest) => unknown | Promise<unknown>;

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
  path: string,
): { handler: Handler; params: Record<string, string> } | null {
  const asked = path.split("/").slice(1);
  for (const { segments, handler, ...route } of routes) {
    if (route.method !== method || segments.length !== asked.length) continue;
    const params: Record<string, string> = {};
    const matches = segments.every((segment, index) => {
      const value = asked[index] ?? "";
      if (!segment.startsWith(":")) return segment === value;
      params[segment.slice(1)] = decodeSegment(value);
      return value !== "";
    });
    if (matches) return { handler, params };
  }
  return null;
}

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment);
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
