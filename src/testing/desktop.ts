/*
 * Replaces the page's `fetch` with direct calls of the relay's storage routes, so that documents
 * land in a real folder without any server. The page's global and the routes get the same secret.
 */
import { vi } from "vitest";
import { compileRoutes, decodeSegments, findRoute } from "../../relay/router";
import { withSecret } from "../../relay/secret";
import { storageRoutes } from "../../relay/storage";
import { RELAY_BASE_PATH } from "../platform/product";

/** The desktop shell around the page, with a relay that keeps the documents in the folder. */
export function installDesktop(folder: string): void {
  const relaySecret = "the shell's";
  const routes = compileRoutes(withSecret(relaySecret, storageRoutes(folder)));
  vi.stubGlobal("kvnDesktop", { relaySecret });
  vi.stubGlobal("fetch", async (url: string, { method = "GET", headers, body }: RequestInit) => {
    // The base path is cut off by its length alone, so each address must begin with it.
    const found = findRoute(routes, method, decodeSegments(url.slice(RELAY_BASE_PATH.length)));
    if (!found) return new Response("{}", { status: 404 });
    try {
      const request = { params: found.params, headers, body: body && JSON.parse(String(body)) };
      // A handler without an answer gives null, since undefined can't be written as JSON.
      return Response.json((await found.handler(request as never)) ?? null);
    } catch (error) {
      // What a handler raises arrives as a status of 500, not as a rejected fetch.
      return Response.json({ error: String(error) }, { status: 500 });
    }
  });
}
