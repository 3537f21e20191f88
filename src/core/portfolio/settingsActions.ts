import type { Settings } from "../settings/records";
import type { PortfolioActionContext } from "./actionContext";

export type SettingsChange = Partial<Settings> | ((stored: Settings) => Partial<Settings>);

export interface SettingsActions {
  /**
   * Merges the change and writes the whole record; a key given as undefined is removed.
   * A change built from the settings themselves (one key of a map) is given as a function:
   * built before their load has ended, it would drop what is stored. Raises when it can't be written:
   * then memory is as it was, too.
   */
  updateSettings: (change: SettingsChange) => Promise<void>;
}

const SETTINGS_NOT_LOADED =
  "Impossible d'enregistrer : le backend n'est pas accessible. Redémarre l'application puis ré-essaie.";

export function createSettingsActions(context: PortfolioActionContext): SettingsActions {
  const { get, set, whenStarted, saveSettings } = context;
  let runningSaves = 0;
  /** What memory held before the changes that aren't written yet. */
  let before: Partial<Settings> = {};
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
      const changesOf = (settings: Settings) =>
        typeof change === "function" ? change(settings) : change;
      const { settings: shown } = get();
      const changes = changesOf(shown);
      const replaced = Object.keys(changes).map((name) => [name, shown[name as keyof Settings]]);
      before = { ...Object.fromEntries(replaced), ...before };
      set({ settings: { ...shown, ...changes } });
      runningSaves += 1;
      try {
        // Another window may have changed other settings meanwhile.
        await saveSettings((settings) => ({ ...settings, ...changesOf(settings) }));
        before = {}; // whatever memory held was written
      } catch (failure) {
        if (runningSaves === 1) {
          set({ settings: { ...get().settings, ...before } });
          before = {};
        }
        throw failure;
      } finally {
        runningSaves -= 1;
      }
    },
  };
}
