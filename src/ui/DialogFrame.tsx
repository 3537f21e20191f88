import { X } from "lucide-react";
import { type FormEvent, type ReactNode, type RefObject, useEffect, useId, useRef } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../core/format/classNames";
import { Button, type ButtonProps } from "./Button";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
} from "./Dialog";
import { DisabledReason } from "./DisabledReason";
import { FOCUSABLE } from "./dialogs/focusPlace";
import { dialogPanelClass } from "./formClasses";
import { IconButton } from "./IconButton";
import { useKeyboardInset } from "./useKeyboardInset";

const WIDTHS = { sm: "sm:max-w-md", md: "sm:max-w-xl", lg: "sm:max-w-3xl", xl: "sm:max-w-5xl" };

export interface DialogFrameProps {
  open: boolean;
  /**
   * Asked by Escape, the close button, the cancelling button and a click outside.
   * Without it only the primary action ends the dialog.
   */
  onClose?: (() => void) | undefined;
  title: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
  size?: keyof typeof WIDTHS | undefined;
  /** The primary action, also run by Enter in a field. Without it there is no such button. */
  onSubmit?: (() => void) | undefined;
  submitLabel?: ReactNode;
  submitVariant?: ButtonProps["variant"] | undefined;
  submitDisabled?: boolean | undefined;
  /** Why the primary action can't run yet: it stands beside its button, which waits. */
  submitBlockedBy?: string | undefined;
  /** The action runs: the button turns its ring and the dialog can't be closed. */
  busy?: boolean | undefined;
  /** A dialog to read keeps the focus to itself, wherever its first field stands. */
  focusField?: boolean | undefined;
  /** Stands in the header, beside the closing button. */
  headerEnd?: ReactNode;
  /** Of the line along the upper edge. */
  accentColor?: string | undefined;
  /** Null leaves the cancelling button out. */
  cancelLabel?: ReactNode | null;
  /** Stands at the left of the footer, away from the primary action. */
  footerStart?: ReactNode;
  /** Takes the place of the ready-made footer. */
  footer?: ReactNode;
  className?: string | undefined;
  "data-testid"?: string | undefined;
}

