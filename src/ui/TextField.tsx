import type { ComponentProps } from "react";
import { Field, type FieldProps, TextInput } from "./Field";

export interface TextFieldProps
  extends Omit<ComponentProps<"input">, "children">,
    Omit<FieldProps, "children" | "className" | "required"> {
  inputClassName?: string | undefined;
}

/** A line of text with its label, hint and error. `className` goes to the whole. */
export function TextField({
  label,
  hint,
  error,
  required = false,
  className,
  inputClassName,
  ...native
}: TextFieldProps) {
  return (
    <Field
      label={label}
      hint={hint}
      error={error}
      required={required}
      {...(className && { className })}
    >
      <TextInput {...native} className={inputClassName} />
    </Field>
  );
}
