import { i18n } from "../../i18n/i18n";

/** The relay and the providers speak French or English; the first family that fits gives the text. */
const FAMILIES: [key: string, pattern: RegExp][] = [
  ["outOfMemory", /mémoire insuffisante/],
  ["tooLong", /trop longue pour/],
  ["cutAnswer", /a été coupée/],
  ["unknownModel", /ne connaît pas le modèle/],
  ["refused", /a refusé la requête/],
  [
    "unreadableAnswer",
    /illisible|incomplète|^échec (analyse|recherche)|^erreur (analyse|recherche)/,
  ],
  [
    "quotaDaily",
    /quota.*(journalier|jour)|journali[eè]re?.*([ée]puis|atteint)|daily.*quota|quota.*(exhaust|reached)/s,
  ],
  [
    "insufficientCredit",
    /(cr[ée]dit|solde|balance).*([ée]puis|exhaust|insuffis|insufficient)|recharge|top.?up/s,
  ],
  [
    "rateLimit",
    /par minute|per minute|par seconde|per second|rate limit|trop de requêtes|too many requests|limite.*atteinte/s,
  ],
  [
    "invalidKey",
    /(clé|key).*(invalide?|incorrect|expirée|expired|refusée)|unauthor|non autorisé|401|403/s,
  ],
  ["serviceUnavailable", /indisponible|unavailable|503|500|surcharg|overload|service.*down/s],
  ["network", /réseau|network|dns|timeout|délai|à temps|joignable|connexion.*impossible/s],
  ["safety", /safety|sécurité|bloqué.*filtre|content.*block|blocked.*safety/s],
];

/** What the user reads of a failed AI request. French texts stay as they came. */
export function translateAiError(message: string | null | undefined): string {
  if (!message) return "";
  if ((i18n.language ?? "fr").startsWith("fr")) return message;
  const text = message.toLowerCase();
  const family = FAMILIES.find(([, pattern]) => pattern.test(text));
  return family ? i18n.t(`aiError.${family[0]}`) : message;
}
