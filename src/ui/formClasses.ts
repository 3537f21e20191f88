/** Text of 16 px on phones: below that size their browsers zoom into a focused field. */
const field =
  "min-h-10 w-full rounded-lg border border-field bg-background text-base text-ellipsis text-text placeholder:text-muted focus-visible:border-brand focus-visible:-outline-offset-1 aria-invalid:border-loss disabled:cursor-not-allowed disabled:opacity-60 max-sm:min-h-11 max-sm:text-lg";

export const formInputClass = `${field} px-3 py-2`;

export const formLabelClass = "mb-1 block text-sm font-medium text-muted";

/** Compact dialog that screens compose from the dialog's parts themselves. */
export const dialogPanelClass =
  "fixed top-1/2 left-1/2 max-h-[92%] w-[95%] max-w-[448px] -translate-x-1/2 -translate-y-1/2 overflow-y-auto rounded-xl border border-border bg-card p-4 text-text";

export const dialogInputClass = `${field} px-2.5 py-1.5`;
