import type { PromptFields } from "../../core/requests/dialogs";
import { DialogPanel } from "./DialogPanel";
import { PromptForm } from "./PromptForm";

interface PromptDialogProps extends PromptFields {
  open: boolean;
  /** Given the trimmed text. The page closes the dialog. */
  onSubmit: (text: string) => void;
  onCancel: () => void;
}

/** For a page that holds the open state itself; everything else calls `openPrompt`. */
export function PromptDialog({ open, ...prompt }: PromptDialogProps) {
  return (
    <DialogPanel
      open={open}
      onClose={prompt.onCancel}
      layer="pageDialog"
      className="w-[90%] max-w-[420px]"
    >
      <PromptForm key={prompt.initialValue} {...prompt} maxLength={80} />
    </DialogPanel>
  );
}
