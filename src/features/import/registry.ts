/*
 * Picks the importer for a file and runs it. The importers are asked in list order and the first
 * whose `detect` accepts the file parses it; its result goes back unchanged. A file that none
 * accepts goes to the generic importer if the user has named columns, and otherwise ends as a
 * result that holds one error, so that callers handle both outcomes alike.
 */
import { plainBrokerName } from "../../core/accounts/rules";
import { i18n } from "../../i18n/i18n";
import { bankStatementImporter } from "./brokers/bankStatement";
import { bourseDirectImporter } from "./brokers/bourseDirect";
import { degiroImporter } from "./brokers/degiro/degiroImporter";
import { fortuneoImporter } from "./brokers/fortuneo";
import { ibkrImporter } from "./brokers/interactiveBrokers/ibkrImporter";
import { linxeaImporter } from "./brokers/linxea";
import { saxoImporter } from "./brokers/saxo/saxoImporter";
import { swissquoteImporter } from "./brokers/swissquote";
import { tradeRepublicImporter } from "./brokers/tradeRepublic";
import { trading212Importer } from "./brokers/trading212";
import { genericImporter } from "./generic/genericImporter";
import type { BrokerImporter, ImportedFile, ParseOptions, ParseResult } from "./records";
import { createCollector, refused } from "./toolbox/collector";

/** The first that recognises a file reads it: where two could, the order decides. */
export const brokerImporters: readonly BrokerImporter[] = [
  saxoImporter,
  ibkrImporter,
  trading212Importer,
  swissquoteImporter,
  degiroImporter,
  fortuneoImporter,
  tradeRepublicImporter,
  bourseDirectImporter,
  linxeaImporter,
  bankStatementImporter,
  genericImporter,
];

/** By the id that results and entries carry; nothing for a file that nobody recognised. */
export const findImporter = (id: string | undefined) =>
  brokerImporters.find((importer) => importer.id === id);

/**
 * The catalogue text is looked up at each call, so it follows the current language. Without an
 * importer, `plainBrokerName` gets an empty name.
 */
export function importerLabel(importer: BrokerImporter | undefined): string {
  const { displayNameKey, displayName = "" } = importer ?? {};
  return displayNameKey ? i18n.t(displayNameKey) : plainBrokerName(displayName);
}

export function detectImporter(file: ImportedFile): BrokerImporter | undefined {
  return brokerImporters.find((importer) => importer.detect(file));
}

/**
 * A column mapping never overrides a recognised importer: it only decides when `detect` failed
 * everywhere, and even an empty mapping object counts.
 */
export function runImport(
  file: ImportedFile,
  accountId: string,
  options?: ParseOptions,
): ParseResult {
  // Columns that nobody can guess are the user's to name.
  const importer = detectImporter(file) ?? (options?.columnMapping && genericImporter);
  if (importer) return importer.parse(file, accountId, options);
  const target = { importerId: "unknown", displayName: "Inconnu", accountId };
  const collector = createCollector(target);
  const formats = brokerImporters.map(importerLabel).join(", ");
  collector.add(0, refused(i18n.t("brokerImport.unknownFormat", { formats })));
  // The refusal is already among the errors, so `finish` adds no second one; with zero rows,
  // `parsed` and `skipped` are both 0.
  return collector.finish(0);
}
