import type { Settings } from "../settings/records";
import type { PortfolioActionContext } from "./actionContext";

type SettingsChange = Partial<Settings> | ((stored: Settings) => Partial<Settings>);

export interface SettingsActions {
  /**
   * Merges the change and writes the whole record; a key given as undefined is removed.
   * A change built from the settings themselves (one key of a map) is given as a function:
   * built before their load has ended, it would drop what is stored.
   */
  updateSettings: (change: SettingsChange) => Promise<void>;
}

const SETTINGS_NOT_LOADED =
  "Impossible d'enregistrer : le backend n'est pas accessible. Redémarre l'application puis ré-essaie.";

export function createSettingsActions(context: PortfolioActionContext): SettingsActions {
  const { get, set, whenStarted, saveSettings } = context;
  return {
    updateSettings: async (change) => {
      // Only then: a field bound to a setting has to follow the typing at once.
      if (!get()._settingsLoaded) await whenStarted();
      if (!get()._settingsLoaded) {
        console.warn(
          "[updateSettings] réglages pas encore chargés — enregistrement refusé pour préserver les clés API sur le disque.",
        );
        set({ error: SETTINGS_NOT_LOADED });
        return;
      }
      const changed = (settings: Settings) => ({
        ...settings,
        ...(typeof change === "function" ? change(settings) : change),
      });
      set({ settings: changed(get().settings) });
      // Another window may have changed other settings meanwhile.
      await saveSettings(changed);
    },
  };
}
