/*
 * Leads through the import of positions in one dialog with three views: the files, the review of a
 * proposal, and a confirmation. The state of useImageImport picks the view: a count of imported
 * positions wins over a proposal, and a proposal over the files. The file view submits to
 * runAiAnalysis and the review to importSelectedPositions; both show the run's error at their
 * foot. During a demonstration a locked notice takes the place of all three.
 */
import { CircleCheck, ScanText } from "lucide-react";
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { sum } from "../../../core/format/numbers";
import { isDemoActive } from "../../../core/portfolio/demo/demoGuards";
import { isRelayLocal } from "../../../platform/shells";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { Spinner } from "../../../ui/Spinner";
import { useProviderSupportsVision } from "../../ai/config";
import { DemoLockedDialog } from "../DemoLockedDialog";
import { isReadable } from "../lists/forecastList";
import { FilesView } from "./FilesView";
import { ReviewView } from "./ReviewView";
import { useImageImport } from "./useImageImport";

const TEXTS = "imageImport";

interface ImageImportDialogProps {
  onClose: () => void;
}

/** Reads positions off what the user can show of a portfolio. */
export function ImageImportDialog({ onClose }: ImageImportDialogProps) {
  // The two cases are separate components so that useImageImport does not run during the
  // demonstration: a hook must not be called behind a condition.
  return isDemoActive() ? <DemoLockedDialog onClose={onClose} /> : <OpenDialog onClose={onClose} />;
}

function OpenDialog({ onClose }: ImageImportDialogProps) {
  const { t } = useTranslation();
  const run = useImageImport();
  const { proposal, importedCount, images, documents, hasKey, isAnalysing, isSaving } = run;
  const canSeeImages = useProviderSupportsVision();
  // Documents alone can be analysed without vision, but a single image among them blocks the
  // submission.
  const isBlind = images.length > 0 && !canSeeImages;
  // Forecasts that take 3, 0 and 2 positions give 5, the number on the import button. A sum of 0
  // disables it.
  const importCount = sum(run.forecasts.map(({ list }) => list.takenCount));
  // The views spread these shared properties first and then add their own size and submission.
  const frame = {
    open: true,
    onClose,
    "data-testid": "image-import",
    title: (
      <span className="flex items-center gap-2">
        <ScanText aria-hidden size={20} className="shrink-0 text-brand" />
        {t(`${TEXTS}.title`)}
      </span>
    ),
  };
  // The key is the message, so a different error mounts a new box, which the ref scrolls into
  // view; "nearest" moves nothing if it is visible already. The optional call covers environments
  // whose elements have no scrollIntoView, as in simulated DOMs.
  const error = run.error && (
    // The list of files may be long, and the button that failed stands below it.
    <div key={run.error} ref={(box) => box?.scrollIntoView?.({ block: "nearest" })}>
      <Notice
        tone="error"
        action={
          !hasKey && (
            <Link to="/parametres?tab=api" onClick={onClose} className="text-brand underline">
              {t(`${TEXTS}.goToApiSettings`)}
            </Link>
          )
        }
      >
        {run.error}
      </Notice>
    </div>
  );

  // Tested against null and not for truth, so that a count of 0 would still reach the
  // confirmation.
  if (importedCount !== null) {
    return (
      <DialogFrame {...frame}>
        <Done count={importedCount} onClose={onClose} />
      </DialogFrame>
    );
  }

  // Importing needs at least one taken position and every choice readable; a single unreadable one
  // locks the button. While saving, the way back to the files is locked too.
  if (proposal) {
    return (
      <DialogFrame
        {...frame}
        size="xl"
        busy={isSaving}
        onSubmit={run.importSelectedPositions}
        submitDisabled={importCount === 0 || ![...run.choices.values()].every(isReadable)}
        submitLabel={t(`${TEXTS}.importBtn`, { count: importCount })}
        cancelLabel={null}
        footerStart={
          <Button type="button" variant="ghost" disabled={isSaving} onClick={run.backToFiles}>
            {t(`${TEXTS}.reloadOther`)}
          </Button>
        }
      >
        <div className="space-y-4">
          <ReviewView run={run} proposal={proposal} />
          {error}
        </div>
      </DialogFrame>
    );
  }

  // A kind without files leaves false, which the filter removes. Two images and one document give
  // two parts, joined by a plus sign on the button; an empty list disables it.
  const parts = [
    images.length > 0 && t(`${TEXTS}.partImages`, { count: images.length }),
    documents.length > 0 && t(`${TEXTS}.partTextFiles`, { count: documents.length }),
  ].filter(Boolean);
  const action = isAnalysing
    ? t(`${TEXTS}.analyzing`)
    : parts.length > 0
      ? t(`${TEXTS}.analyzeWith`, { parts: parts.join(" + ") })
      : t(`${TEXTS}.analyzeEmpty`);
  // During the analysis the spinner replaces the file view, so the files cannot be changed from
  // there in the meantime.
  return (
    <DialogFrame
      {...frame}
      size="lg"
      description={t(`${TEXTS}.subtitle`)}
      onSubmit={run.runAiAnalysis}
      submitDisabled={isAnalysing || parts.length === 0 || !hasKey || isBlind || !run.standard}
      submitLabel={
        <span title={isBlind ? t(`${TEXTS}.analyzeBtnTitleNoVision`) : undefined}>{action}</span>
      }
    >
      <div className="space-y-4">
        {isAnalysing ? (
          <div role="status" className="flex flex-col items-center gap-3 py-12 text-center">
            <Spinner size="lg" />
            <p>{t(`${TEXTS}.analyzingLine1`)}</p>
            <p className="text-sm text-muted">{t(`${TEXTS}.analyzingLine2`)}</p>
          </div>
        ) : (
          <>
            <Notice title={t(`${TEXTS}.privacyTitle`)}>
              {t(`${TEXTS}.privacyBody`)}{" "}
              {t(`${TEXTS}.${isRelayLocal() ? "privacyPathLocal" : "privacyPathProxy"}`)}
            </Notice>
            <FilesView run={run} canSeeImages={canSeeImages} onClose={onClose} />
          </>
        )}
        {error}
      </div>
    </DialogFrame>
  );
}

/**
 * In milliseconds, so the confirmation stays for one and a half seconds.
 */
const CONFIRMATION_MS = 1500;

/** Closes by itself once it was read. */
function Done({ count, onClose }: { count: number; onClose: () => void }) {
  const { t } = useTranslation();
  // The cleanup stops the timer if the dialog is closed earlier, so onClose is not called a second
  // time. A new onClose function restarts the full wait.
  useEffect(() => {
    const timer = setTimeout(onClose, CONFIRMATION_MS);
    return () => clearTimeout(timer);
  }, [onClose]);
  return (
    <div role="status" className="flex flex-col items-center gap-3 py-8 text-center">
      <CircleCheck aria-hidden size={40} className="text-gain" />
      <p className="text-lg font-semibold">{t(`${TEXTS}.importedConfirm`, { count })}</p>
      <p className="text-muted">{t(`${TEXTS}.importedSeeAccounts`)}</p>
    </div>
  );
}
