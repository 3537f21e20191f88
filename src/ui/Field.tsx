import {
  type ChangeEvent,
  type ComponentProps,
  createContext,
  type ReactNode,
  type SyntheticEvent,
  useContext,
  useId,
} from "react";
import { mergeClassNames } from "../core/format/classNames";
import { formInputClass, formLabelClass } from "./formClasses";
import { withCentury } from "./withCentury";

interface FieldControl {
  id?: string | undefined;
  "aria-describedby"?: string | undefined;
  "aria-invalid"?: true | undefined;
  "aria-required"?: true | undefined;
}

const FieldContext = createContext<FieldControl>({});

/** What ties a control to the label, hint and error of the `Field` around it. */
export function useFieldControl(): FieldControl {
  return useContext(FieldContext);
}

export interface FieldProps {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  required?: boolean | undefined;
  className?: string | undefined;
  /** The control's own id, where something else names it. */
  id?: string | undefined;
  /** One control of the kit: `TextInput`, `AmountInput`, `ClampedNumberInput`, `Select`, `TextArea`. */
  children: ReactNode;
}

export function Field({
  label,
  hint,
  error,
  required,
  className,
  id: ownId,
  children,
}: FieldProps) {
  const madeId = useId();
  const id = ownId ?? madeId;
  const notes = [error && `${id}-error`, hint && `${id}-hint`].filter(Boolean).join(" ");
  const control: FieldControl = {
    id,
    ...(notes && { "aria-describedby": notes }),
    ...(error ? { "aria-invalid": true } : {}),
    ...(required ? { "aria-required": true } : {}),
  };
  return (
    <div className={className}>
      <label htmlFor={id} className={formLabelClass}>
        {label}
      </label>
      <FieldContext value={control}>{children}</FieldContext>
      {error && (
        <p id={`${id}-error`} role="alert" className="mt-1 text-sm text-loss">
          {error}
        </p>
      )}
      {hint && (
        <p id={`${id}-hint`} className="mt-1 text-xs text-muted">
          {hint}
        </p>
      )}
    </div>
  );
}

/** A browser writes down what is typed into fields, in clear: nothing here is for its lists. */
export function TextInput({ className, ...native }: ComponentProps<"input">) {
  const { type, onChange, onBlur, onKeyDown } = native;
  // Only once the user is done: "2024" passes through the years 2, 20 and 202.
  const completeYear = (event: SyntheticEvent<HTMLInputElement>) => {
    const input = event.currentTarget;
    if (type !== "date" && type !== "month") return;
    const completed = withCentury(input.value);
    if (completed === input.value) return;
    input.value = completed;
    onChange?.(event as ChangeEvent<HTMLInputElement>);
  };
  return (
    <input
      autoComplete="off"
      {...useFieldControl()}
      {...native}
      onBlur={(event) => {
        completeYear(event);
        onBlur?.(event);
      }}
      onKeyDown={(event) => {
        if (event.key === "Enter") completeYear(event);
        onKeyDown?.(event);
      }}
      className={mergeClassNames(formInputClass, className)}
    />
  );
}

export function TextArea({ className, ...native }: ComponentProps<"textarea">) {
  return (
    <textarea
      autoComplete="off"
      {...useFieldControl()}
      {...native}
      className={mergeClassNames(formInputClass, "min-h-24", className)}
    />
  );
}
