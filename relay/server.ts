/*
 * Serves the built application and its API from one HTTP server. Each request has its address read
 * and its caller checked before anything else; then the first path segment decides: "api" goes to
 * a route handler and comes back as JSON, the rest goes to the pages. Refusals are thrown as
 * HttpError from any depth and become an answer in one place, sendError.
 */
import { randomBytes } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { resolve } from "node:path";
import { messageOf } from "../src/core/format/messageOf";
import { sendFile, sendStartPage } from "./pages";
import {
  compileRoutes,
  decodeSegments,
  FROM_RELAY,
  findRoute,
  HttpError,
  type Routes,
} from "./router";

const MAX_BODY_BYTES = 64 * 1024 * 1024; // a journal of 100,000 entries, or a few screenshots
/**
 * IPv6 keeps its brackets here, as in the Host header.
 */
const LOCAL_NAMES = new Set(["localhost", "127.0.0.1", "[::1]"]);

interface RelayOptions {
  routes: Routes;
  /** The built application. */
  pages: string;
}

export function createRelay({ routes, pages }: RelayOptions): Server {
  const compiled = compileRoutes(routes);
  const folder = resolve(pages);

  return createServer(async (request, response) => {
    // Set before anything can fail, so error answers carry these headers too.
    response.setHeader("x-content-type-options", "nosniff");
    response.setHeader("referrer-policy", "no-referrer");
    response.setHeader("cross-origin-resource-policy", "same-origin");
    try {
      const url = readAddress(request.url ?? "/");
      const [room = "", ...segments] = decodeSegments(url.pathname);
      const isApi = room === "api";
      refuseForeignCallers(request, isApi);
      // The await matters: without it a rejected handler would slip past the catch below.
      if (isApi) await answer(compiled, request, response, segments, url.searchParams);
      else sendPage(folder, request, response, [room, ...segments]);
    } catch (error) {
      sendError(response, error);
    }
  });
}

/**
 * The address must start with a slash, since other first characters would become part of the host
 * name: ".example/a" would give the host "localhost.example".
 */
function readAddress(address: string): URL {
  const whole = `http://localhost${address}`;
  if (!address.startsWith("/") || !URL.canParse(whole)) {
    throw new HttpError(400, "Adresse illisible.");
  }
  return new URL(whole);
}

/**
 * Other web sites can make the browser call this machine. Their pages carry a foreign
 * Origin, or reach us under a foreign host name that they pointed at 127.0.0.1.
 */
function refuseForeignCallers(request: IncomingMessage, isApi: boolean): void {
  const host = request.headers.host ?? "";
  // A missing Host header becomes an empty name and is refused as well.
  if (!LOCAL_NAMES.has(hostName(host))) throw new HttpError(403, "Foreign host name refused.");
  const { origin } = request.headers;
  // The port counts too: a page from localhost:3000 can't call localhost:4000. Requests without an
  // Origin pass this check.
  if (origin && origin !== `http://${host}`) throw new HttpError(403, "Foreign origin refused.");
  // For the API only, so a link on another site can still open a page.
  if (isApi && request.headers["sec-fetch-site"] === "cross-site") {
    throw new HttpError(403, "Foreign origin refused.");
  }
  // Given its own address as that of a model server, the relay would call itself with its own rights.
  if (request.headers[FROM_RELAY]) throw new HttpError(508, "The relay doesn't answer itself.");
}

/**
 * Only digits after the last colon go: "[::1]:4000" becomes "[::1]".
 */
function hostName(host: string): string {
  return host.replace(/:\d+$/, "");
}

function sendPage(
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
  segments: string[],
): void {
  const path = `/${segments.join("/")}`;
  const host = request.headers.host ?? "";
  if (hostName(host) !== "localhost") {
    // One name, one origin: under another one the browser would show an empty portfolio.
    response.writeHead(307, {
      location: `http://localhost:${host.split(":").at(-1)}${encodeURI(path)}`,
    });
    response.end();
    return;
  }
  if (sendFile(folder, path, response)) return;
  // A missing asset must fail: with the start page instead, the browser would get HTML where it
  // expects a script or a style.
  if (segments[0] === "assets") throw new HttpError(404, "Not found.");
  // Other unknown paths get the start page, with fresh random text for each response.
  sendStartPage(folder, response, randomBytes(16).toString("base64"));
}

async function answer(
  routes: ReturnType<typeof compileRoutes>,
  request: IncomingMessage,
  response: ServerResponse,
  segments: string[],
  query: URLSearchParams,
): Promise<void> {
  const route = findRoute(routes, request.method ?? "GET", segments);
  if (!route) throw new HttpError(404, "Not found.");
  const aborter = new AbortController();
  // Lets a handler stop when the caller leaves. The event also follows a finished answer, when the
  // handler has already returned.
  response.on("close", () => aborter.abort());
  // The body is read in full first, so a handler doesn't run for one that is too large, empty or
  // not JSON.
  const result = await route.handler({
    params: route.params,
    query,
    body: await readJsonBody(request),
    headers: request.headers,
    signal: aborter.signal,
  });
  // JSON has no undefined: a handler that returns nothing answers null.
  sendJson(response, 200, result ?? null);
}

async function readJsonBody(request: IncomingMessage): Promise<unknown> {
  if (request.method !== "POST" && request.method !== "PUT") return undefined;
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    // Counted as the bytes arrive, whatever length the request announces.
    size += chunk.length;
    if (size > MAX_BODY_BYTES) throw new HttpError(413, "The request is too large.");
    chunks.push(chunk);
  }
  if (size === 0) throw new HttpError(400, "The request is empty.");
  // A form of a foreign page can't send this type without asking first.
  if (!request.headers["content-type"]?.startsWith("application/json")) {
    throw new HttpError(415, "JSON expected.");
  }
  try {
    // Joined before decoding, because a character of several bytes may be split between two
    // chunks.
    return JSON.parse(Buffer.concat(chunks).toString("utf8"));
  } catch {
    // Without this, the SyntaxError would end as a 500 instead of a 400.
    throw new HttpError(400, "The request isn't valid JSON.");
  }
}

function sendJson(
  response: ServerResponse,
  status: number,
  value: unknown,
  headers: Record<string, string> = {},
): void {
  // Once the headers are out, or the connection is gone, a second answer can't be written.
  if (response.headersSent || response.destroyed) return;
  const text = JSON.stringify(value); // first: what can't be written must still become an error
  response.writeHead(status, {
    ...headers,
    "content-type": "application/json; charset=utf-8",
    "cache-control": "no-store",
  });
  response.end(text);
}

/**
 * An HttpError keeps its status and headers and isn't logged. Anything else is unexpected: it goes
 * to the console and out as a 500 with its message.
 */
function sendError(response: ServerResponse, error: unknown): void {
  if (error instanceof HttpError) {
    sendJson(response, error.status, { error: error.message }, error.headers);
    return;
  }
  const message = messageOf(error);
  console.error(`[relay] ${message}`);
  sendJson(response, 500, { error: message });
}
