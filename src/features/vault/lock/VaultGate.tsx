import { TriangleAlert } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { Button } from "../../../ui/Button";
import { Spinner } from "../../../ui/Spinner";
import { vaultStore } from "../vaultStore";
import { LockScreen } from "./LockScreen";
import { useVaultAutoLock } from "./useVaultAutoLock";

const VAULT_BOOT_TIMEOUT_MS = 12_000;

/**
 * Shows the application once the vault is open or there is none. A later lock leaves it
 * mounted, with all that was open in it, but out of reach of eyes, keyboard, search in
 * page and screen readers: everything that floats above it lies in the same container.
 */
export function VaultGate({ children }: { children: ReactNode }) {
  const status = useStore(vaultStore, (state) => state.status);
  const { hasTimedOut, retry } = useVaultStart();
  useVaultAutoLock(status === "unlocked");

  const isOpen = status === "unlocked" || status === "no-vault";
  const [appShown, setAppShown] = useState(isOpen);
  if (isOpen && !appShown) setAppShown(true);

  if (status === "boot-error" || (status === "unknown" && hasTimedOut)) {
    return <BootFailure onRetry={retry} />;
  }
  if (status === "unknown") return <Opening />;
  const isLocked = status === "locked";
  return (
    <>
      {appShown && (
        <div
          id="kvn-app"
          inert={isLocked}
          // Hidden without losing its layout: every panel keeps its place while it is locked.
          className="h-full inert:invisible inert:**:invisible! inert:**:transition-none!"
        >
          {children}
        </div>
      )}
      {isLocked && <LockScreen />}
    </>
  );
}

/** Starts the vault's store, and notices when it doesn't answer. */
function useVaultStart() {
  const isSettled = useStore(vaultStore, (state) => state.status !== "unknown");
  const [attempt, setAttempt] = useState(1);
  const [timedOutAttempt, setTimedOutAttempt] = useState(0);

  useEffect(() => {
    void vaultStore.getState().init();
  }, []);
  const retry = () => {
    setAttempt(attempt + 1);
    void vaultStore.getState().init();
  };

  useEffect(() => {
    if (isSettled) return;
    const timer = setTimeout(() => setTimedOutAttempt(attempt), VAULT_BOOT_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, [attempt, isSettled]);

  return { hasTimedOut: timedOutAttempt === attempt, retry };
}

/** On most starts the splash is still in front of it. */
function Opening() {
  const { t } = useTranslation();
  return (
    <main className="flex h-full flex-col items-center justify-center gap-4 p-4 text-center">
      <Spinner size="lg" />
      <p role="status" className="max-w-md text-muted">
        {t("vaultGate.opening")}
      </p>
    </main>
  );
}

function BootFailure({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation();
  const detail = useStore(vaultStore, (state) => state.bootError);
  return (
    <main className="flex h-full items-center justify-center overflow-y-auto p-4">
      <div className="w-full max-w-md rounded-2xl border border-border bg-card p-6 text-center">
        <TriangleAlert aria-hidden size={28} className="mx-auto text-warning" />
        <h1 className="mt-4 text-xl font-semibold">{t("vaultGate.bootFailedTitle")}</h1>
        <p className="mt-2 text-muted">{t("vaultGate.bootFailedBody")}</p>
        <Button variant="primary" className="mt-6" onClick={onRetry}>
          {t("vaultGate.bootRetry")}
        </Button>
        {detail && <p className="mt-4 text-xs wrap-anywhere text-muted">{detail}</p>}
      </div>
    </main>
  );
}
