import { DialogFrame, type DialogFrameProps } from "../../../ui/DialogFrame";

/** The frame of the vault's dialogs. Without `onClose` only the primary action ends it. */
export function SmallModal(props: Omit<DialogFrameProps, "open" | "size">) {
  return <DialogFrame open size="sm" {...props} />;
}
