/*
 * Starts the translator in French and waits until it is ready, before the tests that use this
 * setup.
 */
import { startTranslator } from "../i18n/i18n";

await startTranslator("fr");
