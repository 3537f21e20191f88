/** Text of 16 px on phones: below that size their browsers zoom into a focused field. */
const field =
  "min-h-10 w-full rounded-lg border border-field bg-background text-base text-ellipsis text-text placeholder:text-muted focus-visible:border-brand focus-visible:-outline-offset-1 aria-invalid:border-loss disabled:cursor-not-allowed disabled:opacity-60 max-sm:min-h-11 max-sm:text-lg";

export const formInputClass = `${field} px-3 py-2`;

/** The panel of a dialog: in the middle of the page, on a phone a sheet that comes from the bottom. */
export const dialogPanelClass =
  "fixed inset-x-0 bottom-[var(--keyboard-inset,0px)] max-h-[calc(100dvh-var(--keyboard-inset,0px)-2rem)] rounded-t-2xl border border-border bg-card shadow-2xl max-sm:data-[state=closed]:animate-sheet-out max-sm:data-[state=open]:animate-sheet-in sm:inset-0 sm:m-auto sm:h-fit sm:max-h-[calc(100dvh-4rem)] sm:w-[calc(100%-3rem)] sm:rounded-2xl sm:data-[state=closed]:animate-fade-out sm:data-[state=open]:animate-pop-in";

export const formLabelClass = "mb-1 block text-sm font-medium text-muted";
