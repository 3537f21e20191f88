/*
 * Shows a running step; its status role lets screen readers announce the text.
 */
import { Spinner } from "../../../../ui/Spinner";

export function TransferProgress({ text }: { text: string }) {
  return (
    <p role="status" className="flex items-center justify-center gap-2 text-muted">
      <Spinner size="sm" />
      {text}
    </p>
  );
}
