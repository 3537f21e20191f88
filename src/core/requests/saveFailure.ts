import { i18n } from "../../i18n/i18n";
import { messageOf } from "../format/messageOf";
import { openAlert } from "./dialogs";

/** A write that failed, told over the dialog that asked for it, which stays open. */
export async function alertSaveFailure(error: unknown): Promise<void> {
  const message = messageOf(error);
  await openAlert({ title: i18n.t("dialogs.common.saveFailed"), message, tone: "danger" });
}
