import { Dialog as Primitive } from "radix-ui";
import { type ComponentProps, type ReactNode, useState } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { LAYERS, useAppContainer } from "./container";
import { useClosedByLeaving } from "./dialogs/dialogHistory";
import { focusPlace, notePlaceUnder, returnFocus } from "./dialogs/focusPlace";
import { UnderHeading } from "./Heading";

interface DialogProps {
  open: boolean;
  /** Escape, a click outside, the Back button and a link to another page. */
  onClose: () => void;
  children: ReactNode;
}

/**
 * The parts of a modal dialog, for panels of a shape of their own. Most dialogs
 * want `DialogFrame`, which puts them together.
 */
export function Dialog({ open, onClose, children }: DialogProps) {
  useClosedByLeaving(open, onClose);
  return (
    <Primitive.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      {children}
    </Primitive.Root>
  );
}

export function DialogPortal(props: ComponentProps<typeof Primitive.Portal>) {
  return <Primitive.Portal container={useAppContainer()} {...props} />;
}

export function DialogOverlay({ className, ...props }: ComponentProps<typeof Primitive.Overlay>) {
  return (
    <Primitive.Overlay
      {...props}
      className={mergeClassNames(
        "fixed inset-0 bg-overlay data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in",
        LAYERS.pageDialog,
        className,
      )}
    />
  );
}

export function DialogContent({
  className,
  onOpenAutoFocus,
  onCloseAutoFocus,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  // A step that takes another dialog's place is drawn while that one is still there.
  const [place] = useState(focusPlace);
  return (
    <Primitive.Content
      {...props}
      onOpenAutoFocus={(event) => {
        notePlaceUnder(event.currentTarget as Element, place);
        onOpenAutoFocus?.(event);
      }}
      // The primitive gives the focus back to a trigger of its own alone, and our
      // dialogs are opened by state.
      onCloseAutoFocus={(event) => {
        onCloseAutoFocus?.(event);
        if (event.defaultPrevented) return;
        event.preventDefault();
        returnFocus(place);
      }}
      className={mergeClassNames("text-base text-text outline-none", LAYERS.pageDialog, className)}
    >
      {/* In a section a header and a footer are its own, not landmarks of the whole page. */}
      <section className="contents">
        <UnderHeading level="h2">{children}</UnderHeading>
      </section>
    </Primitive.Content>
  );
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      {...props}
      className={mergeClassNames("text-lg font-semibold text-text", className)}
    />
  );
}

export function DialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      {...props}
      className={mergeClassNames("text-base text-muted", className)}
    />
  );
}
