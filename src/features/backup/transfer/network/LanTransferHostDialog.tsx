/*
 * Offers this device as the host of a transfer and follows useHostTransfer through its states.
 * From "ready" the user starts, "opening" prepares, and "waiting" shows the code until the other
 * device has come. A send then ends in "sent", while a receive ends in "received", where the
 * backup waits for the user's consent before it replaces the data here. "failed" shows the message
 * and lets the user start again. The dialog's buttons and its body are both derived from the
 * state's kind, so they change together.
 */
import { Check, Copy, Network } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { isCryptoAvailable } from "../../../../core/crypto/platformCrypto";
import { Button } from "../../../../ui/Button";
import { DialogFrame } from "../../../../ui/DialogFrame";
import { TextArea } from "../../../../ui/Field";
import { Notice } from "../../../../ui/Notice";
import { useCopied } from "../../../../ui/useCopied";
import { NotSecureContextNotice } from "../NotSecureContextNotice";
import { type LanMode, type LanSession, secondsUntil } from "./hostSession";
import { ReceivedPortfolio, useReceivedRestore } from "./ReceivedPortfolio";
import { TransferProgress } from "./TransferProgress";
import { CODE_IMAGE_PX, useHostTransfer } from "./useHostTransfer";

const TEXTS = "parametres.data.lanTransfer";

interface LanTransferHostDialogProps {
  mode: LanMode;
  onClose: () => void;
  /** The other device shows a code already, so this one joins it. */
  onSwitchToJoin: () => void;
}

/** Shows the code with which another device takes this one's portfolio, or brings its own. */
export function LanTransferHostDialog({
  mode,
  onClose,
  onSwitchToJoin,
}: LanTransferHostDialogProps) {
  const { t } = useTranslation();
  const { state, start, cancel } = useHostTransfer(mode);
  const { restore, isRestoring, error } = useReceivedRestore();
  // The mode is part of the translation key: "send" reads sendButton and "receive" reads
  // receiveButton. The same text serves as title and as label of the start button.
  const title = t(`${TEXTS}.${mode}Button`);
  // In these two states there is nothing to submit, and the footer offers a button that cancels
  // the attempt instead.
  const isUnderWay = state.kind === "opening" || state.kind === "waiting";

  // What the main button does in each state, looked up by kind. The three states with undefined
  // hand the frame neither an action nor a label. Every kind needs an entry, so a new state has to
  // be decided on here too.
  const action = {
    ready: { label: title, run: start },
    failed: { label: t(`${TEXTS}.retry`), run: start },
    received: {
      label: t(`${TEXTS}.confirmOverwrite`),
      // The whole table is built on each render, whatever the state, so the kind is checked again
      // before the backup is read; TypeScript doesn't know that this entry is used for "received"
      // alone.
      run: () => state.kind === "received" && restore(state.backup),
    },
    opening: undefined,
    waiting: undefined,
    sent: undefined,
  }[state.kind];

  return (
    <DialogFrame
      open
      onClose={onClose}
      busy={isRestoring}
      title={
        <span className="flex items-center gap-2">
          <Network aria-hidden size={20} className="shrink-0 text-brand" />
          {title}
        </span>
      }
      description={t(`${TEXTS}.intro`)}
      onSubmit={action?.run}
      submitLabel={action?.label}
      submitVariant={state.kind === "received" ? "danger" : "primary"}
      submitDisabled={!isCryptoAvailable()}
      cancelLabel={t(`${TEXTS}.${state.kind === "received" ? "cancel" : "close"}`)}
      footer={
        isUnderWay ? (
          <Button type="button" onClick={cancel}>
            {t(`${TEXTS}.cancel`)}
          </Button>
        ) : undefined
      }
    >
      <div className="space-y-4">
        {!isCryptoAvailable() && (
          <NotSecureContextNotice mode={mode === "send" ? "export" : "import"} />
        )}
        {state.kind === "ready" && (
          <>
            <Notice title={t(`${TEXTS}.firewallHeading`)}>{t(`${TEXTS}.firewallBody`)}</Notice>
            <p className="text-muted">
              {t(`${TEXTS}.alreadyOpenHere`)}{" "}
              <button
                type="button"
                onClick={onSwitchToJoin}
                className="min-h-10 font-medium text-brand underline"
              >
                {t(`${TEXTS}.alreadyOpenAction`)}
              </button>
            </p>
          </>
        )}
        {state.kind === "opening" && <TransferProgress text={t(`${TEXTS}.preparing`)} />}
        {state.kind === "waiting" && <PairingCodeView {...state} />}
        {state.kind === "sent" && (
          <Notice tone="success" title={t(`${TEXTS}.sentTitle`)}>
            {t(`${TEXTS}.sentBody`)}
          </Notice>
        )}
        {state.kind === "received" && <ReceivedPortfolio transfer={state} error={error} />}
        {state.kind === "failed" && <Notice tone="error">{state.message}</Notice>}
      </div>
    </DialogFrame>
  );
}

