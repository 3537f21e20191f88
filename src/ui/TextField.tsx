import type { ComponentProps } from "react";
import { Field, type FieldProps, TextInput } from "./Field";

interface TextFieldProps
  extends Omit<ComponentProps<"input">, "children">,
    Omit<FieldProps, "children" | "className" | "required"> {}

/** A line of text with its label, hint and error. `className` goes to the whole. */
export function TextField({
  label,
  hint,
  error,
  required = false,
  className,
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
      <TextInput {...native} />
    </Field>
  );
}
