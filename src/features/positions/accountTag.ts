import { ACCOUNT_TYPE_I18N_KEYS, findAccount, positionAccountId } from "../../core/accounts/rules";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { isManualTicker } from "../../core/reference/tickerKinds";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";

const TAGS: Record<string, string> = { METAL: "metaux", CRYPTO: "crypto" };

/** Metals and crypto assets say what they are; other lines where they lie. */
export function positionAccountTag(line: ValuedPosition): string {
  const tag = TAGS[line.type];
  if (tag) return i18n.t(`accountTag.${tag}`);
  const { accounts } = portfolioStore.getState();
  const type = findAccount(accounts, positionAccountId(line))?.type;
  // The line itself knows of these two envelopes alone.
  if (!type || type === "pea" || type === "cto") return line.compte;
  return i18n.t(ACCOUNT_TYPE_I18N_KEYS[type] ?? type);
}

/** What stands under a line's name. The made-up ticker of an unlisted holding tells nothing. */
export function positionCaption(line: ValuedPosition): string {
  const tag = positionAccountTag(line);
  return isManualTicker(line.ticker) ? tag : `${line.ticker} · ${tag}`;
}
