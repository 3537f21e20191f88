/*
 * Lets the user photograph a receipt and hands what could be read to the parent through onRead. A
 * click on the button opens the hidden file input, whose photo goes through the OCR engine and the
 * receipt parser. One state value drives the progress, the messages and the button, and nothing is
 * rendered on a device that doesn't look able to take photos.
 */
import { Camera } from "lucide-react";
import { useContext, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatPercent } from "../../../core/format/numbers";
import { disposeOcrEngine, getOcrEngine } from "../../../core/ocr/ocrEngine";
import { isNativePlatform } from "../../../platform/shells";
import { Button } from "../../../ui/Button";
import { CurrencyContext } from "../currency";
import { type ReceiptPrefill, receiptToEntry, recognizeReceipt } from "./receiptText";

/** Where a camera is at hand. */
function canTakePhotos(): boolean {
  return isNativePlatform() || "ontouchstart" in window || navigator.maxTouchPoints > 0;
}

type ScanState =
  { status: "idle" | "read" | "empty" | "failed" } | { status: "scanning"; progress: number };

/** Reads a photographed receipt, on the device. */
export function ReceiptScan({ onRead }: { onRead: (prefill: ReceiptPrefill) => void }) {
  const { t } = useTranslation();
  const currency = useContext(CurrencyContext);
  const picker = useRef<HTMLInputElement>(null);
  // A ref, because the cleanup below is created once: a state value captured there would still be
  // false on closing.
  const hasScanned = useRef(false);
  const [scan, setScan] = useState<ScanState>({ status: "idle" });

  // The French model doesn't stay in memory once the dialog is closed.
  useEffect(
    () => () => {
      if (hasScanned.current) void disposeOcrEngine();
    },
    [],
  );

  const read = async (photo: File) => {
    hasScanned.current = true;
    const onProgress = (progress: number) => setScan({ status: "scanning", progress });
    // Shows the button as busy before the engine has been obtained, not only from its first report
    // on.
    onProgress(0);
    try {
      const engine = await getOcrEngine();
      const prefill = receiptToEntry(
        await recognizeReceipt(photo, engine, { currency, onProgress }),
      );
      // Fields that couldn't be read are left out of the prefill, so an object without keys means
      // that nothing was found. The parent isn't called then.
      const isEmpty = Object.keys(prefill).length === 0;
      if (!isEmpty) onRead(prefill);
      setScan({ status: isEmpty ? "empty" : "read" });
    } catch (error) {
      console.warn("[ReceiptScan]", error);
      setScan({ status: "failed" });
    }
  };

  // Comes after the hooks, which React needs to run in the same order on every render.
  if (!canTakePhotos()) return null;
  // A progress of 0.426 becomes 43. At 0 the figure is left out of the label.
  const percent = scan.status === "scanning" ? Math.round(scan.progress * 100) : 0;
  return (
    <div className="space-y-3">
      <input
        ref={picker}
        type="file"
        accept="image/*"
        capture="environment"
        hidden
        data-testid="recon-scan-input"
        onChange={({ target }) => {
          // The photo is taken out before the input is cleared, since clearing empties its list of
          // files. A picker closed without a choice gives no photo and starts no scan.
          const [photo] = target.files ?? [];
          target.value = ""; // the same photo can be chosen again
          if (photo) void read(photo);
        }}
      />
      <Button
        type="button"
        className="w-full"
        data-testid="recon-scan-open"
        loading={scan.status === "scanning"}
        onClick={() => picker.current?.click()}
      >
        {scan.status === "scanning" ? (
          <span className="tabular-nums">
            {t("reconcile.scanning")}
            {percent > 0 && ` ${formatPercent(percent, false, 0)}`}
          </span>
        ) : (
          <>
            <Camera aria-hidden size={16} />
            {t("reconcile.scanReceipt")}
          </>
        )}
      </Button>
      <div role="status" className="text-sm empty:hidden">
        {(scan.status === "failed" || scan.status === "empty") && (
          <p className="text-loss" data-testid="recon-scan-error">
            {t(scan.status === "empty" ? "reconcile.scanEmpty" : "reconcile.scanError")}
          </p>
        )}
        {scan.status === "read" && (
          <p className="text-gain" data-testid="recon-scan-prefilled">
            {t("reconcile.scanPrefilled")}
          </p>
        )}
      </div>
      <p className="flex items-center gap-3 text-sm text-muted before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
        {t("reconcile.orManual")}
      </p>
    </div>
  );
}
