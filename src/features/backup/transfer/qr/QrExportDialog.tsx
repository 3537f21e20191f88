/*
 * Lets the user draw a PIN, then encrypts a snapshot of the portfolio with it and shows the result
 * as one or more QR codes. `makeSeries` does the work; the dialog keeps the PIN, the finished
 * series or the failure, and the position in the slideshow. A series belongs to the PIN it was
 * made with, so drawing another PIN throws it away.
 */
import { KeyRound, QrCode } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { generateTransferPin } from "../../../../core/crypto/pinContainer";
import { isCryptoAvailable } from "../../../../core/crypto/platformCrypto";
import { messageOf } from "../../../../core/format/messageOf";
import { guardDemoExport } from "../../../../core/portfolio/demo/demoGuards";
import { Button } from "../../../../ui/Button";
import { DialogFrame } from "../../../../ui/DialogFrame";
import { Notice } from "../../../../ui/Notice";
import { RichText } from "../../../../ui/RichText";
import { useSubmitOnce } from "../../../../ui/useSubmitOnce";
import { summarizeBackup } from "../../backupSummary";
import { NotSecureContextNotice } from "../NotSecureContextNotice";
import { makeQrImage } from "../qrImage";
import { QrSlideshow } from "./QrSlideshow";
import { QRPayloadTooLargeError } from "./qrPayload";
import { type LeftOut, snapshotInCodes } from "./snapshotInCodes";
import { useRotation } from "./useRotation";

/**
 * One finished export. `images` keeps the order of the texts it was drawn from, and `leftOut`
 * names the parts that the codes don't contain.
 */
interface QrSeries {
  images: string[];
  positionCount: number;
  leftOut: readonly LeftOut[];
}

/** What the user owns now, as codes that nobody reads without the PIN. */
async function makeSeries(pin: string): Promise<QrSeries> {
  // The snapshot comes back along with its texts, so the count of positions is taken from it and
  // not from a second reading of the data.
  const { texts, snapshot, leftOut } = await snapshotInCodes(pin);
  // All the images are started here and awaited together below. `Promise.all` keeps their order
  // whichever is finished first, and one failure fails the whole series.
  const images = texts.map((text) => makeQrImage(text, { widthPx: 480, quietZone: 4 }));
  return {
    images: await Promise.all(images),
    positionCount: summarizeBackup(snapshot).positions,
    leftOut,
  };
}

