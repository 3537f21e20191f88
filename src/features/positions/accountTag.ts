import {
  ACCOUNT_TYPE_I18N_KEYS,
  accountDisplayLabel,
  envelopeOfAccountType,
  findAccount,
  positionAccountId,
} from "../../core/accounts/rules";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { symbolOrIsin } from "../../core/valuation/shownTicker";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";

const TAGS: Record<string, string> = { METAL: "metaux", CRYPTO: "crypto" };

/** Metals and crypto assets say what they are; other lines where they lie. */
export function positionAccountTag(line: ValuedPosition): string {
  const tag = TAGS[line.type];
  if (tag) return i18n.t(`accountTag.${tag}`);
  const { accounts } = portfolioStore.getState();
  const type = findAccount(accounts, positionAccountId(line))?.type;
  if (!type) return line.compte;
  // The envelope that the line remembers may be that of before a conversion.
  if (type === "pea" || type === "cto") return envelopeOfAccountType(type);
  return i18n.t(ACCOUNT_TYPE_I18N_KEYS[type] ?? type);
}

/** A share of several accounts is told apart by their names: nothing for one that the list has once. */
export function accountTellingApart(
  line: ValuedPosition,
  list: readonly ValuedPosition[],
): string | undefined {
  const accountId = positionAccountId(line);
  const isInSeveral = list.some(
    (other) => other.ticker === line.ticker && positionAccountId(other) !== accountId,
  );
  const account = isInSeveral && findAccount(portfolioStore.getState().accounts, accountId);
  return account ? accountDisplayLabel(account) : undefined;
}

/** What stands under a line's name in a list. */
export function positionCaption(line: ValuedPosition, list: readonly ValuedPosition[]): string {
  const place = accountTellingApart(line, list) ?? positionAccountTag(line);
  return [symbolOrIsin(line), place].filter(Boolean).join(" · ");
}
