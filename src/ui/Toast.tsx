/*
 * Shows brief messages that can be raised from outside React too. `showToast` adds an entry to a
 * store shared by the whole module, and `ToastHost` draws one Radix toast for each entry. Radix
 * runs the timer and reports when a toast closes, whereupon `closeToast` removes its entry. Until
 * a host is mounted, entries wait in the store undrawn.
 */
import { X } from "lucide-react";
import { Toast as Primitive } from "radix-ui";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { Button } from "./Button";
import { LAYERS } from "./container";
import { IconButton } from "./IconButton";

interface ToastFields {
  title: ReactNode;
  body?: ReactNode;
  /**
   * Pressing it closes the toast as well, since Radix treats an action as a way of closing. The
   * label must not be blank: it also serves as the alternative text Radix requires.
   */
  action?: { label: string; onPress: () => void } | undefined;
  /** 5 seconds by default; `Infinity` leaves it until it is closed. */
  durationMs?: number | undefined;
}

interface ShownToast extends ToastFields {
  id: number;
}

/**
 * The array is replaced, never changed in place, because subscribers compare it by reference.
 */
const toastStore = createStore<{ toasts: ShownToast[] }>()(() => ({ toasts: [] }));

/**
 * Only counts up, so closing an old toast late can't hit a newer one.
 */
let lastId = 0;

function closeToast(id: number): void {
  // An id that is already gone removes nothing, so closing twice does no harm.
  toastStore.setState(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) }));
}

/**
 * Tells in passing that something worked. What must be read is an alert, and an
 * error stands where the user looks. Gives the function that closes it.
 */
export function showToast(fields: ToastFields): () => void {
  lastId += 1;
  // The returned function needs this toast's own id, while `lastId` moves on with the next one.
  const id = lastId;
  toastStore.setState(({ toasts }) => ({ toasts: [...toasts, { ...fields, id }] }));
  return () => closeToast(id);
}

/** Mounted once, inside the application's container. */
export function ToastHost() {
  const { t } = useTranslation();
  const toasts = useStore(toastStore, (state) => state.toasts);
  return (
    <Primitive.Provider duration={5000} swipeDirection="right">
      {toasts.map(({ id, title, body, action, durationMs }) => (
        <Primitive.Root
          key={id}
          {...(durationMs !== undefined && { duration: durationMs })}
          onOpenChange={(open) => !open && closeToast(id)}
          className="pointer-events-auto flex items-center gap-3 rounded-xl border border-border bg-card py-2 pr-2 pl-4 text-base text-text shadow-xl data-[state=open]:animate-pop-in"
        >
          <div className="min-w-0 flex-1">
            <Primitive.Title className="font-medium">{title}</Primitive.Title>
            {body && (
              <Primitive.Description className="text-sm text-muted">{body}</Primitive.Description>
            )}
          </div>
          {action && (
            <Primitive.Action altText={action.label} asChild>
              <Button size="sm" onClick={action.onPress}>
                {action.label}
              </Button>
            </Primitive.Action>
          )}
          <Primitive.Close asChild>
            <IconButton label={t("dialogs.common.close")}>
              <X aria-hidden size={18} />
            </IconButton>
          </Primitive.Close>
        </Primitive.Root>
      ))}
      <Primitive.Viewport
        className={`fixed right-4 bottom-[max(1rem,env(safe-area-inset-bottom))] flex w-96 max-w-[calc(100vw-2rem)] flex-col gap-2 outline-none max-md:bottom-[calc(5rem+env(safe-area-inset-bottom))] ${LAYERS.toast}`}
      />
    </Primitive.Provider>
  );
}
