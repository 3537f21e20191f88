/*
 * Shows whether a vault is set up and offers what can be done with it: setting it up, changing its
 * code, renewing the recovery code, biometrics, locking and switching it off. The work is done by
 * the vault store's actions. This card keeps just the open dialog and one notice about the last
 * result. Setup and renewal both lead on to the recovery code dialog, and the success notice for
 * either waits until that one is acknowledged.
 */
import { LockKeyhole, LockKeyholeOpen } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { messageOf } from "../../../core/format/messageOf";
import { isDesktopShell, isNativePlatform } from "../../../platform/shells";
import { Button } from "../../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { ConfirmDialog } from "../../../ui/dialogs/ConfirmDialog";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { biometricMethodLabel } from "../biometrics";
import { vaultStore } from "../vaultStore";
import { AutoLockSettings } from "./AutoLockSettings";
import { ChangeCodeDialog } from "./ChangeCodeDialog";
import { RecoveryCodeDialog } from "./RecoveryCodeDialog";
import { VaultSetupDialog } from "./VaultSetupDialog";

/**
 * One value for all dialogs, so two can never be open at once. The recovery code travels inside it
 * and leaves this state as soon as another value is set.
 */
type OpenDialog =
  | { name: "none" | "setup" | "change-pin" | "confirm-regen" | "confirm-disable" }
  | { name: "show-recovery"; code: string; context: "enable" | "regen" };

/**
 * The tone is also read as a signal: the dialog for switching off shows the text in place of its
 * usual warning when the tone is "error".
 */
interface CardNotice {
  tone: "success" | "error";
  text: string;
}

export function VaultSettingsCard() {
  const { t } = useTranslation();
  const vault = useStore(vaultStore);
  const [dialog, setDialog] = useState<OpenDialog>({ name: "none" });
  const [notice, setNotice] = useState<CardNotice | null>(null);
  // A locked vault still exists, so it counts as active. Every other status, "no-vault" among
  // them, leads to the setup button.
  const isActive = vault.status === "unlocked" || vault.status === "locked";

  // Clears the notice first. Otherwise an old failure would turn up as the warning of the dialog
  // for switching off. "show-recovery" is excluded because it can't be opened without a code.
  const open = (name: Exclude<OpenDialog["name"], "show-recovery">) => {
    setNotice(null);
    setDialog({ name });
  };
  const close = () => setDialog({ name: "none" });
  const tell = (key: string) => {
    setNotice({ tone: "success", text: t(`dialogs.vaultSettings.notice.${key}`) });
  };
  // The error's own message wins, and the translated fallback is used when that is empty.
  const tellFailure = (error: unknown, fallbackKey: string) => {
    const reason = messageOf(error, "");
    const text = reason || t(`dialogs.vaultSettings.notice.${fallbackKey}`);
    setNotice({ tone: "error", text });
  };

  // One handler for both directions, chosen by whether biometrics are enrolled at the time of the
  // click.
  const { submit: toggleBiometrics, busy: isBioBusy } = useSubmitOnce(async () => {
    setNotice(null);
    try {
      if (vault.bioEnrolled) await vault.disableBiometric();
      else await vault.enableBiometric();
      // `vault` is the snapshot of the render that made this handler, so `bioEnrolled` still has
      // its value from before the call. If it was true, biometrics have just been switched off and
      // "bioDisabled" is right. Reading the store afresh here would swap the two messages.
      tell(vault.bioEnrolled ? "bioDisabled" : "bioEnabled");
    } catch (error) {
      tellFailure(error, "bioCancelled");
    }
  });

  // Cancel is ignored while this runs, so the confirmation can't be closed before the new code
  // arrives or the attempt fails.
  const { submit: renewRecoveryCode, busy: isRenewing } = useSubmitOnce(async () => {
    try {
      const code = await vault.regenerateRecovery();
      setNotice(null);
      // Takes the place of the confirmation without a step between. There is no success notice
      // yet; it follows when the code has been acknowledged.
      setDialog({ name: "show-recovery", code, context: "regen" });
    } catch (error) {
      tellFailure(error, "regenFailed");
      // Closes the confirmation so that the notice on the card can be seen, as this dialog does
      // not repeat it.
      close();
    }
  });

  // Unlike a failed renewal, a failure here keeps the confirmation open with the reason in it, and
  // the user can try again or cancel. The notice is not cleared at the start, so during a second
  // try the earlier reason stays in view.
  const { submit: disableVault, busy: isDisabling } = useSubmitOnce(async () => {
    try {
      await vault.disableVault();
      tell("disabled");
      // Closes only after success; the notice set just before is then visible on the card.
      close();
    } catch (error) {
      tellFailure(error, "disableFailed");
    }
  });

  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("dialogs.vaultSettings.cardTitle")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p className="text-muted">
          <RichText i18nKey="dialogs.vaultSettings.intro" />
        </p>
        <VaultStatusBox isActive={isActive} />
        <div role="status">{notice && <Notice tone={notice.tone}>{notice.text}</Notice>}</div>
        {isActive ? (
          <>
            <div className="flex flex-wrap gap-2">
              <Button onClick={() => open("change-pin")}>
                {t("dialogs.vaultSettings.changePinButton")}
              </Button>
              <Button onClick={() => open("confirm-regen")}>
                {t("dialogs.vaultSettings.regenButton")}
              </Button>
              <Button onClick={vault.lock}>{t("dialogs.vaultSettings.lockNowButton")}</Button>
              <Button
                variant="danger"
                className="sm:ml-auto"
                onClick={() => open("confirm-disable")}
              >
                {t("dialogs.vaultSettings.disableButton")}
              </Button>
            </div>
            {vault.bioAvailable ? (
              <BiometricRow
                isEnrolled={vault.bioEnrolled}
                busy={isBioBusy}
                onToggle={toggleBiometrics}
              />
            ) : (
              <BiometricsUnavailable diag={vault.bioDiag} />
            )}
            <AutoLockSettings />
          </>
        ) : (
          <Button variant="primary" onClick={() => open("setup")}>
            {t("dialogs.vaultSettings.enableButton")}
          </Button>
        )}
      </CardContent>

      {dialog.name === "setup" && (
        <VaultSetupDialog
          enableVault={vault.enableVault}
          onDone={(code) => setDialog({ name: "show-recovery", code, context: "enable" })}
          onCancel={close}
        />
      )}
      {dialog.name === "show-recovery" && (
        <RecoveryCodeDialog
          code={dialog.code}
          context={dialog.context}
          onDone={() => {
            // "enable" comes from the setup dialog and "regen" from the renewal, so the notice
            // names the step that led here. Closing also drops the code from the state.
            tell(dialog.context === "enable" ? "enabled" : "regenerated");
            close();
          }}
        />
      )}
      {dialog.name === "change-pin" && (
        <ChangeCodeDialog
          onDone={() => {
            // The dialog calls this only after the store has accepted the change. Cancelling goes
            // straight to `close` and leaves no notice.
            tell("pinUpdated");
            close();
          }}
          onCancel={close}
        />
      )}
      <ConfirmDialog
        open={dialog.name === "confirm-regen"}
        title={t("dialogs.vaultSettings.confirmRegen.title")}
        message={t("dialogs.vaultSettings.confirmRegen.message")}
        warning={t("dialogs.vaultSettings.confirmRegen.warning")}
        confirmLabel={t("dialogs.vaultSettings.confirmRegen.confirm")}
        onConfirm={renewRecoveryCode}
        onCancel={() => !isRenewing && close()}
      />
      <ConfirmDialog
        open={dialog.name === "confirm-disable"}
        tone="danger"
        title={t("dialogs.vaultSettings.confirmDisable.title")}
        message={t("dialogs.vaultSettings.confirmDisable.message")}
        // The dialog stays open after a failure and covers the card's own notice.
        warning={
          notice?.tone === "error" ? notice.text : t("dialogs.vaultSettings.confirmDisable.warning")
        }
        confirmLabel={t(
          `dialogs.vaultSettings.confirmDisable.${isDisabling ? "confirmBusy" : "confirm"}`,
        )}
        onConfirm={disableVault}
        onCancel={() => !isDisabling && close()}
      />
    </Card>
  );
}

