import { i18n } from "../../i18n/i18n";
import { nativeFiles, nativeShare } from "../../platform/nativeBridge";
import { isNativePlatform } from "../../platform/shells";
import { guardDemoExport } from "../portfolio/demo/demoGuards";

export interface SaveFileResult {
  kind: "blocked-demo" | "web-download" | "native-shared" | "native-saved";
  filename: string;
  /** Where the phone keeps the file. */
  uri?: string;
}

interface SaveFileOptions {
  /** Of a text; a blob has its own. */
  mimeType?: string;
  share?: boolean;
}

/** The folder under the phone's documents that receives every saved file. */
const APP_DOCUMENTS_FOLDER = "Kestrovane";

const RELEASE_ADDRESS_AFTER_MS = 100;

/** Account labels and other typed names end up in file names. */
function safeFileName(name: string): string {
  const safe = name
    .replace(/[\p{Cc}/\\:*?"<>|]+/gu, "-")
    .replace(/^[.\s]+/, "")
    .trim();
  return safe || "kvn";
}

/** Hands a file to the user; refused while the demonstration is in place. */
export async function saveFile(
  data: Blob | string,
  filename: string,
  { mimeType = "application/octet-stream", share = true }: SaveFileOptions = {},
): Promise<SaveFileResult> {
  if (guardDemoExport()) return { kind: "blocked-demo", filename };
  const blob = typeof data === "string" ? new Blob([data], { type: mimeType }) : data;
  const safeName = safeFileName(filename);
  return isNativePlatform()
    ? saveFileNative(blob, safeName, share)
    : downloadInBrowser(blob, safeName);
}

function downloadInBrowser(blob: Blob, filename: string): SaveFileResult {
  const address = URL.createObjectURL(blob);
  const link = document.createElement("a");
  link.href = address;
  link.download = filename;
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_ADDRESS_AFTER_MS);
  return { kind: "web-download", filename };
}

async function saveFileNative(
  blob: Blob,
  filename: string,
  share: boolean,
): Promise<SaveFileResult> {
  const { uri } = await nativeFiles().writeFile({
    path: `${APP_DOCUMENTS_FOLDER}/${filename}`,
    data: await blobToBase64(blob),
    directory: "DOCUMENTS",
    recursive: true,
  });
  if (!share) return { kind: "native-saved", filename, uri };
  try {
    await nativeShare().share({
      title: filename,
      text: i18n.t("saveFile.shareText"),
      url: uri,
      dialogTitle: i18n.t("saveFile.shareDialogTitle"),
    });
    return { kind: "native-shared", filename, uri };
  } catch (error) {
    console.warn("[saveFile] non partagé, le fichier reste dans le dossier Documents :", error);
    return { kind: "native-saved", filename, uri };
  }
}

export function blobToBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onerror = () => reject(reader.error);
    reader.onload = () => {
      if (typeof reader.result !== "string") {
        reject(new Error("FileReader did not return a string"));
        return;
      }
      const comma = reader.result.indexOf(",");
      if (comma < 0) reject(new Error("Base64 data URL malformed"));
      else resolve(reader.result.slice(comma + 1));
    };
    reader.readAsDataURL(blob);
  });
}
