import { Notice } from "../../ui/Notice";

/** Why the last attempt failed, close to its button; an empty message shows nothing. */
export function BackupFailure({ message }: { message: string }) {
  if (!message) return null;
  return (
    <Notice tone="error" withoutIcon>
      ❌ {message}
    </Notice>
  );
}