/** Shows the positions to the camera of another device. */
export function QrExportDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  const [pin, setPin] = useState("");
  const [series, setSeries] = useState<QrSeries | null>(null);
  // `undefined` stands for no failure. The type is `unknown` because whatever `makeSeries` rejects
  // with is kept as it is, and the type of the error decides later whether a hint is added.
  const [failure, setFailure] = useState<unknown>();
  // Without a series the rotation has nothing to turn through, hence the zero.
  const rotation = useRotation(series?.images.length ?? 0);
  // Failure, series and position go together: an old error must not stand beside new codes, and a
  // new series must start at its first image, not where the last one was left.
  const clear = () => {
    setFailure(undefined);
    setSeries(null);
    rotation.show(0);
  };

  const drawPin = () => {
    clear(); // codes made with the old one are of no use any more
    setPin(generateTransferPin());
  };
  const { submit: generateQrImages, busy } = useSubmitOnce(async () => {
    // Comes before `clear`, so a refusal in the demo leaves the screen as it was.
    if (guardDemoExport()) return;
    // The old codes vanish before the new ones are ready, so a failure leaves no earlier series
    // that could pass for the new one.
    clear();
    // Both outcomes are taken here, so a failed export ends as a notice in the dialog and not as a
    // rejection of the submit.
    await makeSeries(pin).then(setSeries, setFailure);
  });

  // Blocks both buttons. A PIN drawn while codes are being made would appear above a series that
  // was encrypted with the one before it. Without the platform's cryptography neither button is of
  // use, and the notice below is shown.
  const isBlocked = busy || !isCryptoAvailable();
  return (
    <DialogFrame
      open
      onClose={onClose}
      size={series ? "xl" : "md"}
      title={
        <span className="flex items-center gap-2">
          <QrCode aria-hidden size={20} className="shrink-0 text-brand" />
          {t("qrExport.title")}
        </span>
      }
      description={t("qrExport.description")}
    >
      <div className="gap-6 space-y-4 lg:flex lg:space-y-0">
        <div className="flex-1 space-y-4">
          {!isCryptoAvailable() && <NotSecureContextNotice mode="export" />}
          <Notice>
            <RichText i18nKey="qrExport.banner" tags={BANNER_TAGS} />
          </Notice>
          <div className="flex flex-wrap gap-2">
            <Button
              type="button"
              variant={pin ? "ghost" : "primary"}
              title={t(`qrExport.pin.${pin ? "regenTitle" : "generateTitle"}`)}
              disabled={isBlocked}
              onClick={drawPin}
            >
              <KeyRound aria-hidden size={16} />
              {t(`qrExport.pin.${pin ? "regenButton" : "generateButton"}`)}
            </Button>
            {pin && (
              <Button
                type="button"
                variant="success"
                title={t("qrExport.qr.generateTitle")}
                loading={busy}
                disabled={isBlocked}
                onClick={generateQrImages}
              >
                {!busy && <QrCode aria-hidden size={16} />}
                {t(
                  `qrExport.qr.${busy ? "encrypting" : series ? "regenButton" : "generateButton"}`,
                )}
              </Button>
            )}
          </div>
          {pin && <Pin pin={pin} />}
          {series && <SeriesNotes series={series} />}
          {failure !== undefined && (
            <Notice tone="error">
              <p>{messageOf(failure, "") || t("qrExport.errorUnknown")}</p>
              {failure instanceof QRPayloadTooLargeError && (
                <p className="mt-2">{t("qrExport.payloadTooLargeHint")}</p>
              )}
            </Notice>
          )}
        </div>
        {series && <QrSlideshow images={series.images} rotation={rotation} />}
      </div>
    </DialogFrame>
  );
}

const bold = (text: ReactNode) => <strong className="font-semibold">{text}</strong>;
const lineBreak = () => <br />;
/**
 * The keys are the numbers of the tags in the translated banner, so they have to follow the order
 * used there.
 */
const BANNER_TAGS = {
  0: bold,
  1: bold,
  2: bold,
  3: lineBreak,
  4: lineBreak,
  5: (text: ReactNode) => <span className="text-sm text-muted">{text}</span>,
};

function Pin({ pin }: { pin: string }) {
  const { t } = useTranslation();
  return (
    <div className="space-y-2 rounded-lg border border-brand p-4">
      <p className="text-sm text-muted">{t("qrExport.pin.label")}</p>
      <p className="font-mono text-2xl font-semibold tracking-[0.3em]">{pin}</p>
      <p className="text-sm text-muted">
        <RichText i18nKey="qrExport.pin.hint" tags={{ 0: bold }} />
      </p>
    </div>
  );
}

/**
 * Tells the user what to do with the codes and what they lack. Each part in `leftOut` gets a
 * warning and serves as its React key, so no part may occur twice.
 */
function SeriesNotes({ series }: { series: QrSeries }) {
  const { t } = useTranslation();
  const { images, positionCount, leftOut } = series;
  // Picks between two whole translations: one image takes the key ending in `One`, three take the
  // one ending in `Many`. The result is then put into the instructions as `target`.
  const target = t(`qrExport.instructionsTarget${images.length > 1 ? "Many" : "One"}`);
  return (
    <div className="space-y-2 text-sm">
      <p>
        <RichText i18nKey="qrExport.instructions" values={{ target }} tags={{ 0: bold }} />
      </p>
      {leftOut.map((part) => (
        <Notice key={part} tone="warning">
          {t(`qrExport.leftOut.${part}`)}
        </Notice>
      ))}
      <p className="text-muted">{t("qrExport.positionCount", { count: positionCount })}</p>
      {images.length > 1 && (
        <p className="text-muted">{t("qrExport.chunkSplitNote", { count: images.length })}</p>
      )}
    </div>
  );
}
