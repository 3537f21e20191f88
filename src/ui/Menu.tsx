/*
 * Builds a dropdown menu on Radix from a trigger and the entries that callers put inside. Menu
 * owns the open state and hands its run function down through RunContext; MenuItem sends its
 * action through it, so that the button has the focus before the action starts. MenuCheckItem goes
 * past it, since its menu stays open.
 */
import { Check } from "lucide-react";
import { DropdownMenu } from "radix-ui";
import {
  createContext,
  type ReactElement,
  type ReactNode,
  useContext,
  useRef,
  useState,
} from "react";
import { mergeClassNames } from "../core/format/classNames";
import { LAYERS, useAppContainer } from "./container";
import { useClosedByLeaving } from "./dialogs/dialogHistory";

/** Runs an action with the focus back on the menu's button. */
const RunContext = createContext<(action: () => void) => void>((action) => action());

interface MenuProps {
  /** One `Button` or `IconButton`. */
  trigger: ReactElement;
  align?: "start" | "end" | undefined;
  /** `MenuItem`, `MenuCheckItem`, `MenuLabel`, `MenuSeparator`. */
  children: ReactNode;
  className?: string | undefined;
}

export function Menu({ trigger, align = "end", children, className }: MenuProps) {
  const container = useAppContainer();
  const button = useRef<HTMLButtonElement>(null);
  // Tells whether the menu is closing because an entry ran. If so, onCloseAutoFocus keeps Radix
  // from moving the focus to the button, which would take it away from a dialog the action has
  // just opened.
  const hasActed = useRef(false);
  // A dialog that an entry opens gives the focus back to whatever had it then:
  // that must be the button, since the menu's entries are gone by the time.
  const run = (action: () => void) => {
    // The order counts: the focus must be on the button before the action runs, as the action may
    // open a dialog that notes who had it.
    hasActed.current = true;
    button.current?.focus();
    action();
  };
  const [isOpen, setIsOpen] = useState(false);
  // The main element around the button, looked up whenever the menu opens or closes, since the
  // button isn't in the DOM during the first render. Null when the button stands outside any main.
  const [page, setPage] = useState<Element | null>(null);
  useClosedByLeaving(isOpen, () => setIsOpen(false));
  return (
    <DropdownMenu.Root
      modal={false}
      open={isOpen}
      onOpenChange={(open) => {
        // Cleared at each opening: otherwise, after one action, closing the menu later with Escape
        // would no longer give the focus back to the button.
        if (open) hasActed.current = false;
        setPage(button.current?.closest("main") ?? null);
        setIsOpen(open);
      }}
    >
      <DropdownMenu.Trigger ref={button} asChild>
        {trigger}
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal container={container}>
        <DropdownMenu.Content
          align={align}
          sideOffset={4}
          collisionPadding={8}
          collisionBoundary={page} // the navigation beside it stays in sight
          onCloseAutoFocus={(event) => hasActed.current && event.preventDefault()}
          className={mergeClassNames(
            "max-h-(--radix-dropdown-menu-content-available-height) min-w-48 overflow-y-auto rounded-xl border border-border bg-card p-1 text-base text-text shadow-xl data-[state=open]:animate-pop-in",
            LAYERS.floating,
            className,
          )}
        >
          <RunContext value={run}>{children}</RunContext>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

/**
 * Shared by plain and tickable entries. The data- variants follow attributes that Radix sets on
 * disabled and highlighted entries.
 */
const entryClass =
  "flex min-h-10 cursor-pointer items-center gap-3 rounded-lg px-3 py-1.5 outline-none select-none data-disabled:cursor-not-allowed data-disabled:opacity-50 data-highlighted:bg-raised max-sm:min-h-11";

interface MenuItemProps {
  onSelect: () => void;
  icon?: ReactNode;
  tone?: "danger" | undefined;
  disabled?: boolean | undefined;
  /** Among entries that choose one thing, the one that holds now. */
  current?: boolean | undefined;
  title?: string | undefined;
  "data-testid"?: string | undefined;
  children: ReactNode;
}

export function MenuItem({
  onSelect,
  icon,
  tone,
  disabled = false,
  current,
  title,
  "data-testid": testId,
  children,
}: MenuItemProps) {
  // Outside a Menu, the context's default simply calls the action and leaves the focus alone.
  const run = useContext(RunContext);
  return (
    <DropdownMenu.Item
      disabled={disabled}
      aria-current={current || undefined}
      title={title}
      data-testid={testId}
      onSelect={() => run(onSelect)}
      className={mergeClassNames(entryClass, tone === "danger" && "text-loss")}
    >
      {icon && <span className="shrink-0 text-muted in-[.text-loss]:text-loss">{icon}</span>}
      {children}
    </DropdownMenu.Item>
  );
}

interface MenuCheckItemProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  children: ReactNode;
}

/** Leaves the menu open, so that several can be ticked in one go. */
export function MenuCheckItem({ checked, onChange, children }: MenuCheckItemProps) {
  // Radix closes the menu after a select event unless its default is prevented; onCheckedChange is
  // still called.
  return (
    <DropdownMenu.CheckboxItem
      checked={checked}
      onCheckedChange={onChange}
      onSelect={(event) => event.preventDefault()}
      className={entryClass}
    >
      <span className="flex size-4 shrink-0 items-center justify-center text-brand">
        <DropdownMenu.ItemIndicator>
          <Check aria-hidden size={16} />
        </DropdownMenu.ItemIndicator>
      </span>
      {children}
    </DropdownMenu.CheckboxItem>
  );
}

export function MenuLabel({ children }: { children: ReactNode }) {
  return (
    <DropdownMenu.Label className="px-3 py-2 text-xs font-medium text-muted">
      {children}
    </DropdownMenu.Label>
  );
}

export function MenuSeparator() {
  return <DropdownMenu.Separator className="my-1 h-px bg-border" />;
}