/**
 * Takes the same `isActive` as the buttons below it, so a locked vault is shown as active here
 * too.
 */
function VaultStatusBox({ isActive }: { isActive: boolean }) {
  const { t } = useTranslation();
  const Icon = isActive ? LockKeyhole : LockKeyholeOpen;
  const colors = isActive ? "border-gain/40 bg-gain-tint" : "border-border bg-background";
  return (
    <div className={`flex items-center gap-3 rounded-lg border px-4 py-3 ${colors}`}>
      <Icon aria-hidden size={20} className={isActive ? "text-gain" : "text-muted"} />
      <div>
        <p className="font-semibold">
          {t(`dialogs.vaultSettings.${isActive ? "statusActive" : "statusInactive"}`)}
        </p>
        <p className="text-sm text-muted">
          {t(`dialogs.vaultSettings.${isActive ? "statusActiveHint" : "statusInactiveHint"}`)}
        </p>
      </div>
    </div>
  );
}

interface BiometricRowProps {
  isEnrolled: boolean;
  busy: boolean;
  onToggle: () => void;
}

/**
 * `isEnrolled` only picks the wording here. Which way the button switches is decided in
 * `toggleBiometrics`, from the same store value.
 */
function BiometricRow({ isEnrolled, busy, onToggle }: BiometricRowProps) {
  const { t } = useTranslation();
  const method = biometricMethodLabel();
  return (
    <section className="flex flex-wrap items-center gap-3 border-t border-border pt-4">
      <div className="min-w-60 flex-1">
        <h3 className="font-semibold">{t("dialogs.vaultSettings.bio.title")}</h3>
        <p className="text-sm text-muted">
          {t(`dialogs.vaultSettings.bio.${isEnrolled ? "enrolled" : "notEnrolled"}`, { method })}{" "}
          {t(
            `dialogs.vaultSettings.bio.${isDesktopShell() ? "fallbackDesktop" : "fallbackMobile"}`,
          )}
        </p>
      </div>
      <Button loading={busy} onClick={onToggle}>
        {t(`dialogs.vaultSettings.bio.${isEnrolled ? "toggleOff" : "toggleOn"}`)}
      </Button>
    </section>
  );
}

/** A plain browser never has them: there is nothing to explain then. */
function BiometricsUnavailable({ diag }: { diag: string }) {
  const { t } = useTranslation();
  if (!isNativePlatform() && !isDesktopShell()) return null;
  // After the check above, whatever is not the desktop shell is a native platform, so two
  // explanations are enough. `diag` is added below them as it stands, untranslated, and left out
  // when empty.
  const explanation = isDesktopShell() ? "explainDesktop" : "explainMobile";
  return (
    <Notice title={t("dialogs.vaultSettings.bioUnavailable.title")}>
      {t(`dialogs.vaultSettings.bioUnavailable.${explanation}`)}
      {diag && <p className="mt-2 font-mono text-xs wrap-anywhere text-muted">{diag}</p>}
    </Notice>
  );
}
