import { createReadStream, existsSync, readFileSync, statSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { extname, join, normalize, sep } from "node:path";
import { pipeline } from "node:stream";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".webmanifest": "application/manifest+json; charset=utf-8",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpeg": "image/jpeg",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".txt": "text/plain; charset=utf-8",
};

/** The build writes this where the start page's own script and styles need their nonce. */
const NONCE_PLACEHOLDER = "__CSP_NONCE__";

/**
 * Each start page gets its own nonce, and the offline cache keeps the page together
 * with the header that names it.
 */
export function sendStartPage(folder: string, response: ServerResponse, nonce: string): void {
  const file = join(folder, "index.html");
  if (!existsSync(file)) {
    response.writeHead(503, { "content-type": "text/plain; charset=utf-8" });
    response.end("The application isn't built yet: run npm start.\n");
    return;
  }
  response.writeHead(200, {
    "content-type": TYPES[".html"],
    "cache-control": "no-cache",
    "content-security-policy": contentSecurityPolicy(nonce),
  });
  response.end(readFileSync(file, "utf8").replaceAll(NONCE_PLACEHOLDER, nonce));
}

/** False when there is no such file, and for pages: those leave with their security policy only. */
export function sendFile(folder: string, path: string, response: ServerResponse): boolean {
  const file = normalize(join(folder, path));
  const type = extname(file).toLowerCase();
  if (type === ".html" || path.includes("\0") || !file.startsWith(folder + sep)) return false;
  if (!existsSync(file) || !statSync(file).isFile()) return false;
  const hasHashInName = path.startsWith("/assets/");
  response.writeHead(200, {
    "content-type": TYPES[type] ?? "application/octet-stream",
    "cache-control": hasHashInName ? "public, max-age=31536000, immutable" : "no-cache",
  });
  pipeline(createReadStream(file), response, () => {}); // a reader who leaves closes the file
  return true;
}

function contentSecurityPolicy(nonce: string): string {
  return [
    "default-src 'self'",
    `script-src 'self' 'nonce-${nonce}' 'wasm-unsafe-eval'`,
    `style-src 'self' 'nonce-${nonce}'`,
    "style-src-attr 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "font-src 'self'",
    "worker-src 'self' blob:",
    // The user's own model server is tested from the page. The last one is another device of
    // his network: no pattern describes those addresses, so `isPrivateHost` refuses the others.
    "connect-src 'self' http://localhost:* http://127.0.0.1:* http://*:*/v1/chat/completions http://*:*/transfer",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join("; ");
}
