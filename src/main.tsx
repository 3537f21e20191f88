/*
 * Starts the page: it runs the startup work, waits for the translator and the documents, then
 * renders the app into the root element.
 */
import "./styles/index.css";
import { createRoot } from "react-dom/client";
import { frenchSpaces } from "./i18n/frenchSpaces";
import { i18n, startTranslator } from "./i18n/i18n";
import { AppRoot } from "./shell/AppRoot";
import { readDocumentsEarly } from "./shell/startup/earlyDocuments";
import { runStartup } from "./shell/startup/startup";

// Styles that the dialogs add at run time need the page's nonce too.
Object.assign(globalThis, {
  __webpack_nonce__: document.querySelector<HTMLElement>('meta[property="csp-nonce"]')?.nonce,
});

runStartup();
/**
 * Begun before the translator and awaited after it, so that the two waits overlap.
 */
const documents = readDocumentsEarly();
i18n.use(frenchSpaces);
await startTranslator();
await documents;

const root = document.getElementById("root");
if (root) createRoot(root).render(<AppRoot />);
