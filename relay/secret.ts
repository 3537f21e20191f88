import { createHash, timingSafeEqual } from "node:crypto";
import { DESKTOP_SECRET_HEADER } from "../src/platform/desktopBridge";
import { HttpError, type Routes } from "./router";

const digest = (text: string) => createHash("sha256").update(text).digest();

/** The same routes, for those who know the secret only. */
export function withSecret(secret: string, routes: Routes): Routes {
  const expected = digest(secret);
  return Object.fromEntries(
    Object.entries(routes).map(([route, handler]) => [
      route,
      (request) => {
        const given = request.headers[DESKTOP_SECRET_HEADER];
        if (typeof given !== "string" || !timingSafeEqual(digest(given), expected)) {
          throw new HttpError(403, "Ces documents appartiennent à l'application de bureau.");
        }
        return handler(request);
      },
    ]),
  );
}
