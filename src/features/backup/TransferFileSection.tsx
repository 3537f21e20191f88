/*
 * Sends a backup to another device as a file encrypted with a PIN, and opens such a file here. To
 * send, the user picks a scope, gets a generated PIN and downloads the file made with both. To
 * receive, the user picks a file and types the PIN; the decrypted backup goes to onReceived. The
 * two halves share no state, so a file can be received while a PIN for sending is on display.
 * Where no cryptography is available, a warning appears and the buttons that start either half are
 * disabled.
 */
import { Copy, Download, KeyRound, Upload } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { generateTransferPin } from "../../core/crypto/pinContainer";
import { isCryptoAvailable } from "../../core/crypto/platformCrypto";
import { messageOf } from "../../core/format/messageOf";
import { guardDemoExport } from "../../core/portfolio/demo/demoGuards";
import { Button } from "../../ui/Button";
import { Field } from "../../ui/Field";
import { IconButton } from "../../ui/IconButton";
import { Notice } from "../../ui/Notice";
import { postNotice } from "../../ui/NoticeLine";
import { RichText } from "../../ui/RichText";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { BackupFailure } from "./BackupFailure";
import { BackupScopeChoice } from "./BackupScopeChoice";
import type { AnyBackup, BackupScope } from "./backupFile";
import {
  downloadEncryptedTransferFile,
  exportEncryptedBackup,
  readEncryptedTransferFile,
} from "./backupTransport";
import { PIN_LENGTH, PinInput } from "./transfer/PinInput";

/**
 * Prefix for the section's own texts. Messages such as errors and notices lie outside it and are
 * named in full.
 */
const TEXTS = "parametres.data.transfer";

interface TransferFileSectionProps {
  /** Shows what the file holds before anything is replaced. */
  onReceived: (backup: AnyBackup) => Promise<void>;
}

/** Takes the documents to another device in a file that nobody reads without its PIN. */
export function TransferFileSection({ onReceived }: TransferFileSectionProps) {
  const { t } = useTranslation();
  // Held here and not in SendFile, so that cancelling brings back the choice made before.
  const [scope, setScope] = useState<BackupScope>("portfolio-plus-ai");
  // Null shows the choice of scope, a PIN shows the sending step. Cancelling drops the PIN, and
  // the next press generates another.
  const [pin, setPin] = useState<string | null>(null);
  const steps = useRef<HTMLDivElement>(null);
  // The focused container is rendered in both states, so it is there to take the focus while its
  // content is exchanged. Its tabIndex of -1 allows this without adding a stop for the Tab key.
  const changePin = (next: string | null) => {
    setPin(next);
    steps.current?.focus(); // the pressed button goes, and a keyboard must not start from the top
  };
  return (
    <section className="space-y-4 border-t border-border pt-4">
      <h3 className="font-semibold">{t(`${TEXTS}.title`)}</h3>
      <p className="text-muted">
        <RichText i18nKey={`${TEXTS}.intro`} />
      </p>
      {!isCryptoAvailable() && <CryptoWarning />}
      <div ref={steps} tabIndex={-1} className="space-y-4 outline-none">
        {pin === null ? (
          <>
            <BackupScopeChoice
              label={t(`${TEXTS}.whatToTransfer`)}
              value={scope}
              onChange={setScope}
            />
            <Button
              disabled={!isCryptoAvailable()}
              title={isCryptoAvailable() ? undefined : t(`${TEXTS}.cryptoUnavailableHint`)}
              onClick={() => changePin(generateTransferPin())}
            >
              <KeyRound aria-hidden size={16} />
              {t(`${TEXTS}.generatePinButton`)}
            </Button>
          </>
        ) : (
          <SendFile pin={pin} scope={scope} onCancel={() => changePin(null)} />
        )}
      </div>
      <ReceiveFile onReceived={onReceived} />
    </section>
  );
}

function CryptoWarning() {
  // Renders both tagged parts of the translated text as code.
  const code = (text: ReactNode) => <code>{text}</code>;
  const { t } = useTranslation();
  return (
    <Notice tone="warning" withoutIcon title={t(`${TEXTS}.cryptoUnavailableTitle`)}>
      <p>
        <RichText i18nKey={`${TEXTS}.cryptoUnavailableWhy`} />
      </p>
      <p className="mt-2">
        <RichText
          i18nKey={`${TEXTS}.cryptoUnavailableSolutions`}
          tags={{ codeHttps: code, codeLocalhost: code }}
        />
      </p>
    </Notice>
  );
}

/**
 * Neither value can be changed in this step; another scope means cancelling first.
 */
interface SendFileProps {
  pin: string;
  scope: BackupScope;
  onCancel: () => void;
}

/**
 * Stays open after a download, so the PIN remains readable. A second press builds the file again
 * with the same PIN.
 */
