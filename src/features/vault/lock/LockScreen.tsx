/*
 * Shows the form that unlocks the vault with a code or a recovery code, and offers biometrics when
 * the store says that they are available and enrolled. Attempts go to the vault store; the
 * component itself keeps the typed text, the mode, the error and the busy flag. On mounting it
 * takes the focus, and it opens the biometric prompt by itself once the page is visible. It
 * doesn't close itself: a successful unlock resets nothing here, and the focus returns to the
 * application when the screen is unmounted.
 */
import { Fingerprint, LockKeyhole } from "lucide-react";
import {
  type FormEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { mergeClassNames } from "../../../core/format/classNames";
import { messageOf } from "../../../core/format/messageOf";
import { Button } from "../../../ui/Button";
import { TextInput } from "../../../ui/Field";
import { biometricMethodLabel } from "../biometrics";
import { type UnlockMode, vaultStore } from "../vaultStore";
import { useKeptApart } from "./useKeptApart";

/** Stands beside the application, which is inert meanwhile. */
export function LockScreen() {
  const { t } = useTranslation();
  const [mode, setMode] = useState<UnlockMode>("pin");
  const [typed, setTyped] = useState("");
  const [error, setError] = useState("");
  // Meanwhile the field is read-only rather than disabled, so it keeps the focus for another try.
  const [busy, setBusy] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  // Both flags are joined in the selector, so the screen renders again when the joint answer
  // changes, not at every change of the store.
  const offersBiometrics = useStore(vaultStore, (state) => state.bioAvailable && state.bioEnrolled);
  useKeptApart();
  useFocusReturn(field);

  // Leaves busy alone, so the code can still be typed while the prompt is open. As failures are
  // swallowed, callers may drop the promise.
  const unlockWithBiometrics = async () => {
    setError("");
    // Refused or failed: the code remains, and the user knows what he did.
    await vaultStore
      .getState()
      .unlockWithBiometric()
      .catch(() => {});
  };
  useOnceVisible(offersBiometrics, unlockWithBiometrics);

  const unlock = async (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Drops a second submit during a running attempt. Trimming serves this test alone: the store
    // receives the text as it was typed.
    if (busy || typed.trim() === "") return;
    setBusy(true);
    setError("");
    try {
      await vaultStore.getState().unlock(typed, mode);
    } catch (failure) {
      const reason = messageOf(failure, "");
      // An error without a message would leave the alert empty, so a translated sentence takes its
      // place.
      setError(reason || t("dialogs.lockScreen.errorFallback"));
      setTyped("");
      // Reset on failure alone: after a success the form stays busy until the screen goes.
      setBusy(false);
    }
  };

  // The text must be cleared with the mode: the recovery field isn't masked, and a code typed
  // before the switch would become readable in it.
  const switchTo = (next: UnlockMode) => {
    setMode(next);
    setTyped("");
    setError("");
    // Both modes share one input element, so the ref is valid at once, and the focus comes back
    // from the button that was pressed.
    field.current?.focus();
  };

  const isPin = mode === "pin";
  return (
    <div
      // A dialog that opens underneath must not hide this from screen readers.
      data-radix-aria-hidden-exclude=""
      data-testid="lock-screen"
      className="pointer-events-auto fixed inset-0 flex overflow-y-auto overscroll-contain bg-background p-4"
    >
      <main className="m-auto w-full max-w-sm rounded-2xl border border-border bg-card p-6 text-center">
        <LockKeyhole aria-hidden size={28} className="mx-auto text-brand" />
        <h1 className="mt-4 text-xl font-semibold">{t("dialogs.lockScreen.heading")}</h1>
        <p className="mt-2 text-muted">
          {t(isPin ? "dialogs.lockScreen.subtitlePin" : "dialogs.lockScreen.subtitleRecovery")}
        </p>
        <form onSubmit={unlock} className="mt-6 space-y-3">
          <TextInput
            ref={field}
            type={isPin ? "password" : "text"}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            readOnly={busy}
            autoComplete="off"
            autoCapitalize={isPin ? "none" : "characters"}
            spellCheck={false}
            placeholder={t(
              isPin
                ? "dialogs.lockScreen.placeholderPin"
                : "dialogs.lockScreen.placeholderRecovery",
            )}
            aria-label={t(isPin ? "dialogs.lockScreen.ariaPin" : "dialogs.lockScreen.ariaRecovery")}
            aria-invalid={error !== "" || undefined}
            // A phone shows the whole recovery code, to be compared with the note.
            className={mergeClassNames(
              "text-center",
              !isPin && "max-sm:px-0 max-sm:tracking-tighter",
            )}
          />
          {error && (
            <p role="alert" className="text-sm text-loss">
              {error}
            </p>
          )}
          <Button
            type="submit"
            variant="primary"
            loading={busy}
            disabled={typed.trim() === ""}
            className="w-full"
          >
            {t(busy ? "dialogs.lockScreen.unlocking" : "dialogs.lockScreen.unlock")}
          </Button>
        </form>
        {isPin && offersBiometrics && (
          <Button className="mt-3 w-full" disabled={busy} onClick={unlockWithBiometrics}>
            <Fingerprint aria-hidden size={18} />
            {t("dialogs.lockScreen.unlockWithBiometric", { method: biometricMethodLabel() })}
          </Button>
        )}
        <Button
          variant="ghost"
          size="sm"
          className="mt-3 w-full"
          onClick={() => switchTo(isPin ? "recovery" : "pin")}
        >
          {t(isPin ? "dialogs.lockScreen.forgotCode" : "dialogs.lockScreen.backToCode")}
        </Button>
      </main>
    </div>
  );
}

/** Takes the focus, and gives it back to where it was in the application. */
function useFocusReturn(field: RefObject<HTMLInputElement | null>): void {
  // May end up null or an element that can't take the focus, hence the optional calls on the way
  // back.
  const before = useRef<Element | null>(null);
  useLayoutEffect(() => {
    // Must be read before the next line moves the focus, or the screen would remember its own
    // field.
    before.current = document.activeElement;
    field.current?.focus();
  }, [field]);
  // Not earlier: until this screen has gone the application can't take the focus.
  useEffect(() => () => (before.current as HTMLElement | null)?.focus?.(), []);
}

/** Runs the action once, when it is wanted and somebody looks at the page. */
function useOnceVisible(wanted: boolean, action: () => Promise<void>): void {
  // Calls the action of the latest render without making it a dependency: the function is new at
  // each render and would otherwise set the listener up again each time.
  const run = useEffectEvent(action);
  // A ref outlives changes of the wanted flag: if it goes off and on again, the action doesn't run
  // a second time.
  const hasRun = useRef(false);
  useEffect(() => {
    if (!wanted) return;
    const runIfVisible = () => {
      // If the page is hidden when the action becomes wanted, the first call returns here; the
      // change to visible calls again and runs it, and later changes stop at hasRun.
      if (hasRun.current || document.hidden) return;
      // Set before the action starts, not after it ends, so a visibility change while the prompt
      // is open can't start another.
      hasRun.current = true;
      void run();
    };
    // A page that is already visible fires no event, so it is tried at once; the listener serves
    // the one that is shown later.
    runIfVisible();
    document.addEventListener("visibilitychange", runIfVisible);
    return () => document.removeEventListener("visibilitychange", runIfVisible);
  }, [wanted]);
}
