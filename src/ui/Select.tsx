import { ChevronDown } from "lucide-react";
import type { ComponentProps } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { useFieldControl } from "./Field";
import { formInputClass } from "./formClasses";

/** The platform's own list, which phones show in their own way. `className` goes to the frame. */
export function Select({ className, children, ...native }: ComponentProps<"select">) {
  return (
    <span className={mergeClassNames("relative block w-full", className)}>
      <select
        {...useFieldControl()}
        {...native}
        className={mergeClassNames(formInputClass, "appearance-none truncate pr-9")}
      >
        {children}
      </select>
      <ChevronDown
        aria-hidden
        size={16}
        className="pointer-events-none absolute top-1/2 right-3 -translate-y-1/2 text-muted"
      />
    </span>
  );
}
