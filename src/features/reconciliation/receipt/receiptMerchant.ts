/*
 * Finds the shop's name among the lines of a receipt. A card slip is tried first, because its top
 * lines name the bank; otherwise the first line near the top that could be a name is taken. Both
 * ways share one test for such lines and one limit on the length.
 */
import { extractAmounts } from "./receiptAmounts";
import { RECEIPT_DATE_PATTERN } from "./receiptDates";

const MAX_LENGTH = 40;
const LINES_AT_THE_TOP = 6;
const LINES_AFTER_THE_DATE = 5;

const RECEIPT_BOILERPLATE_PATTERN =
  /^(?:ticket|re[çc]u|facture|duplicata|caisse|merci|bienvenue|siret|t[ée]l)(?![a-zà-ÿ])/i;

/** Banks, cards and vouchers print their names above the shop's. */
const PAYMENT_TERMINAL_PATTERN = new RegExp(
  [
    "carte\\s*bancaire|(?:sans|avec)\\s*contact|autorisation|\\bno\\s*auto\\b",
    "cr[ée]dit\\s*(?:agricole|mutuel)|banque\\s*(?:populaire|postale)|caisse\\s*d.?\\s*[ée]pargne",
    "soci[ée]t[ée]\\s*g[ée]n[ée]rale|bnp\\s*paribas|\\blcl\\b|\\bcic\\b|boursorama|fortuneo",
    "titre[-\\s]?resto|titre[-\\s]?restaurant|ticket\\s*restaurant|swile|edenred|pluxee|bimpli",
    "master\\s?card|\\bvisa\\b|\\bmaestro\\b|\\bv[-\\s]?pay\\b|american\\s*express|\\bamex\\b",
  ].join("|"),
  "i",
);

/**
 * Narrower than the pattern above: a voucher such as "SWILE" marks a slip but earns no "CB" before
 * the name.
 */
const CARD_PAYMENT_PATTERN =
  /carte\s*bancaire|\bcb\b|sans\s*contact|\bvisa\b|master\s?card|\bmaestro\b/i;

/**
 * Unlike test, search keeps no position in the shared global pattern, so one line can't affect the
 * next.
 */
const hasDate = (line: string) => line.search(RECEIPT_DATE_PATTERN) >= 0;
const cut = (text: string) => text.slice(0, MAX_LENGTH).trim();

function isMerchantLine(line: string): boolean {
  const letters = line.match(/[a-zà-ÿ]/gi)?.length ?? 0;
  const digits = line.match(/\d/g)?.length ?? 0;
  // "REF1234567" has seven digits to three letters and no blank, so it is a reference.
  const isReference = !/\s/.test(line) && digits > letters;
  // "12,00 EUR" has three letters and is a price; "MENU 12,50" has four and may be a name.
  const isPrice = letters < 4 && extractAmounts(line).length > 0;
  return (
    letters >= 2 &&
    !isReference &&
    !isPrice &&
    !hasDate(line) &&
    !RECEIPT_BOILERPLATE_PATTERN.test(line) &&
    !PAYMENT_TERMINAL_PATTERN.test(line)
  );
}

/** On the slip of a card terminal the shop stands under the date, on up to two lines. */
function merchantOfCardSlip(lines: readonly string[]): string | undefined {
  // Without a date this is -1, the head is empty and the lines aren't taken for a slip.
  const dateLine = lines.findIndex(hasDate);
  const head = lines.slice(0, Math.max(0, dateLine));
  if (!head.some((line) => PAYMENT_TERMINAL_PATTERN.test(line))) return undefined;
  const after = lines.slice(dateLine + 1, dateLine + 1 + LINES_AFTER_THE_DATE);
  // The name stops at the first unfit line: 0 leaves no name, and -1 means that all of them fit,
  // of which two are kept.
  const end = after.findIndex((line) => !isMerchantLine(line));
  const names = after.slice(0, end < 0 ? 2 : Math.min(end, 2));
  if (names.length === 0) return undefined;
  const isCard = head.some((line) => CARD_PAYMENT_PATTERN.test(line));
  return cut([...(isCard ? ["CB"] : []), ...names].join(" "));
}

export function extractReceiptMerchant(lines: readonly string[]): string | undefined {
  const first = lines.slice(0, LINES_AT_THE_TOP).find(isMerchantLine);
  return merchantOfCardSlip(lines) ?? (first && cut(first));
}
