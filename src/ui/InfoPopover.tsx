import { Info } from "lucide-react";
import { Popover } from "radix-ui";
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { LAYERS, useAppContainer } from "./container";

interface InfoPopoverProps {
  children: ReactNode;
  /** Accessible name and tooltip of the button. */
  label: string;
  /** Of the icon, in px. */
  size?: number | undefined;
  className?: string | undefined;
}

/** An explanation one tap away from what it explains. `className` goes to the explanation. */
export function InfoPopover({ children, label, size = 14, className }: InfoPopoverProps) {
  const container = useAppContainer();
  return (
    <Popover.Root>
      <Popover.Trigger
        aria-label={label}
        title={label}
        // The target is larger than the icon and takes no room in the line.
        className="relative mx-1 inline-flex shrink-0 rounded-full align-middle text-muted after:absolute after:top-1/2 after:left-1/2 after:size-10 after:-translate-1/2 hover:text-text"
      >
        <Info aria-hidden size={size} />
      </Popover.Trigger>
      <Popover.Portal container={container}>
        <Popover.Content
          aria-label={label}
          align="start"
          sideOffset={6}
          collisionPadding={12}
          className={mergeClassNames(
            "w-80 max-w-[calc(100vw-24px)] rounded-xl border border-border bg-card p-4 text-sm text-text shadow-xl outline-none data-[state=open]:animate-pop-in",
            LAYERS.floating,
            className,
          )}
        >
          {children}
          <Popover.Arrow className="fill-border" />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
