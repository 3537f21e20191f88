import { TextInput } from "../../../ui/Field";

export const PIN_LENGTH = 6;

interface PinInputProps {
  value: string;
  onChange: (pin: string) => void;
}

/** The PIN that the other device shows: its digits, however they were typed or pasted. */
export function PinInput({ value, onChange }: PinInputProps) {
  return (
    <TextInput
      autoFocus
      inputMode="numeric"
      autoComplete="off"
      placeholder="••••••"
      value={value}
      onChange={({ target }) => onChange(target.value.replace(/\D/g, "").slice(0, PIN_LENGTH))}
    />
  );
}
