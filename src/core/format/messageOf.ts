import { i18n } from "../../i18n/i18n";
import { RelayError } from "../../platform/relayClient";

/** Failures that say what happened in one language only, or in a programmer's words. */
function wordsFor(error: Error): string | undefined {
  if (error.name === "QuotaExceededError") return "common.storageFull";
  if (!(error instanceof RelayError)) return undefined;
  if (error.failure === "network") return "common.serverUnreachable";
  return error.failure === "timeout" ? "common.serverTimeout" : undefined;
}

/**
 * What speaks French alone: the relay, the market's reader, which it shares with the page, and the
 * readers of documents and files.
 */
const FRENCH_FAILURES: readonly [RegExp, key: string][] = [
  [/données de marché n'a donné aucun cours/, "marketNoQuotes"],
  [/données de marché a refusé de répondre/, "marketRefused"],
  [/données de marché est en panne/, "marketDown"],
  [/^(Instrument inconnu|Série inconnue)/, "unknownInstrument"],
  [/^Le serveur KVN a (répondu|donné)/, "serverTrouble"],
  [/^Code incorrect/, "wrongCode"],
  [/^PIN incorrect/, "wrongPin"],
  [/^(Coffre (non dé)?verrouillé|Déverrouille le coffre)/, "vaultLocked"],
  [/^Le disque est plein/, "diskFull"],
  [/^Le disque refuse/, "diskRefuses"],
  [/biométri/i, "biometrics"],
  [/^Le chiffrement n'est pas disponible/, "noEncryption"],
  [/^Les données enregistrées n'ont pas pu être lues/, "notLoaded"],
  [/^Version de (backup|fichier) non supportée/, "newerVersion"],
  [/pas un transfert KVN chiffré|pas d'un transfert KVN chiffré/, "noTransfer"],
  [
    /^(Format inattendu|Format v\d corrompu|Fichier corrompu|Contenu déchiffré invalide)/,
    "damagedBackup",
  ],
  [/ne contient pas de texte : c'est un PDF scanné/, "scannedPdf"],
  [/^L'archive « .* ne contient aucun fichier/, "noImportInZip"],
  [/^Format (de fichier non reconnu|non supporté)/, "fileFormat"],
  [/^Fichier CSV vide/, "emptyFile"],
  [
    /^(Impossible de lire le fichier|Lecture (impossible|du fichier)|Archive ZIP illisible|Image invalide)/,
    "unreadableFile",
  ],
];

function inReadersLanguage(message: string): string {
  if (!i18n.language?.startsWith("en")) return message;
  const known = FRENCH_FAILURES.find(([pattern]) => pattern.test(message));
  return known ? i18n.t(`common.failures.${known[1]}`) : message;
}

/** What a failure says of itself. Whatever isn't an error is written out, or gives way to `otherwise`. */
export function messageOf(error: unknown, otherwise = String(error)): string {
  if (!(error instanceof Error)) return otherwise;
  const words = wordsFor(error);
  return words ? i18n.t(words) : inReadersLanguage(error.message);
}
