/*
 * Gives the small dialogs their common frame: the panel with its overlay, a header, a row of
 * actions and the choice of the first focus. The focus moves in two steps: `focusPanel` puts it on
 * the panel as it opens, then `useFocusWhenShown`, called by the content, hands it to a button or
 * a field. Content is laid out in a column, so its middle part can scroll while header and actions
 * stay.
 */
import { X } from "lucide-react";
import { type ReactNode, type RefObject, useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { LAYERS } from "../container";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
} from "../Dialog";
import { IconButton } from "../IconButton";
import { useKeyboardInset } from "../useKeyboardInset";

interface DialogPanelProps {
  open: boolean;
  /** Escape, the close button and a click outside. */
  onClose: () => void;
  /**
   * Overlay and panel share the layer, so the overlay of a host dialog also covers an open page
   * dialog.
   */
  layer: keyof typeof LAYERS;
  /**
   * Must bring the width: the panel's own classes set none.
   */
  className: string;
  testId?: string | undefined;
  children: ReactNode;
}

/** The small panel of one question: in the middle, or above the thumb on a phone. */
export function DialogPanel({
  open,
  onClose,
  layer,
  className,
  testId,
  children,
}: DialogPanelProps) {
  useKeyboardInset(open);
  // On a narrow screen the panel rises with `--keyboard-inset` and shrinks by it. With an inset of
  // 300px in a height of 800px it stands 316px above the bottom and is at most 468px high.
  return (
    <Dialog open={open} onClose={onClose}>
      <DialogPortal>
        <DialogOverlay className={LAYERS[layer]} />
        <DialogContent
          onOpenAutoFocus={focusPanel}
          data-testid={testId}
          className={mergeClassNames(
            "fixed inset-x-0 bottom-[calc(var(--keyboard-inset,0px)+1rem)] mx-auto flex max-h-[calc(100dvh-var(--keyboard-inset,0px)-2rem)] flex-col rounded-2xl border border-border bg-card shadow-2xl data-[state=closed]:animate-fade-out data-[state=open]:animate-pop-in sm:inset-0 sm:m-auto sm:h-fit",
            LAYERS[layer],
            className,
          )}
        >
          {children}
        </DialogContent>
      </DialogPortal>
    </Dialog>
  );
}

/** Each question then chooses what takes the focus, also when it follows another one. */
function focusPanel(event: Event): void {
  // Keeps the dialog from choosing an element by itself.
  event.preventDefault();
  (event.currentTarget as HTMLElement).focus();
}

/** Gives the focus to the element that takes the reference, 50 ms after it is shown. */
export function useFocusWhenShown<T extends HTMLElement>(): RefObject<T | null> {
  const element = useRef<T>(null);
  useEffect(() => {
    // Read once after mounting, so the element must be there at the first render; one that appears
    // later gets no focus.
    const shown = element.current;
    const timer = setTimeout(() => {
      shown?.focus();
      if (shown instanceof HTMLInputElement) shown.select();
    }, 50);
    // Whoever is already typing would see his first letters overwritten.
    const leaveAlone = () => clearTimeout(timer);
    shown?.addEventListener("pointerdown", leaveAlone, { once: true });
    shown?.addEventListener("keydown", leaveAlone, { once: true });
    // Unmounting cancels the timer too. Clearing one that has already run does nothing.
    return leaveAlone;
  }, []);
  return element;
}

interface DialogPanelHeaderProps {
  title: string;
  description?: string | undefined;
  onClose: () => void;
}

/**
 * The title goes through `DialogTitle`, which gives the dialog its accessible name.
 */
export function DialogPanelHeader({ title, description, onClose }: DialogPanelHeaderProps) {
  const { t } = useTranslation();
  return (
    <header className="pt-3 pr-3 pl-5">
      <div className="flex items-start gap-2">
        <DialogTitle className="min-w-0 flex-1 py-2 wrap-anywhere">{title}</DialogTitle>
        <IconButton label={t("dialogs.common.close")} onClick={onClose}>
          <X aria-hidden size={20} />
        </IconButton>
      </div>
      {description && (
        <DialogDescription className="-mt-1 pr-2 pb-2">{description}</DialogDescription>
      )}
    </header>
  );
}

/**
 * Buttons must be direct children, or they won't grow to fill the row on a phone.
 */
export function DialogPanelActions({
  children,
  testId,
}: {
  children: ReactNode;
  testId?: string | undefined;
}) {
  return (
    <footer
      data-testid={testId}
      className="flex flex-wrap justify-end gap-2 px-5 pt-3 pb-4 max-sm:[&>button]:grow"
    >
      {children}
    </footer>
  );
}
