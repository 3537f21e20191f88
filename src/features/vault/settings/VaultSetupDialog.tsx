/*
 * Takes a new vault code typed twice and passes it to the caller's enableVault once both entries
 * pass the checks. The two entries and the error live in this component's state, while the
 * recovery code that comes back goes straight to onDone and is not kept here. A refused entry or a
 * failed enableVault only sets the error, so the user can correct the fields and submit again.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { isVaultCodeTooShort, MIN_VAULT_CODE_LENGTH } from "../../../core/crypto/vaultKeys";
import { messageOf } from "../../../core/format/messageOf";
import { Notice } from "../../../ui/Notice";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { PasswordField } from "./PasswordField";
import { SmallModal } from "./SmallModal";

interface VaultSetupDialogProps {
  enableVault: (code: string) => Promise<string>;
  onDone: (recoveryCode: string) => void;
  onCancel: () => void;
}

export function VaultSetupDialog({ enableVault, onDone, onCancel }: VaultSetupDialogProps) {
  const { t } = useTranslation();
  const [code, setCode] = useState("");
  const [repeated, setRepeated] = useState("");
  const [error, setError] = useState("");

  const { submit, busy } = useSubmitOnce(async () => {
    // Length is judged before equality: "123" with an empty second field is told it is too short,
    // not that the two differ.
    if (isVaultCodeTooShort(code)) {
      setError(t("dialogs.vaultSettings.setup.errorTooShort", { count: MIN_VAULT_CODE_LENGTH }));
      return;
    }
    if (code !== repeated) {
      setError(t("dialogs.vaultSettings.setup.errorMismatch"));
      return;
    }
    setError("");
    try {
      // Awaited inside the try, so a rejection reaches the catch and onDone is called only with a
      // real answer.
      onDone(await enableVault(code));
    } catch (failure) {
      // An empty reason is falsy, so the translated general message takes its place.
      const reason = messageOf(failure, "");
      setError(reason || t("dialogs.vaultSettings.setup.errorFailed"));
    }
  });

  return (
    <SmallModal
      title={t("dialogs.vaultSettings.setup.title")}
      description={t("dialogs.vaultSettings.setup.description")}
      onClose={onCancel}
      onSubmit={submit}
      busy={busy}
      submitLabel={t(`dialogs.vaultSettings.setup.${busy ? "encrypting" : "continue"}`)}
    >
      <div className="space-y-4">
        <PasswordField
          label={t("dialogs.vaultSettings.setup.newPinLabel")}
          value={code}
          onChange={setCode}
          disabled={busy}
        />
        <PasswordField
          label={t("dialogs.vaultSettings.setup.confirmPinLabel")}
          value={repeated}
          onChange={setRepeated}
          disabled={busy}
        />
        <p className="text-sm text-muted">{t("dialogs.vaultSettings.setup.longerCode")}</p>
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </SmallModal>
  );
}
