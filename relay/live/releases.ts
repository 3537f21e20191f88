import { RELEASE_MANIFEST_URL } from "../../src/platform/product";
import { answerJson } from "../answerText";
import type { Routes } from "../router";

const TIMEOUT_MS = 8000;

/** Asks the release feed for the page, which speaks to no foreign host itself. */
export const releaseRoutes: Routes = {
  "GET /releases/latest": async () => {
    try {
      const signal = AbortSignal.timeout(TIMEOUT_MS);
      const answer = await fetch(RELEASE_MANIFEST_URL, { cache: "no-store", signal });
      return answer.ok ? await answerJson(answer) : null;
    } catch {
      return null; // offline, or a build without a feed
    }
  },
};
