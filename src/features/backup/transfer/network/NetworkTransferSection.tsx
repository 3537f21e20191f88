/*
 * Lets the user choose to send or to receive and opens the dialog that suits this device. Where it
 * can listen, it becomes the host and shows a code; elsewhere it joins and reads one. The host
 * dialog can hand over to the join dialog, which keeps the chosen mode.
 */
import { Download, Upload } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "../../../../ui/Button";
import { Notice } from "../../../../ui/Notice";
import { canListen, type LanMode } from "./hostSession";
import { LanJoinDialog } from "./LanJoinDialog";
import { LanTransferHostDialog } from "./LanTransferHostDialog";

const TEXTS = "parametres.data.lanTransfer";

/** Moves the whole portfolio to or from another device of the same network. */
export function NetworkTransferSection() {
  const { t } = useTranslation();
  // The mode says which way the data goes, isHost which side this device takes. "receive" with
  // isHost false opens the join dialog as a "pull"; null closes both.
  const [dialog, setDialog] = useState<{ mode: LanMode; isHost: boolean } | null>(null);
  const close = () => setDialog(null);
  // Asked at the click and then kept, so the dialog doesn't change sides while it is open.
  const open = (mode: LanMode) => setDialog({ mode, isHost: canListen() });
  return (
    <section className="space-y-4 border-t border-border pt-4">
      <h3 className="font-semibold">{t(`${TEXTS}.title`)}</h3>
      <p className="text-muted">{t(`${TEXTS}.intro`)}</p>
      <p className="text-sm text-muted">{t(`${TEXTS}.pcToPcNote`)}</p>
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => open("send")}>
          <Upload aria-hidden size={16} />
          {t(`${TEXTS}.sendButton`)}
        </Button>
        <Button onClick={() => open("receive")}>
          <Download aria-hidden size={16} />
          {t(`${TEXTS}.receiveButton`)}
        </Button>
      </div>
      {!canListen() && <Notice tone="warning">{t(`${TEXTS}.cannotListenNotice`)}</Notice>}
      {dialog?.isHost && (
        <LanTransferHostDialog
          mode={dialog.mode}
          onClose={close}
          onSwitchToJoin={() => setDialog({ ...dialog, isHost: false })}
        />
      )}
      {dialog && !dialog.isHost && (
        <LanJoinDialog direction={dialog.mode === "send" ? "push" : "pull"} onClose={close} />
      )}
    </section>
  );
}
