import { formatDate } from "../../core/format/dates";
import { messageOf } from "../../core/format/messageOf";
import { loadKeptAside } from "../../core/portfolio/demo/keptAside";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { openConfirm } from "../../core/requests/dialogs";
import { storage } from "../../core/storage/storage";
import { i18n } from "../../i18n/i18n";
import { buildBackup, requireWholePortfolio, validateBackup } from "./backupFile";
import { type BackupSummary, summarizeBackup } from "./backupSummary";
import { downloadBackup } from "./backupTransport";
import { type Lost, lostHere } from "./lostHere";
import { announceAfterReload } from "./RestoredNotice";
import { restoreBackup } from "./restoreBackup";
import { summaryFigures } from "./summaryFigures";

type RestoreOutcome =
  /** The page is about to reload: start nothing else. */
  | { status: "restored" }
  | { status: "cancelled" }
  /** Nothing has changed, and the caller shows why, as far as the failure says it. */
  | { status: "failed"; message: string };

interface RestoreOptions {
  /**
   * Asks the user, who must have seen what the backup holds. Left out, a question with its
   * counts and date is asked; a dialog that has shown the summary passes `async () => true`.
   */
  confirm?: (summary: BackupSummary) => Promise<boolean>;
  /**
   * When the copy of the current data can't be saved, "wanted" asks whether to go on all the
   * same and "required" fails. "none" is for a user who has chosen to do without.
   */
  safetyCopy?: "wanted" | "required" | "none";
  /** Tells the user that it worked; the page reloads when this has ended. */
  announce?: () => Promise<void>;
}

const RELOAD_AFTER_DOWNLOAD_MS = 1_000;

/** The one way for a backup into this device, wherever it comes from. */
export async function restoreWithSafety(
  content: unknown,
  { confirm, safetyCopy = "wanted", announce }: RestoreOptions = {},
): Promise<RestoreOutcome> {
  try {
    const backup = validateBackup(content);
    requireWholePortfolio(backup);
    if (backup.version === 3 && backup.fromDemo) {
      throw new Error(i18n.t("parametres.data.importDemoRefused"));
    }
    const summary = summarizeBackup(backup);
    const isAgreed = await (confirm?.(summary) ?? askToRestore(summary, await lostHere(backup)));
    if (!isAgreed) return { status: "cancelled" };
    await leaveDemonstration();
    if (safetyCopy === "required") await saveSafetyCopy();
    if (safetyCopy === "wanted" && !(await saveSafetyCopyOrAsk())) return { status: "cancelled" };

    const pass = await storage.holdWrites();
    try {
      await restoreBackup(backup, pass);
    } catch (error) {
      pass.release();
      throw error;
    }
    if (announce) await announce();
    else announceAfterReload(backup.exported ?? "");
    // The held writes are never let go: they would bring the replaced data back.
    location.reload();
    return { status: "restored" };
  } catch (error) {
    return { status: "failed", message: messageOf(error, "") };
  }
}

function askToRestore(summary: BackupSummary, lost: readonly Lost[]): Promise<boolean> {
  const { positions, transactions, exported, unusable } = summary;
  const date = formatDate(exported);
  return openConfirm({
    title: i18n.t("openedBackup.restoreTitle"),
    message: [
      i18n.t("openedBackup.restoreMessage", { positions, transactions, date }),
      summaryFigures(summary)
        .filter(({ name }) => name !== "positions" && name !== "transactions")
        .map(({ label, value }) => i18n.t("common.labelled", { label, value }))
        .join("\n"),
      lost.length > 0 &&
        [
          i18n.t("parametres.importDialog.lostHere"),
          ...lost.map((one) => i18n.t("common.labelled", { ...one })),
        ].join("\n"),
      unusable > 0 && i18n.t("damagedData.inBackup", { count: unusable }),
    ]
      .filter(Boolean)
      .join("\n\n"),
    warning: i18n.t("openedBackup.restoreWarning"),
    confirmLabel: i18n.t("openedBackup.restoreConfirm"),
    tone: "danger",
  });
}

/**
 * The next start gives back what the demonstration has kept aside. Anything left there
 * would silently replace the restored data.
 */
async function leaveDemonstration(): Promise<void> {
  const { isDemoMode, exitDemoMode, bootExitDemoIfPersisted } = portfolioStore.getState();
  if (isDemoMode) {
    await exitDemoMode();
    const { error } = portfolioStore.getState();
    if (error) throw new Error(error);
  } else if (await loadKeptAside()) {
    await bootExitDemoIfPersisted(); // an earlier return was cut short
  }
  if (await loadKeptAside()) throw new Error(i18n.t("demoMode.restoreIncomplete"));
}

async function saveSafetyCopy(): Promise<void> {
  const { kind } = await downloadBackup(await buildBackup("full"));
  if (kind === "web-download") {
    // A reload right after the click would end a download that has hardly begun.
    await new Promise((resolve) => setTimeout(resolve, RELOAD_AFTER_DOWNLOAD_MS));
  }
}

/** False when it failed and the user prefers to stop. */
async function saveSafetyCopyOrAsk(): Promise<boolean> {
  try {
    await saveSafetyCopy();
    return true;
  } catch (error) {
    const reason = messageOf(error);
    return openConfirm({
      title: i18n.t("openedBackup.copyFailedTitle"),
      message: i18n.t("openedBackup.copyFailedMessage", { error: reason }),
      warning: i18n.t("openedBackup.copyFailedWarning"),
      confirmLabel: i18n.t("openedBackup.copyFailedConfirm"),
      tone: "danger",
    });
  }
}
