import { alertSaveFailure } from "../requests/saveFailure";
import { portfolioStore } from "./portfolioStore";
import type { SettingsChange } from "./settingsActions";

let isTelling = false;

/** For a choice that is kept at once. Where it can't be, the user is told: once, however fast he types. */
export async function keepSettings(change: SettingsChange): Promise<void> {
  try {
    await portfolioStore.getState().updateSettings(change);
  } catch (failure) {
    if (isTelling) return;
    isTelling = true;
    await alertSaveFailure(failure);
    isTelling = false;
  }
}