/**
 * These names match the fields of the "waiting" state, which is spread into the props as it is.
 */
interface PairingCodeViewProps {
  session: LanSession;
  codeImage: string;
}

/**
 * Offers one code in two forms, as an image for a camera and as a text to copy. The image has an
 * empty alt because the text field below it carries the code for those who can't see it.
 */
function PairingCodeView({ session, codeImage }: PairingCodeViewProps) {
  const { t } = useTranslation();
  const { isCopied, copy } = useCopied();
  // The code names one host only, the first of hosts. With two or more addresses a further note
  // tells the user that there are others.
  const { pairing, host, hosts, expiresAt } = session;
  return (
    <div className="space-y-4">
      <div className="text-center">
        <p className="font-medium">{t(`${TEXTS}.scanThis`)}</p>
        <img
          src={codeImage}
          alt=""
          width={CODE_IMAGE_PX}
          height={CODE_IMAGE_PX}
          className="mx-auto mt-3 box-content rounded-lg bg-white p-2"
        />
        <div className="mt-3">
          <TransferProgress text={t(`${TEXTS}.waitingForPeer`)} />
        </div>
        <Countdown until={expiresAt} />
      </div>
      <div>
        <div className="flex items-center justify-between gap-2">
          <p className="text-sm font-medium">{t(`${TEXTS}.codeFallbackLabel`)}</p>
          <Button type="button" variant="ghost" size="sm" onClick={() => copy(pairing)}>
            {isCopied ? <Check aria-hidden size={16} /> : <Copy aria-hidden size={16} />}
            {t(`${TEXTS}.${isCopied ? "copied" : "copyCode"}`)}
          </Button>
        </div>
        <TextArea
          readOnly
          rows={3}
          aria-label={t(`${TEXTS}.codeFallbackLabel`)}
          value={pairing}
          onFocus={({ target }) => target.select()}
          className="mt-1 font-mono text-xs break-all"
        />
        <p className="mt-1 text-sm text-muted">{t(`${TEXTS}.codeFallbackNote`)}</p>
      </div>
      <p className="text-sm text-muted">
        {t(`${TEXTS}.addressUsed`, { address: host })}
        {hosts.length > 1 && <span className="mt-1 block">{t(`${TEXTS}.otherAddresses`)}</span>}
      </p>
    </div>
  );
}

/**
 * Only displays the time that is left: at 0 it stays at 0 and ends nothing by itself.
 */
function Countdown({ until }: { until: number }) {
  const { t } = useTranslation();
  // Computed for the first render already, so no wrong number shows during the second before the
  // first tick.
  const [seconds, setSeconds] = useState(() => secondsUntil(until));
  useEffect(() => {
    // Each tick reads the clock anew instead of subtracting one, so a delayed timer catches up.
    // The rest is rounded up: 89,001 ms show as 90, and 1 ms as 1.
    const timer = setInterval(() => setSeconds(secondsUntil(until)), 1000);
    // Stops the timer when the code disappears or a new end is given; otherwise the old one would
    // go on setting the state.
    return () => clearInterval(timer);
  }, [until]);
  return <p className="text-sm text-muted tabular-nums">{t(`${TEXTS}.expiresIn`, { seconds })}</p>;
}
