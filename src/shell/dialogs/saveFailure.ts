import { messageOf } from "../../core/format/messageOf";
import { i18n } from "../../i18n/i18n";
import { openAlert } from "./requests";

/** A write that failed, told over the dialog that asked for it, which stays open. */
export async function alertSaveFailure(error: unknown): Promise<void> {
  const message = messageOf(error);
  await openAlert({ title: i18n.t("dialogs.common.saveFailed"), message, tone: "danger" });
}
