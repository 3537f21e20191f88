import type { SaveFileResult } from "../core/files/saveFile";
import { i18n } from "../i18n/i18n";
import { showToast } from "./Toast";

/** Names the file that was just made. The demonstration's refusal has told its own story. */
export function saySaved({ kind, filename }: SaveFileResult): void {
  if (kind === "blocked-demo") return;
  const title = i18n.t(kind === "web-download" ? "saveFile.downloaded" : "saveFile.saved");
  showToast({ title, body: filename });
}
