/*
 * Draws a strip of tabs above a single panel, with roles and keyboard handling from Radix. The
 * caller controls which tab is open: a choice goes out through `onChange`, and the strip changes
 * once `value` comes back. The panel follows `value` too, so the caller must switch `children`
 * together with it.
 */
import { Tabs as Primitive } from "radix-ui";
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { useChosenInSight } from "./useChosenInSight";

interface TabItem<Value extends string> {
  /**
   * Must be unique in the strip: it is the React key and what Radix matches against the open tab.
   */
  value: Value;
  label: ReactNode;
  icon?: ReactNode;
  /** What is found there, as a tooltip. */
  hint?: string | undefined;
}

interface TabsProps<Value extends string> {
  /** What the tabs divide, for assistive technology. */
  label: string;
  tabs: readonly TabItem<Value>[];
  value: Value;
  /**
   * Radix reports a plain string; the cast back to `Value` holds because the triggers carry only
   * values from `tabs`.
   */
  onChange: (value: Value) => void;
  /** The panel of the tab that is open. */
  children: ReactNode;
  className?: string | undefined;
}

export function Tabs<Value extends string>({
  label,
  tabs,
  value,
  onChange,
  children,
  className,
}: TabsProps<Value>) {
  // The ref goes to the strip itself, as that is the element that scrolls sideways.
  const list = useChosenInSight<HTMLDivElement>(value);
  return (
    <Primitive.Root
      value={value}
      onValueChange={(chosen) => onChange(chosen as Value)}
      className={mergeClassNames("flex flex-col gap-4", className)}
    >
      <Primitive.List
        ref={list}
        aria-label={label}
        className="relative flex gap-1 overflow-x-auto border-b border-border max-sm:gap-0"
      >
        {tabs.map((tab) => (
          <Primitive.Trigger
            key={tab.value}
            value={tab.value}
            title={tab.hint}
            className="-mb-px flex min-h-11 shrink-0 items-center gap-2 border-b-2 border-transparent px-3 text-base font-medium whitespace-nowrap text-muted transition-colors hover:text-text focus-visible:-outline-offset-2 data-[state=active]:border-brand data-[state=active]:text-text max-sm:grow max-sm:justify-center max-sm:px-2 max-sm:[&>svg]:hidden"
          >
            {tab.icon}
            {tab.label}
          </Primitive.Trigger>
        ))}
      </Primitive.List>
      <Primitive.Content value={value}>{children}</Primitive.Content>
    </Primitive.Root>
  );
}
