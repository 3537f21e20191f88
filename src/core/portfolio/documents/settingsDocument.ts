/*
 * Ties the settings in the store's state to a stored document of their own. Reading and taking
 * share the flag `_settingsLoaded`: `take` sets it together with the change, and `read` looks at
 * it to tell a start from a later reading.
 */
import { normalizeSettings } from "../../settings/normalize";
import { settingsAtStart } from "../../settings/startup";
import { markVersionLaunched } from "../../settings/whatsNew";
import { createDocumentLife, type DocumentLife } from "../../storage/documentLife";
import { documentsUnreachable } from "../accounts/refusals";
import type { PortfolioState, StoreAccess } from "../state";

/** The user's settings, API keys included: the portfolio store only holds them in memory. */
export function createSettingsDocument(
  { get, set }: StoreAccess,
  readAgain: () => Promise<void>,
): DocumentLife<Pick<PortfolioState, "settings">> {
  return createDocumentLife({
    key: "settings",
    name: "portfolioStore",
    preserved: "les clés API",
    unreadable: documentsUnreachable,
    readAgain,
    read: (stored) => {
      // A later reading just normalizes: it marks no launch and asks for no rewrite.
      if (get()._settingsLoaded) return { data: { settings: normalizeSettings(stored) } };
      // Null means that no settings were stored yet.
      markVersionLaunched(stored !== null);
      const { settings, rewrite } = settingsAtStart(stored);
      return { data: { settings }, rewrite };
    },
    write: ({ settings }) => settings,
    memory: {
      current: get,
      take: (change) => set({ ...change, _settingsLoaded: true }),
      wasRead: () => get()._settingsLoaded,
    },
  });
}
