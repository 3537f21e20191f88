/*
 * Renders nothing: an effect hands the waiting file to handle as soon as the vault is unlocked or
 * there is none. The file is tried as a backup first and goes to the broker import if it isn't
 * one, and at the end the store is emptied for the next file.
 */
import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { openBrokerImport } from "../../features/requests/openers";
import { vaultStore } from "../../features/vault/vaultStore";
import { pendingFileStore } from "./pendingFile";

/** Takes each received file once, and not before the vault is open. */
export function PendingFileHandler() {
  const file = useStore(pendingFileStore, (state) => state.pendingFile);
  const isOpen = useStore(
    vaultStore,
    ({ status }) => status === "unlocked" || status === "no-vault",
  );
  const takenFile = useRef<File>(null);

  useEffect(() => {
    // The ref outlasts a lock, so unlocking again with the same file still pending doesn't start a
    // second restore. Emptying the store sets it back to null, after which the same File may come
    // again.
    if (!isOpen || takenFile.current === file) return;
    takenFile.current = file;
    if (file) void handle(file);
  }, [file, isOpen]);
  return null;
}

async function handle(file: File): Promise<void> {
  const { openReceivedBackup } = await import("./openReceivedBackup");
  const outcome = await openReceivedBackup(file);
  // A newer file may have arrived during the wait. It then belongs to its own call of handle, and
  // this one must neither open the import nor clear it away.
  if (!isStillPending(file)) return;
  if (outcome === "not-backup") openBrokerImport({ file });
  if (isStillPending(file)) pendingFileStore.getState().clear();
}

const isStillPending = (file: File) => pendingFileStore.getState().pendingFile === file;
