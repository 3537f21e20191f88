import { createHash, timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { DESKTOP_SECRET_HEADER } from "../src/platform/desktopBridge";
import { HttpError, type Routes } from "./router";

const digest = (text: string) => createHash("sha256").update(text).digest();

/** Takes as long for a good guess as for a bad one. */
export function isSecret(given: IncomingMessage["headers"][string], secret: string): boolean {
  return typeof given === "string" && timingSafeEqual(digest(given), digest(secret));
}

/** The same routes, for those who know the secret only. */
export function withSecret(secret: string, routes: Routes): Routes {
  return Object.fromEntries(
    Object.entries(routes).map(([route, handler]) => [
      route,
      (request) => {
        if (!isSecret(request.headers[DESKTOP_SECRET_HEADER], secret)) {
          throw new HttpError(403, "Ces documents appartiennent à l'application de bureau.");
        }
        return handler(request);
      },
    ]),
  );
}
