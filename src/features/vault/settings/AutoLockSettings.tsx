/*
 * Lets the user choose how many idle minutes pass before the vault locks, and whether hiding the
 * page locks it too. Both values come from the portfolio store and no copy is kept here, so the
 * controls show what the store holds. `useVaultAutoLock` subscribes to the same two fields and
 * restarts its watch when either changes.
 */
import { Clock } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { keepSettings } from "../../../core/portfolio/keepSettings";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { VAULT_AUTO_LOCK_CHOICES } from "../../../core/settings/normalize";
import type { Settings } from "../../../core/settings/records";
import { Checkbox } from "../../../ui/Checkbox";
import { RichText } from "../../../ui/RichText";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";

export function AutoLockSettings() {
  const { t } = useTranslation();
  const minutes = useStore(portfolioStore, (state) => state.settings.vaultAutoLockMinutes);
  const locksWhenHidden = useStore(portfolioStore, (state) => state.settings.vaultLockOnBackground);
  // Each control passes a patch with its own field alone, which leaves the other setting out of
  // the change. The switch works with strings: a stored 1 is shown as "1", and `Number` turns the
  // choice back, since the idle limit is calculated from this value.
  const change = (patch: Partial<Settings>) => keepSettings(patch);

  return (
    <section className="flex gap-3 border-t border-border pt-4">
      <Clock aria-hidden size={18} className="mt-px shrink-0 text-muted" />
      <div className="min-w-0 flex-1">
        <h3 className="font-semibold">{t("dialogs.vaultSettings.autoLock.title")}</h3>
        <p className="text-sm text-muted">{t("dialogs.vaultSettings.autoLock.description")}</p>
        <SegmentedSwitch
          label={t("dialogs.vaultSettings.autoLock.title")}
          className="my-3"
          value={String(minutes)}
          onChange={(chosen) => change({ vaultAutoLockMinutes: Number(chosen) })}
          options={VAULT_AUTO_LOCK_CHOICES.map((count) => ({
            value: String(count),
            label: t("dialogs.vaultSettings.autoLock.minuteOption", { count }),
            "data-testid": `autolock-${count}`,
          }))}
        />
        <Checkbox
          label={<RichText i18nKey="dialogs.vaultSettings.autoLock.lockOnBackgroundLabel" />}
          checked={locksWhenHidden}
          onChange={(vaultLockOnBackground) => change({ vaultLockOnBackground })}
        />
      </div>
    </section>
  );
}
