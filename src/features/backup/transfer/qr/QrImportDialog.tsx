/*
 * Takes a backup from QR codes to a restored device as one state machine: idle, requesting,
 * scanning, allChunksReceived, decrypted, imported, with error for failures. Camera texts pass
 * through afterScan until the series is complete; the chunks and the PIN then give a backup, the
 * recap shows what it would replace, and its confirmation starts the restore. Each state carries
 * the data that its next step needs, so the PIN is all that is kept beside it. The step worked out
 * from the state gives one shared frame its body, its back button and its submit action.
 */
import { Camera, CircleCheck, QrCode } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { isCryptoAvailable } from "../../../../core/crypto/platformCrypto";
import { messageOf } from "../../../../core/format/messageOf";
import { Button } from "../../../../ui/Button";
import { DialogFrame } from "../../../../ui/DialogFrame";
import { Field } from "../../../../ui/Field";
import { Notice } from "../../../../ui/Notice";
import { useSubmitOnce } from "../../../../ui/useSubmitOnce";
import { validateBackup } from "../../backupFile";
import { type BackupSummary, getImportTargetImpact, summarizeBackup } from "../../backupSummary";
import { restoreWithSafety } from "../../restoreFlow";
import { CodeCamera } from "../CodeCamera";
import { NotSecureContextNotice } from "../NotSecureContextNotice";
import { PIN_LENGTH, PinInput } from "../PinInput";
import { cameraErrorMessage } from "./cameraErrorMessage";
import { QrImportRecap, type ReceivedSnapshot } from "./QrImportRecap";
import { assembleQrChunks, type QrChunk } from "./qrPayload";
import { ScanProgress } from "./ScanProgress";
import { isComplete, type ScannedSeries, withScannedText } from "./scannedSeries";

/** Long enough to read that it worked. */
const RELOAD_DELAY_MS = 800;

/**
 * Moving to another kind drops what the last one carried, so chunks or a decrypted backup can't
 * outlive their step. While scanning, series is missing until a first code has been accepted.
 */
type QrImportState =
  | { kind: "idle" }
  | { kind: "requesting" }
  | { kind: "scanning"; series?: ScannedSeries }
  | { kind: "allChunksReceived"; chunks: QrChunk[] }
  | ({ kind: "decrypted" } & ReceivedSnapshot)
  | { kind: "imported" }
  | { kind: "error"; message: string };

/** A text read before the camera runs, or after the last one that was missing, is dropped. */
function afterScan(state: QrImportState, text: string): QrImportState {
  // Runs as a functional state update, so several texts that arrive between two renders build on
  // each other instead of on the state last drawn.
  if (state.kind !== "scanning") return state;
  const series = withScannedText(state.series, text);
  // Compared by identity: a series that gained a chunk has to come as a new object. Otherwise the
  // same state object goes back, and React has no change to draw.
  if (!series || series === state.series) return state;
  if (!isComplete(series)) return { kind: "scanning", series };
  // A Map gives its values in the order they were put in, which need not be the order of the
  // series: codes may be read as 2, 0, 1. Whatever takes this array must not count on its order.
  return { kind: "allChunksReceived", chunks: [...series.chunks.values()] };
}

interface QrImportDialogProps {
  onClose: () => void;
  /** The page reloads shortly after. */
  onImportSuccess: (summary: BackupSummary) => void;
}

