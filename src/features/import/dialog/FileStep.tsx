/*
 * Takes the file to import, either dropped on the framed area or chosen through the browser's
 * picker, and hands it to the parent without reading it. Both ways end in the same callback with a
 * single file. The only state is whether something is being dragged over the area, which drives
 * its highlight. An error from the parent is shown on top, with a link to the transactions that
 * also closes the dialog.
 */
import { Upload } from "lucide-react";
import { type DragEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { mergeClassNames } from "../../../core/format/classNames";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";

const TEXTS = "txDialogs.importBroker";
const HINTS = ["saxo", "tradeRepublic", "degiro", "moreBrokers", "otherBroker"];
/**
 * This list only filters what the picker offers. A dropped file does not pass through it.
 */
const ACCEPTED =
  ".xlsx,.xls,.csv,.zip,application/vnd.openxmlformats-officedocument.spreadsheetml.sheet,text/csv,application/zip";

const HINT_TAGS = { 0: bold, 3: bold, 6: bold };

interface FileStepProps {
  error: string | null;
  onFile: (file: File) => void;
  onClose: () => void;
}

export function FileStep({ error, onFile, onClose }: FileStepProps) {
  const { t } = useTranslation();
  // The input is hidden, so the button opens the picker by clicking it through this ref.
  const picker = useRef<HTMLInputElement>(null);
  const [isDragging, setIsDragging] = useState(false);
  const drag = (event: DragEvent, isInside: boolean) => {
    // Browsers refuse a drop unless dragover is cancelled, and on the drop itself they would open
    // the file in place of the page.
    event.preventDefault();
    // Moving onto a child also fires dragleave on the area; the next dragover turns the highlight
    // on again.
    setIsDragging(isInside);
  };
  const drop = (event: DragEvent) => {
    drag(event, false);
    // Only the first of several files is taken. Dragged text gives an empty list, and then nothing
    // happens.
    const [file] = event.dataTransfer.files;
    if (file) onFile(file);
  };

  return (
    <div className="space-y-4">
      {error && (
        <Notice
          tone="error"
          action={
            <Link to="/transactions" onClick={onClose} className="font-medium text-brand">
              {t(`${TEXTS}.error.goToLedger`)}
            </Link>
          }
        >
          {error}
        </Notice>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside does the same */}
      <div
        onDragEnter={(event) => drag(event, true)}
        onDragOver={(event) => drag(event, true)}
        onDragLeave={(event) => drag(event, false)}
        onDrop={drop}
        className={mergeClassNames(
          "flex flex-col items-center gap-4 rounded-xl border-2 border-dashed border-border px-4 py-8 text-center",
          isDragging && "border-brand bg-brand-tint",
        )}
      >
        <Upload aria-hidden size={28} className="text-brand" />
        <p className="text-muted">{t(`${TEXTS}.filePicker.dropHint`)}</p>
        <Button variant="primary" onClick={() => picker.current?.click()}>
          {t(`${TEXTS}.filePicker.selectButton`)}
        </Button>
        <input
          ref={picker}
          type="file"
          hidden
          accept={ACCEPTED}
          aria-label={t(`${TEXTS}.filePicker.selectButton`)}
          onChange={({ target }) => {
            // The list may be null or empty, which leaves the file undefined and the callback
            // uncalled.
            const [file] = target.files ?? [];
            if (file) onFile(file);
            target.value = ""; // the same file can be chosen again
          }}
        />
      </div>
      <Notice>
        <RichText i18nKey={`${TEXTS}.filePicker.oneAccountRule`} />
      </Notice>
      <ul className="space-y-2 text-sm text-muted">
        {HINTS.map((name) => (
          <li key={name} className="flex gap-2">
            <span aria-hidden>💡</span>
            <span>
              <RichText i18nKey={`${TEXTS}.filePicker.${name}`} tags={HINT_TAGS} />
            </span>
          </li>
        ))}
      </ul>
      <p className="text-sm text-muted">
        <RichText i18nKey={`${TEXTS}.filePicker.goodToKnow`} />
      </p>
    </div>
  );
}
