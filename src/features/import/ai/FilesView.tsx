/*
 * Draws the step of an import in which files are gathered and the account for them is chosen.
 * State and actions come in together as the run object; the parts read from it and call back into
 * it, and keep only the drag highlight and the reference to the file input to themselves. Dropped
 * and picked files both end in addImportFiles, and what is held shows up again as images and
 * documents. Links to other pages also close the dialog.
 */
import { FileText, ImageUp, X } from "lucide-react";
import { type DragEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link, useNavigate } from "react-router";
import type { Account } from "../../../core/accounts/records";
import { accountDisplayLabel, accountTypeEmoji } from "../../../core/accounts/rules";
import { mergeClassNames } from "../../../core/format/classNames";
import { Button } from "../../../ui/Button";
import { ChoiceCards } from "../../../ui/ChoiceCards";
import { Field } from "../../../ui/Field";
import { IconButton } from "../../../ui/IconButton";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import { Spinner } from "../../../ui/Spinner";
import { missingKeyTooltip } from "../../ai/config";
import { importerLabel } from "../registry";
import { formatByteSize } from "./pictures";
import type { ImageImport } from "./useImageImport";

const TEXTS = "imageImport";
/**
 * The limit is inclusive: 4 active accounts are offered as cards, 5 as a select.
 */
const MAX_CARDS = 4;
/**
 * Narrows what the file picker offers. Dropped files do not pass through it, so addImportFiles can
 * receive types that are not listed here.
 */
const ACCEPTED =
  "image/*,application/pdf,.csv,.txt,.tsv,.xlsx,.xls,.xlsm,.ods,text/csv,text/plain,text/tab-separated-values,application/vnd.openxmlformats-officedocument.spreadsheetml.sheet,application/vnd.ms-excel";

/** Names the broker unless the label does so already. */
export function accountChoiceLabel(account: Account | undefined): string {
  if (!account) return "—";
  const label = accountDisplayLabel(account);
  const { broker = "", type } = account;
  // Upper and lower case make no difference. With the broker "Alpha", the label "Savings alpha"
  // stays as it is, while "Savings" becomes "Savings · Alpha", each behind the emoji of its
  // account type.
  const isNamed = label.toLowerCase().includes(broker.toLowerCase());
  return `${accountTypeEmoji(type)} ${label}${isNamed ? "" : ` · ${broker}`}`;
}

interface FilesViewProps {
  run: ImageImport;
  canSeeImages: boolean;
  onClose: () => void;
}

/** What is to be read, and where it goes. */
export function FilesView({ run, canSeeImages, onClose }: FilesViewProps) {
  const { t } = useTranslation();
  // A missing key takes precedence over missing vision: without a key only the notice about the
  // key appears, and the one about images can follow once there is one.
  const { images, documents, hasKey } = run;
  return (
    <>
      <BrokerFileNotice run={run} onClose={onClose} />
      <DropZone run={run} onClose={onClose} />
      <HeldFiles run={run} />
      {images.length + documents.length > 0 && (
        <Notice tone="warning" withoutIcon title={t(`${TEXTS}.warnTitle`)}>
          {t(`${TEXTS}.warnDesc`)}
        </Notice>
      )}
      <DefaultAccount run={run} />
      {!hasKey && (
        <Notice tone="warning">
          {t(`${TEXTS}.noApiKeyForFeature`, { msg: missingKeyTooltip() })}{" "}
          <Link to="/parametres?tab=api" onClick={onClose} className="text-brand underline">
            {t(`${TEXTS}.goToApiSettings`)}
          </Link>
        </Notice>
      )}
      {hasKey && !canSeeImages && (
        <Notice tone="warning" withoutIcon>
          {t(`${TEXTS}.noVision`)}
        </Notice>
      )}
    </>
  );
}

/**
 * Appears while the run holds a hint, which names an importer, a file and its number of
 * transactions. The user either leaves for the accounts page, where the listed steps begin, or
 * calls dropHint and stays in this dialog.
 */
