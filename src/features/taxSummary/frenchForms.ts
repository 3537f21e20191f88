const amountFormat = new Intl.NumberFormat("fr-FR", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
  signDisplay: "negative", // no sign for what is rounded to nothing
});
const quantityFormat = new Intl.NumberFormat("fr-FR", { maximumFractionDigits: 4 });

/** The document's font has no narrow space, by which French figures are grouped. */
export function stripNarrowSpaces(text: string): string {
  return text.replace(/[\u202f\u2009\u00a0]/g, " ");
}

export const formatFrAmount = (amount: number) => stripNarrowSpaces(amountFormat.format(amount));
export const formatFrQuantity = (quantity: number) =>
  stripNarrowSpaces(quantityFormat.format(quantity));

/** The stored day, whatever the time zone. */
export function formatFrDate(date: string): string {
  const day = /^(\d{4})-(\d{2})-(\d{2})/.exec(date);
  return day ? `${day[3]}/${day[2]}/${day[1]}` : date;
}