function SendFile({ pin, scope, onCancel }: SendFileProps) {
  const { t } = useTranslation();
  const [error, setError] = useState("");
  const copy = async () => {
    try {
      // A page without a clipboard object throws at this access, and the try catches that just
      // like a refused write. The notice therefore appears only when the PIN was really copied.
      await navigator.clipboard.writeText(pin);
      postNotice(t("parametres.data.pinCopied"), 2000);
    } catch {
      // no clipboard here: the PIN stays in sight
    }
  };
  const { submit, busy } = useSubmitOnce(async () => {
    if (guardDemoExport()) return;
    setError("");
    try {
      // Encryption has to finish before the download starts, so a failure in it leaves no file
      // behind.
      const file = await exportEncryptedBackup(scope, pin);
      const { filename } = await downloadEncryptedTransferFile(file);
      postNotice(`${t("parametres.data.encryptedFileDownloaded")} ${filename}`, 3000);
    } catch (failure) {
      setError(messageOf(failure, "") || t("parametres.data.encryptionError"));
    }
  });
  return (
    <div className="space-y-3 rounded-lg border border-brand p-4">
      <p className="text-sm text-muted">{t(`${TEXTS}.pinToShare`)}</p>
      <p className="flex items-center gap-2">
        <span className="font-mono text-2xl font-semibold tracking-[0.3em]">{pin}</span>
        <IconButton label={t(`${TEXTS}.copyPinAria`)} onClick={copy}>
          <Copy aria-hidden size={18} />
        </IconButton>
      </p>
      <p className="text-sm text-muted">{t(`${TEXTS}.pinNote`)}</p>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" loading={busy} onClick={submit}>
          {!busy && <Download aria-hidden size={16} />}
          {t(`${TEXTS}.${busy ? "encrypting" : "downloadEncryptedButton"}`)}
        </Button>
        <Button variant="ghost" disabled={busy} onClick={onCancel}>
          {t("parametres.common.cancel")}
        </Button>
      </div>
      <BackupFailure message={error} />
    </div>
  );
}

/**
 * Switches between the button and the PIN form by whether a file is chosen. The hidden input
 * stands outside that switch, so it stays mounted in both cases.
 */
function ReceiveFile({ onReceived }: TransferFileSectionProps) {
  const { t } = useTranslation();
  const picker = useRef<HTMLInputElement>(null);
  const [file, setFile] = useState<File | null>(null);
  return (
    <div className="space-y-3">
      <p className="font-medium">{t(`${TEXTS}.receivingTransfer`)}</p>
      {file ? (
        <Decryption file={file} onReceived={onReceived} onClose={() => setFile(null)} />
      ) : (
        <Button
          disabled={!isCryptoAvailable()}
          title={isCryptoAvailable() ? undefined : t(`${TEXTS}.cryptoUnavailableHint`)}
          onClick={() => picker.current?.click()}
        >
          <Upload aria-hidden size={16} />
          {t(`${TEXTS}.importKvnbackupButton`)}
        </Button>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        accept=".kvnbackup,application/octet-stream"
        aria-label={t(`${TEXTS}.importKvnbackupButton`)}
        onChange={({ target }) => {
          // Has to be read before the field is cleared, since clearing empties its file list. No
          // file gives null, which shows the button again.
          setFile(target.files?.[0] ?? null);
          target.value = ""; // the same file can be chosen again
        }}
      />
      <p className="text-sm text-muted">{t(`${TEXTS}.afterDecryptNote`)}</p>
    </div>
  );
}

/**
 * Takes over onReceived from the section's props, as ReceiveFile only hands it on.
 */
interface DecryptionProps extends TransferFileSectionProps {
  file: File;
  onClose: () => void;
}

/**
 * Holds the typed PIN only while the form is shown: closing it unmounts the component and drops
 * the PIN.
 */
function Decryption({ file, onReceived, onClose }: DecryptionProps) {
  const { t } = useTranslation();
  const [pin, setPin] = useState("");
  const [error, setError] = useState("");
  const { submit, busy } = useSubmitOnce(async () => {
    setError("");
    try {
      // The form closes only after the receiver has finished. If decrypting or the preview fails,
      // the file and the PIN stay in place with the error below, and the user can correct the PIN
      // and try again.
      await onReceived(await readEncryptedTransferFile(file, pin));
      onClose();
    } catch (failure) {
      setError(messageOf(failure, "") || t("parametres.data.decryptionError"));
    }
  });
  // Governs both the button and the submit handler, so an incomplete PIN never reaches the
  // decryption.
  const isComplete = pin.length === PIN_LENGTH;
  return (
    <form
      className="space-y-3 rounded-lg border border-border p-4"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load a page, which loses the
        // chosen file.
        event.preventDefault();
        if (isComplete) void submit();
      }}
    >
      <p className="text-sm break-all text-muted">
        {t("common.labelled", { label: t(`${TEXTS}.fileLabel`), value: file.name })}
      </p>
      <Field label={t(`${TEXTS}.pin6digits`)} className="max-w-60">
        <PinInput value={pin} onChange={setPin} />
      </Field>
      <div className="flex flex-wrap gap-2">
        <Button type="submit" variant="primary" loading={busy} disabled={!isComplete}>
          {t(`${TEXTS}.${busy ? "decrypting" : "decryptButton"}`)}
        </Button>
        <Button type="button" variant="ghost" disabled={busy} onClick={onClose}>
          {t("parametres.common.cancel")}
        </Button>
      </div>
      <BackupFailure message={error} />
    </form>
  );
}