function BrokerFileNotice({ run, onClose }: Pick<FilesViewProps, "run" | "onClose">) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { hint, dropHint } = run;
  if (!hint) return null;
  // Serves the texts without values. Those that need a name or a count call t directly.
  const text = (name: string) => t(`${TEXTS}.${name}`);
  return (
    <Notice
      withoutIcon
      title={t(`${TEXTS}.bannerTitle`, { name: importerLabel(hint.importer) })}
      action={
        <>
          <Button
            type="button"
            onClick={() => {
              // The dialog is closed explicitly and does not rely on the change of page to take it
              // away.
              onClose();
              void navigate("/comptes");
            }}
          >
            {text("bannerGoToAccounts")}
          </Button>
          <Button
            type="button"
            variant="ghost"
            title={text("bannerIgnoreTitle")}
            onClick={dropHint}
          >
            {text("bannerContinueAnyway")}
          </Button>
        </>
      }
    >
      <p className="mt-1">
        {text("bannerFile")} {hint.fileName} {text("bannerDescMid")}{" "}
        <strong>{t(`${TEXTS}.bannerTxCount`, { count: hint.transactionCount })}</strong>{" "}
        {text("bannerDescSuffix")}
      </p>
      <ol className="mt-2 list-decimal space-y-1 pl-5">
        <li>
          {text("bannerStep1Pre")} <strong>{text("bannerComptes")}</strong>
        </li>
        <li>{text("bannerStep2")}</li>
        <li>
          {text("bannerStep3Pre")} <strong>{text("bannerImportBrokerBtn")}</strong>
        </li>
        <li>{text("bannerStep4")}</li>
      </ol>
    </Notice>
  );
}

function DropZone({ run, onClose }: Pick<FilesViewProps, "run" | "onClose">) {
  const { t } = useTranslation();
  // The real file input is hidden, because its look can hardly be styled; the visible button
  // passes its click on through this reference.
  const picker = useRef<HTMLInputElement>(null);
  const [isDragging, setIsDragging] = useState(false);
  const dragOver = (event: DragEvent) => {
    // A browser takes an element for a drop target only if these events are cancelled. Without
    // this line the drop handler would not be called.
    event.preventDefault();
    // Moving over a child makes a dragleave bubble up and clears the highlight. As dragover keeps
    // firing during the drag, the highlight is set again at once.
    setIsDragging(true);
  };
  return (
    <section
      aria-label={t(`${TEXTS}.dropzone`)}
      onDragEnter={dragOver}
      onDragOver={dragOver}
      onDragLeave={() => setIsDragging(false)}
      onDrop={(event) => {
        // Keeps the browser from handling the drop itself, which could open the file in place of
        // the app.
        event.preventDefault();
        // A drop ends the drag without a dragleave, so the highlight has to be cleared here too.
        setIsDragging(false);
        // The list is copied into an array during the event, since the drag data can no longer be
        // read after it.
        void run.addImportFiles([...event.dataTransfer.files]);
      }}
      className={mergeClassNames(
        "flex flex-col items-center gap-2 rounded-xl border-2 border-dashed px-4 py-6 text-center",
        isDragging ? "border-brand bg-brand-tint" : "border-field",
      )}
    >
      <Button type="button" size="lg" onClick={() => picker.current?.click()}>
        <ImageUp aria-hidden size={20} />
        {t(`${TEXTS}.dropzone`)}
      </Button>
      <input
        ref={picker}
        type="file"
        hidden
        multiple
        accept={ACCEPTED}
        onChange={({ target }) => {
          // Copied before the reset that follows, because clearing the input also empties its list
          // of files. A list of null becomes an empty array.
          const files = [...(target.files ?? [])];
          target.value = ""; // so that the same file can be chosen again
          // A change without any file starts nothing.
          if (files.length > 0) void run.addImportFiles(files);
        }}
      />
      {run.progress && (
        <div role="status" className="flex items-center gap-2 text-sm">
          <Spinner />
          {t(`${TEXTS}.preparingPage`, { ...run.progress })}
        </div>
      )}
      <p className="text-sm">{t(`${TEXTS}.formatImages`)}</p>
      <p className="text-sm text-muted">
        {t(`${TEXTS}.formatAlso`)}{" "}
        <Link to="/comptes" onClick={onClose} className="text-brand underline">
          {t(`${TEXTS}.linkBrokerImport`)}
        </Link>
      </p>
      <p className="text-sm text-muted">{t(`${TEXTS}.formatLimits`)}</p>
    </section>
  );
}

