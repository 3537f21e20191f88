/*
 * Drives the host's dialog through one transfer: it opens a session, draws its pairing code, waits
 * for the other device and, when that one brought a backup, fetches and previews it. Each attempt
 * has a signal from `useAttempt`; once that is aborted, the attempt can't change the state any
 * more.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { guardDemoExport } from "../../../../core/portfolio/demo/demoGuards";
import { type PreviewedTransfer, previewTransfer } from "../../lostHere";
import { makeQrImage } from "../qrImage";
import {
  closeLanSession,
  fetchReceivedPacket,
  type LanMode,
  type LanSession,
  openReceiveSession,
  openSendSession,
  waitForPeer,
} from "./hostSession";
import { lanErrorText } from "./lanTransferError";
import { useAttempt } from "./useAttempt";

type HostState =
  | { kind: "ready" }
  | { kind: "opening" }
  | { kind: "waiting"; session: LanSession; codeImage: string }
  | { kind: "sent" }
  | ({ kind: "received" } & PreviewedTransfer)
  | { kind: "failed"; message: string };

export const CODE_IMAGE_PX = 240;
const EXPIRED = "parametres.data.lanTransfer.expired";

/** The computer's side: it opens the door, shows the code and waits for the other device. */
export function useHostTransfer(mode: LanMode) {
  const { t } = useTranslation();
  const [state, setState] = useState<HostState>({ kind: "ready" });
  const { begin, end } = useAttempt();

  const start = async () => {
    // Asked before `begin`, so a refused start leaves a running attempt alone.
    if (mode === "send" && guardDemoExport()) return;
    const signal = begin();
    // Whatever ends the attempt (cancelling, a new start, leaving the page or the dialog) also
    // closes the session on the host, even after the transfer has succeeded.
    signal.addEventListener("abort", closeLanSession);
    const show = (next: HostState) => {
      if (!signal.aborted) setState(next);
    };
    show({ kind: "opening" });
    try {
      const session = await (mode === "send"
        ? openSendSession("full", signal)
        : openReceiveSession(signal));
      const codeImage = await makeQrImage(session.pairing, {
        widthPx: CODE_IMAGE_PX,
        quietZone: 1,
      });
      show({ kind: "waiting", session, codeImage });
      const outcome = await waitForPeer(session, signal);
      // An expired wait is an outcome and not an exception, so it needs its own text here.
      if (outcome === "expired") show({ kind: "failed", message: t(EXPIRED) });
      else if (outcome === "taken") show({ kind: "sent" });
      else {
        const backup = await fetchReceivedPacket(session.key);
        show({ kind: "received", ...(await previewTransfer(backup)) });
      }
    } catch (error) {
      // An attempt that was given up may still reject on its way out; that is expected and isn't
      // logged.
      if (!signal.aborted) console.warn("[lanTransfer]", error);
      show({ kind: "failed", message: lanErrorText(error) });
    }
  };

  const cancel = () => {
    // Aborting comes first: from then on `show` drops what the old attempt still reports, and
    // "ready" stays.
    end();
    setState({ kind: "ready" });
  };

  return { state, start, cancel };
}
