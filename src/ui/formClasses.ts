/** Text of 16 px on phones: below that size their browsers zoom into a focused field. */
const field =
  "min-h-10 w-full rounded-lg border border-field bg-background text-base text-ellipsis text-text placeholder:text-muted focus-visible:border-brand focus-visible:-outline-offset-1 aria-invalid:border-loss disabled:cursor-not-allowed disabled:opacity-60 max-sm:min-h-11 max-sm:text-lg";

export const formInputClass = `${field} px-3 py-2`;

export const formLabelClass = "mb-1 block text-sm font-medium text-muted";

export const dialogInputClass = `${field} px-2.5 py-1.5`;