function HeldFiles({ run }: { run: ImageImport }) {
  const { t } = useTranslation();
  // Images have an id, which serves as row key and for the removal. Documents have none: they are
  // keyed by position and removed by handing over the file object itself.
  const { images, documents } = run;
  // Adds up compressedSize and not the size of the chosen files, so results of 200,000 and 300,000
  // bytes show as 500,000. Documents are left out of the sum and show their own size in each row.
  const size = images.reduce((sum, { result }) => sum + result.compressedSize, 0);
  // Shared by both blocks; the callback passed in decides whether the images or the documents are
  // cleared.
  const heading = (text: string, clear: () => void) => (
    <div className="flex items-center justify-between gap-2">
      <p className="text-sm text-muted">{text}</p>
      <Button type="button" variant="ghost" size="sm" onClick={clear}>
        {t(`${TEXTS}.clearAll`)}
      </Button>
    </div>
  );
  // The button shows only a cross, so the file name in its label lets a screen reader tell one row
  // from the next.
  const removeLabel = (name: string) => `${t(`${TEXTS}.remove`)} : ${name}`;
  return (
    <>
      {images.length > 0 && (
        <div>
          {heading(
            t(`${TEXTS}.imagesCount`, { count: images.length, size: formatByteSize(size) }),
            run.clearImages,
          )}
          <ul className="grid grid-cols-2 gap-3 sm:grid-cols-4">
            {images.map(({ id, fileName, result }) => (
              <li key={id} className="rounded-lg border border-border">
                <img
                  src={result.dataUrl}
                  alt=""
                  className="h-28 w-full rounded-t-lg object-cover"
                />
                <div className="flex items-center pl-2">
                  <span title={fileName} className="min-w-0 flex-1 truncate text-xs">
                    {fileName}
                  </span>
                  <IconButton label={removeLabel(fileName)} onClick={() => run.removeImage(id)}>
                    <X aria-hidden size={16} />
                  </IconButton>
                </div>
              </li>
            ))}
          </ul>
        </div>
      )}
      {documents.length > 0 && (
        <div>
          {heading(t(`${TEXTS}.textFilesCount`, { count: documents.length }), run.clearDocuments)}
          <ul>
            {documents.map((file, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be held twice
              <li key={index} className="flex items-center gap-2">
                <FileText aria-hidden size={16} className="shrink-0 text-muted" />
                <span className="min-w-0 flex-1 truncate">{file.name}</span>
                <span className="text-sm text-muted tabular-nums">{formatByteSize(file.size)}</span>
                <IconButton label={removeLabel(file.name)} onClick={() => run.removeDocument(file)}>
                  <X aria-hidden size={16} />
                </IconButton>
              </li>
            ))}
          </ul>
        </div>
      )}
    </>
  );
}

/**
 * Three cases in a fixed order: a warning without a standard account, a select for many active
 * accounts, and cards for few. A single account still gets its card, so the user sees where the
 * positions go.
 */
function DefaultAccount({ run }: { run: ImageImport }) {
  const { t } = useTranslation();
  // The choice itself lives in the run: both controls show the id of standard and report a new one
  // through setAccountId.
  const { active, standard, setAccountId } = run;
  const title = t(`${TEXTS}.defaultAccountTitle`);
  const hint = t(`${TEXTS}.defaultAccountDesc${active.length > 1 ? "Multi" : "Single"}`);
  // Has to come first, since both controls below read the id of standard.
  if (!standard) {
    return (
      <Notice tone="warning" withoutIcon>
        {t(`${TEXTS}.noActiveAccount`)}
      </Notice>
    );
  }
  if (active.length > MAX_CARDS) {
    return (
      <Field label={title} hint={hint}>
        <Select value={standard.id} onChange={({ target }) => setAccountId(target.value)}>
          {active.map((account) => (
            <option key={account.id} value={account.id}>
              {accountChoiceLabel(account)}
            </option>
          ))}
        </Select>
      </Field>
    );
  }
  // Field takes the hint as a property, whereas the cards need it drawn beneath them.
  return (
    <div>
      <ChoiceCards
        legend={title}
        value={standard.id}
        onChange={setAccountId}
        options={active.map((account) => {
          return { value: account.id, title: accountChoiceLabel(account) };
        })}
      />
      <p className="mt-2 text-xs text-muted">{hint}</p>
    </div>
  );
}
