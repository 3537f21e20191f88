/*
 * Joins a transfer that another device has opened, as a small state machine that starts at
 * "entry". A code comes in either from the text field or through "scan", and both ways end in the
 * same transfer function. That one moves to "working" and then to "received" for a pull or "sent"
 * for a push; a failure leads back to "entry" with its message. A received backup is only held and
 * previewed: nothing here is replaced until the user submits once more.
 */
import { Camera, Network } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { isCryptoAvailable } from "../../../../core/crypto/platformCrypto";
import { guardDemoExport } from "../../../../core/portfolio/demo/demoGuards";
import { Button } from "../../../../ui/Button";
import { DialogFrame } from "../../../../ui/DialogFrame";
import { Field, TextArea } from "../../../../ui/Field";
import { Notice } from "../../../../ui/Notice";
import { type PreviewedTransfer, previewTransfer } from "../../lostHere";
import { CodeCamera } from "../CodeCamera";
import { NotSecureContextNotice } from "../NotSecureContextNotice";
import { LanTransferError, lanErrorText } from "./lanTransferError";
import { parsePairingForTransfer } from "./pairingCode";
import { pullFromHost, pushToHost } from "./peerTransfer";
import { ReceivedPortfolio, useReceivedRestore } from "./ReceivedPortfolio";
import { TransferProgress } from "./TransferProgress";
import { useAttempt } from "./useAttempt";

const TEXTS = "parametres.data.lanTransfer";

/**
 * The backup travels inside the "received" state, so it can be restored from there alone and is
 * dropped with that state.
 */
type JoinState =
  | { kind: "entry"; error?: string }
  | { kind: "scan" }
  | { kind: "working" }
  | ({ kind: "received" } & PreviewedTransfer)
  | { kind: "sent" };

interface LanJoinDialogProps {
  /** "pull" takes the other device's portfolio, "push" brings this one's. */
  direction: "push" | "pull";
  onClose: () => void;
}

/** Reads the code that another device shows, by the camera or as a text, and does the transfer. */
export function LanJoinDialog({ direction, onClose }: LanJoinDialogProps) {
  const { t } = useTranslation();
  const [state, setState] = useState<JoinState>({ kind: "entry" });
  // Kept apart from the state, so that a refused text is still in the field when "entry" comes
  // back with its error.
  const [codeText, setCodeText] = useState("");
  // A ref changes at once; a state would still read true for a second code that arrives before the
  // next render.
  const isScanning = useRef(false); // the camera hands the same code over again and again
  const { begin } = useAttempt();
  const { restore, isRestoring, error } = useReceivedRestore();
  const isPull = direction === "pull";

  const transfer = async (text: string) => {
    const signal = begin();
    // Steps of an attempt whose signal has ended are dropped, so a late answer can't overwrite
    // what the dialog shows by then.
    const show = (next: JoinState) => {
      if (!signal.aborted) setState(next);
    };
    try {
      // Called for its exception only: a text that is no code fails here, before "working" is
      // shown or a request goes out. The transfers below take the text itself.
      parsePairingForTransfer(text);
      // Only a push gives data away, so a pull skips this guard. When it holds, the dialog returns
      // to "entry" without an error.
      if (!isPull && guardDemoExport()) return show({ kind: "entry" });
      show({ kind: "working" });
      if (isPull) {
        const backup = await pullFromHost(text, signal);
        // The preview is awaited before the state changes, so "working" stays until the figures
        // and the losses can be shown together with the backup.
        show({ kind: "received", ...(await previewTransfer(backup)) });
      } else {
        await pushToHost(text, "full", signal);
        show({ kind: "sent" });
      }
    } catch (failure) {
      // An attempt that was given up ends in an exception as well, which is no failure worth a
      // warning.
      if (!signal.aborted) console.warn("[lanTransfer]", failure);
      show({ kind: "entry", error: lanErrorText(failure) });
    }
  };

  const startScan = () => {
    isScanning.current = true;
    setState({ kind: "scan" });
  };
  // Without a failure the error is left out, so cancelling the camera shows a plain entry form;
  // with one, its text appears above the field.
  const stopScan = (failure?: LanTransferError) => {
    isScanning.current = false;
    setState({ kind: "entry", ...(failure && { error: lanErrorText(failure) }) });
  };
  // The flag falls before the transfer starts. Of three readings of one code the first gets
  // through and the other two return here, as does a reading that arrives after stopScan.
  const takeScanned = (text: string) => {
    if (!isScanning.current) return;
    isScanning.current = false;
    void transfer(text);
  };

  return (
    <DialogFrame
      open
      onClose={onClose}
      busy={isRestoring}
      title={
        <span className="flex items-center gap-2">
          <Network aria-hidden size={20} className="shrink-0 text-brand" />
          {t(`${TEXTS}.${isPull ? "joinTitle" : "pushButton"}`)}
        </span>
      }
      description={t(`${TEXTS}.joinIntro`)}
      cancelLabel={t(`${TEXTS}.${state.kind === "sent" ? "close" : "cancel"}`)}
      {...(state.kind === "entry" && {
        onSubmit: () => transfer(codeText),
        submitLabel: t(`${TEXTS}.${isPull ? "fetchButton" : "pushButton"}`),
        submitDisabled: !isCryptoAvailable() || !codeText.trim(),
      })}
      {...(state.kind === "received" && {
        onSubmit: () => restore(state.backup),
        submitLabel: t(`${TEXTS}.confirmOverwrite`),
        submitVariant: "danger",
      })}
      footer={
        state.kind === "scan" ? (
          <Button type="button" className="w-full" onClick={() => stopScan()}>
            {t("parametres.common.cancel")}
          </Button>
        ) : undefined
      }
    >
      <div className="space-y-4">
        {!isCryptoAvailable() && <NotSecureContextNotice mode={isPull ? "import" : "export"} />}
        {state.kind === "entry" && (
          <>
            {state.error && <Notice tone="error">{state.error}</Notice>}
            <Button
              type="button"
              className="w-full"
              disabled={!isCryptoAvailable()}
              onClick={startScan}
            >
              <Camera aria-hidden size={16} />
              {t(`${TEXTS}.scanButton`)}
            </Button>
            <Field id="lan-code" label={t(`${TEXTS}.pasteLabel`)}>
              <TextArea
                rows={3}
                autoComplete="off"
                spellCheck={false}
                value={codeText}
                onChange={({ target }) => setCodeText(target.value)}
                className="font-mono text-xs break-all"
              />
            </Field>
          </>
        )}
        {state.kind === "scan" && (
          <CodeCamera
            onText={takeScanned}
            onFailure={() => stopScan(new LanTransferError("camera-unavailable"))}
          />
        )}
        {state.kind === "working" && <TransferProgress text={t(`${TEXTS}.fetching`)} />}
        {state.kind === "received" && <ReceivedPortfolio transfer={state} error={error} />}
        {state.kind === "sent" && (
          <Notice tone="success" title={t(`${TEXTS}.sentTitle`)}>
            {t(`${TEXTS}.sentBody`)}
          </Notice>
        )}
      </div>
    </DialogFrame>
  );
}
