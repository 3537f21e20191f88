/*
 * Offers to send or to receive by QR codes and mounts the dialog that was asked for. Where
 * cryptography isn't available, both buttons are disabled and a visible reason, tied to them by
 * its id, says why. Once an import succeeds, its scope goes into a notice posted from here.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { isCryptoAvailable } from "../../../../core/crypto/platformCrypto";
import { Button } from "../../../../ui/Button";
import { DisabledReason } from "../../../../ui/DisabledReason";
import { postNotice } from "../../../../ui/NoticeLine";
import { RichText } from "../../../../ui/RichText";
import { QrExportDialog } from "./QrExportDialog";
import { QrImportDialog } from "./QrImportDialog";

/**
 * Common start of this section's translation keys; the action's name completes those of the
 * buttons, as in emitTitle or receiveButton.
 */
const TEXTS = "parametres.data.qr";

/** Takes the positions to another device by its camera, without a file or a network. */
export function QrTransferSection() {
  const { t } = useTranslation();
  // One value for both dialogs, so they can't be open together.
  const [opened, setOpened] = useState<"emit" | "receive" | null>(null);
  // Unmounts whichever dialog is open. An import closed midway loses its PIN and its scanned
  // codes, and the next one starts at idle.
  const close = () => setOpened(null);
  return (
    <section className="space-y-4 border-t border-border pt-4">
      <h3 className="font-semibold">{t(`${TEXTS}.title`)}</h3>
      <p className="text-muted">{t(`${TEXTS}.intro`)}</p>
      <div className="flex flex-wrap gap-2">
        {(["emit", "receive"] as const).map((action) => (
          <Button
            key={action}
            disabled={!isCryptoAvailable()}
            title={t(
              isCryptoAvailable() ? `${TEXTS}.${action}Title` : `${TEXTS}.cryptoUnavailableShort`,
            )}
            aria-describedby={isCryptoAvailable() ? undefined : "qr-unavailable"}
            onClick={() => setOpened(action)}
          >
            {t(`${TEXTS}.${action}Button`)}
          </Button>
        ))}
      </div>
      {!isCryptoAvailable() && (
        <DisabledReason id="qr-unavailable">{t(`${TEXTS}.cryptoUnavailableShort`)}</DisabledReason>
      )}
      <p className="text-sm text-muted">
        <RichText i18nKey={`${TEXTS}.pinNote`} tags={{ 1: (text) => <strong>{text}</strong> }} />
      </p>
      {opened === "emit" && <QrExportDialog onClose={close} />}
      {opened === "receive" && (
        <QrImportDialog
          onClose={close}
          onImportSuccess={({ scope }) => postNotice(t(`${TEXTS}.importSuccess`, { scope }), 4000)}
        />
      )}
    </section>
  );
}