/** The dialog of a page: on a phone a sheet that comes from the bottom. */
export function DialogFrame({
  open,
  onClose,
  title,
  description,
  children,
  size = "md",
  onSubmit,
  submitLabel,
  submitVariant = "primary",
  submitDisabled = false,
  submitBlockedBy,
  busy = false,
  focusField = true,
  headerEnd,
  accentColor,
  cancelLabel,
  footerStart,
  footer,
  className,
  "data-testid": testId,
}: DialogFrameProps) {
  const { t } = useTranslation();
  const body = useRef<HTMLDivElement>(null);
  useKeyboardInset(open);

  // What refuses the form, or asks, may stand far from the field or the button that it answers.
  const seenAlerts = useRef(new Set<Element>());
  /** A warning that stood there before answers no button. */
  const standingAlerts = useRef<Set<Element>>(undefined);
  const isSubmitted = useRef(false);
  useEffect(() => {
    const alerts = [...(body.current?.querySelectorAll("[role=alert], [data-asks]") ?? [])];
    const news = alerts.find((alert) => !seenAlerts.current.has(alert));
    const refusal = isSubmitted.current ? (news ?? alerts[0]) : news;
    isSubmitted.current = false;
    refusal?.scrollIntoView?.({ block: "nearest" });
    seenAlerts.current = new Set(alerts);
  });

  const isBlocked = submitDisabled || submitBlockedBy !== undefined;
  const reasonId = useId();
  const askToClose = () => {
    if (!busy) onClose?.();
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    event.stopPropagation(); // a dialog opened inside a form is still React's child of that form
    standingAlerts.current ??= seenAlerts.current;
    seenAlerts.current = new Set(standingAlerts.current);
    isSubmitted.current = true;
    if (!busy && !isBlocked) onSubmit?.();
  };
  const focusFirstField = (event: Event) => {
    event.preventDefault();
    const find = (selector: string) => body.current?.querySelector<HTMLElement>(selector);
    const field =
      focusField && hasFinePointer()
        ? (find("[data-autofocus]") ??
          find(
            // A file field is hidden behind the button that opens it.
            "input:not([type=hidden],[type=file],:disabled), select:not(:disabled), textarea:not(:disabled)",
          ))
        : null;
    (field ?? body.current)?.focus();
  };

  const footerContent = footer ?? (
    <>
      {submitBlockedBy && (
        <div className="w-full text-right">
          <DisabledReason id={reasonId}>{submitBlockedBy}</DisabledReason>
        </div>
      )}
      {footerStart && <div className="mr-auto flex items-center gap-2">{footerStart}</div>}
      {onClose && cancelLabel !== null && (
        <Button variant="ghost" type="button" onClick={askToClose} disabled={busy}>
          {cancelLabel ?? t(onSubmit ? "dialogs.common.cancel" : "dialogs.common.close")}
        </Button>
      )}
      {onSubmit && (
        <Button
          variant={submitVariant}
          type="submit"
          loading={busy}
          disabled={isBlocked}
          aria-describedby={submitBlockedBy && reasonId}
        >
          {submitLabel ?? t("dialogs.common.validate")}
        </Button>
      )}
    </>
  );

  return (
    <Dialog open={open} onClose={askToClose}>
      <DialogPortal>
        <DialogOverlay />
        <DialogContent
          onOpenAutoFocus={focusFirstField}
          data-testid={testId}
          style={accentColor ? { borderTop: `4px solid ${accentColor}` } : undefined}
          className={mergeClassNames(dialogPanelClass, WIDTHS[size], "flex flex-col", className)}
        >
          <form onSubmit={submit} noValidate className="flex min-h-0 flex-1 flex-col">
            <header className="border-b border-border py-3 pr-3 pl-5">
              <div className="flex items-start gap-4">
                <DialogTitle className="min-w-0 flex-1 py-2">{title}</DialogTitle>
                {headerEnd}
                {onClose && (
                  <IconButton
                    label={t("dialogs.common.close")}
                    onClick={askToClose}
                    disabled={busy}
                  >
                    <X aria-hidden size={20} />
                  </IconButton>
                )}
              </div>
              {description && (
                <DialogDescription className="-mt-1 pr-2 pb-1">{description}</DialogDescription>
              )}
            </header>
            <DialogBody ref={body}>{children}</DialogBody>
            <footer className="flex flex-wrap items-center justify-end gap-2 border-t border-border px-5 pt-3 max-sm:[&>button]:grow pb-[max(0.75rem,env(safe-area-inset-bottom))] empty:hidden">
              {footerContent}
            </footer>
          </form>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  );
}

interface DialogBodyProps {
  ref: RefObject<HTMLDivElement | null>;
  children: ReactNode;
}

/** The keys scroll it from the start. A long text without a control is a stop of its own for them. */
function DialogBody({ ref, children }: DialogBodyProps) {
  useEffect(() => {
    // Asked at once, the height would cost whoever presses a button a layout of the whole page.
    const frame = requestAnimationFrame(() => {
      const body = ref.current;
      if (!body) return;
      const isStop = !body.querySelector(FOCUSABLE) && body.scrollHeight > body.clientHeight;
      body.tabIndex = isStop ? 0 : -1;
    });
    return () => cancelAnimationFrame(frame);
  });
  return (
    <div
      ref={ref}
      data-scroller
      tabIndex={-1}
      className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-5 -outline-offset-2 [&[tabindex='-1']]:outline-none"
    >
      {children}
    </div>
  );
}

/** On a touch screen a focused field would open the keyboard over the dialog at once. */
function hasFinePointer(): boolean {
  return !window.matchMedia?.("(pointer: coarse)").matches;
}