/** Reads the codes that another device shows, and puts what they hold in place of the data here. */
export function QrImportDialog({ onClose, onImportSuccess }: QrImportDialogProps) {
  const { t } = useTranslation();
  const [state, setState] = useState<QrImportState>({ kind: "idle" });
  // Kept outside the state because it changes while the state stays at allChunksReceived. Only
  // typing and reset change it.
  const [pin, setPin] = useState("");
  // Replaces the state whatever it was, chunks included: after a wrong PIN the codes have to be
  // scanned again.
  const fail = (message: string) => setState({ kind: "error", message });
  const startQrScan = () => setState({ kind: "requesting" });
  // Behind the back button of every step that has one, whatever its label. Leaving the scanning
  // step also takes CodeCamera off the page.
  const reset = () => {
    setPin("");
    setState({ kind: "idle" });
  };

  const { submit: decryptScannedChunks, busy: isDecrypting } = useSubmitOnce(
    async (chunks: QrChunk[]) => {
      // A wrong PIN, a text that isn't JSON, a backup that is refused and a failed look at this
      // device all end in the same catch.
      try {
        const backup = validateBackup(JSON.parse(await assembleQrChunks(chunks, pin)));
        // Worked out before the recap and kept in the state, so the warning, the button's label
        // and the choice of a safety copy all rest on the same answer.
        const targetImpact = await getImportTargetImpact();
        setState({ kind: "decrypted", backup, summary: summarizeBackup(backup), targetImpact });
      } catch (failure) {
        // An empty message counts as none, and the translated text takes its place.
        fail(messageOf(failure, "") || t("qrImport.errors.decryptUnknown"));
      }
    },
  );

  const { submit: restore, busy: isRestoring } = useSubmitOnce(
    async (received: ReceivedSnapshot) => {
      const outcome = await restoreWithSafety(received.backup, {
        confirm: async () => true, // the recap has shown what it replaces
        safetyCopy: received.targetImpact.hasAnyData ? "wanted" : "none",
        // Shows the success and tells the parent first, then settles only after RELOAD_DELAY_MS,
        // so whoever awaits it leaves the notice up for 800 ms.
        announce: async () => {
          setState({ kind: "imported" });
          onImportSuccess(received.summary);
          await new Promise((resolve) => setTimeout(resolve, RELOAD_DELAY_MS));
        },
      });
      // A status that is neither failed nor restored passes both tests: the recap stays, and the
      // user can confirm again.
      if (outcome.status === "failed") {
        fail(
          outcome.message
            ? t("qrImport.errors.importFailed", { error: outcome.message })
            : t("qrImport.errors.importFailedUnknown"),
        );
      }
      // Busy until the page is gone: nothing may start over the restored data.
      if (outcome.status === "restored") await new Promise(() => {});
    },
  );

  // There is no default case: with Step as the return type, a kind that is added to the state but
  // forgotten here doesn't compile.
  const step = ((): Step => {
    switch (state.kind) {
      case "idle":
        return {
          body: <p className="text-muted">{t("qrImport.idle.hint")}</p>,
          action: {
            label: (
              <>
                <Camera aria-hidden size={16} /> {t("qrImport.idle.startCamera")}
              </>
            ),
            run: startQrScan,
            isReady: isCryptoAvailable(),
          },
        };
      // One branch for both keeps the same CodeCamera mounted when onReady turns requesting into
      // scanning. No action is needed, since the last missing code moves the state on.
      case "requesting":
      case "scanning":
        return {
          body: (
            <div className="space-y-4 text-center">
              <CodeCamera
                onReady={() => setState({ kind: "scanning" })}
                onText={(text) => setState((current) => afterScan(current, text))}
                onFailure={(failure) =>
                  fail(
                    failure instanceof Error
                      ? cameraErrorMessage(String(failure)) // its name tells more than its message
                      : t("qrImport.errors.cameraUnknown"),
                  )
                }
              />
              <ScanStatus state={state} />
            </div>
          ),
          back: t("qrImport.cancel"),
        };
      // A failed decryption loses the chunks, so isReady waits for all PIN_LENGTH characters: a
      // PIN that is too short can't cost a new scan.
      case "allChunksReceived": {
        const { chunks } = state;
        return {
          body: <PinEntry count={chunks.length} pin={pin} onChange={setPin} />,
          back: t("qrImport.allReceived.rescan"),
          action: {
            label: t(`qrImport.allReceived.${isDecrypting ? "decrypting" : "decrypt"}`),
            run: () => decryptScannedChunks(chunks),
            isReady: pin.length === PIN_LENGTH,
          },
        };
      }
      // Besides its kind the state is a whole ReceivedSnapshot, so it goes to the recap and to
      // restore as it stands.
      case "decrypted":
        return {
          body: <QrImportRecap {...state} />,
          back: t("qrImport.cancel"),
          action: {
            label: t(
              `qrImport.${state.targetImpact.hasAnyData ? "confirmOverwrite" : "confirmImport"}`,
            ),
            run: () => restore(state),
          },
        };
      // Neither back nor action: the footer stays empty while the page waits for its reload.
      case "imported":
        return { body: <Notice tone="success">{t("qrImport.imported")}</Notice> };
      case "error":
        return {
          body: <Notice tone="error">{state.message}</Notice>,
          back: t("qrImport.retry"),
        };
    }
  })();

  const { body, back, action } = step;
  // Either one locks the footer's buttons, while the frame itself is told only of the restore.
  const isBusy = isDecrypting || isRestoring;
  return (
    <DialogFrame
      open
      onClose={onClose}
      busy={isRestoring}
      title={
        <span className="flex items-center gap-2">
          <QrCode aria-hidden size={20} className="shrink-0 text-brand" />
          {t("qrImport.title")}
        </span>
      }
      description={t("qrImport.description", { digits: PIN_LENGTH })}
      onSubmit={action?.run}
      submitDisabled={isBusy || action?.isReady === false}
      footer={
        <>
          {back && (
            <Button type="button" variant="ghost" disabled={isBusy} onClick={reset}>
              {back}
            </Button>
          )}
          {action && (
            <Button
              type="submit"
              variant={state.kind === "idle" ? "primary" : "success"}
              loading={isBusy}
              disabled={action.isReady === false}
            >
              {action.label}
            </Button>
          )}
        </>
      }
    >
      <div className="space-y-4">
        {!isCryptoAvailable() && <NotSecureContextNotice mode="import" />}
        {body}
      </div>
    </DialogFrame>
  );
}

interface Step {
  body: ReactNode;
  /** The button that starts again from the beginning. */
  back?: string;
  /**
   * Without isReady the action counts as ready: both places that read it compare with false, not
   * with a falsy value.
   */
  action?: { label: ReactNode; run: () => void; isReady?: boolean };
}

function ScanStatus({ state }: { state: QrImportState }) {
  const { t } = useTranslation();
  if (state.kind !== "scanning") return <p className="text-muted">{t("qrImport.requesting")}</p>;
  // Still so after a foreign text, such as a web address: afterScan leaves the state alone.
  if (!state.series) {
    return (
      <p className="text-muted">
        {t("qrImport.scanning.waitingFirst")}
        <br />
        {t("qrImport.scanning.pointHint")}
      </p>
    );
  }
  return (
    <>
      <ScanProgress series={state.series} />
      <p className="text-sm text-muted">{t("qrImport.scanning.refocusTip")}</p>
    </>
  );
}

interface PinEntryProps {
  /** Codes that were read. */
  count: number;
  pin: string;
  onChange: (pin: string) => void;
}

function PinEntry({ count, pin, onChange }: PinEntryProps) {
  const { t } = useTranslation();
  // Joined with the count into the field's one label, so the PIN input is announced with both.
  const enterPin = t("qrImport.allReceived.enterPin", { digits: PIN_LENGTH });
  return (
    <div className="flex gap-3">
      <CircleCheck aria-hidden size={20} className="shrink-0 text-gain" />
      <Field label={`${t("qrImport.allReceived.scannedCount", { count })} ${enterPin}`}>
        <PinInput value={pin} onChange={onChange} />
      </Field>
    </div>
  );
}
