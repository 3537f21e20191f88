/*
 * Asks for the current code and twice for the new one, then has the vault store make the change.
 * What can be judged from the fields is checked first, so the store is not called for a new code
 * that is too short or repeated wrongly. A failure leaves the dialog open with its fields as
 * typed, and only success calls `onDone`.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import {
  isVaultCodeTooShort,
  MIN_VAULT_CODE_LENGTH,
  VaultUnlockError,
} from "../../../core/crypto/vaultKeys";
import { messageOf } from "../../../core/format/messageOf";
import { Notice } from "../../../ui/Notice";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { vaultStore } from "../vaultStore";
import { PasswordField } from "./PasswordField";
import { SmallModal } from "./SmallModal";

interface ChangeCodeDialogProps {
  onDone: () => void;
  onCancel: () => void;
}

export function ChangeCodeDialog({ onDone, onCancel }: ChangeCodeDialogProps) {
  const { t } = useTranslation();
  const [current, setCurrent] = useState("");
  const [next, setNext] = useState("");
  const [repeated, setRepeated] = useState("");
  const [error, setError] = useState("");

  const { submit, busy } = useSubmitOnce(async () => {
    // The length goes first and returns, so a new code that is both too short and repeated wrongly
    // gets the length message alone.
    if (isVaultCodeTooShort(next)) {
      const count = MIN_VAULT_CODE_LENGTH;
      setError(t("dialogs.vaultSettings.changePin.errorTooShort", { count }));
      return;
    }
    if (next !== repeated) {
      setError(t("dialogs.vaultSettings.changePin.errorMismatch"));
      return;
    }
    // Takes away the message of an earlier try while the vault is working on this one.
    setError("");
    try {
      await vaultStore.getState().changePin(current, next);
      onDone();
    } catch (failure) {
      // A `VaultUnlockError` gets the translated text about the current code instead of its own
      // message. Other failures show their own message, and an empty one falls back to that same
      // text.
      const isWrongCode = failure instanceof VaultUnlockError;
      const reason = isWrongCode ? "" : messageOf(failure, "");
      setError(reason || t("dialogs.vaultSettings.changePin.errorWrongCurrent"));
    }
  });

  return (
    <SmallModal
      title={t("dialogs.vaultSettings.changePin.title")}
      onClose={onCancel}
      onSubmit={submit}
      busy={busy}
      submitLabel={t("dialogs.vaultSettings.changePin.submit")}
    >
      <div className="space-y-4">
        <PasswordField
          label={t("dialogs.vaultSettings.changePin.currentLabel")}
          hint={t("dialogs.vaultSettings.changePin.currentHint")}
          value={current}
          onChange={setCurrent}
          disabled={busy}
        />
        <PasswordField
          label={t("dialogs.vaultSettings.changePin.newLabel")}
          value={next}
          onChange={setNext}
          disabled={busy}
        />
        <PasswordField
          label={t("dialogs.vaultSettings.changePin.confirmLabel")}
          value={repeated}
          onChange={setRepeated}
          disabled={busy}
        />
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </SmallModal>
  );
}
