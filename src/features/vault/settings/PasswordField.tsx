import { TextField } from "../../../ui/TextField";

interface PasswordFieldProps {
  label: string;
  hint?: string;
  value: string;
  onChange: (value: string) => void;
  disabled?: boolean;
}

/** For the vault's own codes: no browser may fill in or keep them. */
export function PasswordField({ label, hint, value, onChange, disabled }: PasswordFieldProps) {
  return (
    <TextField
      type="password"
      label={label}
      hint={hint}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      disabled={disabled}
      autoComplete="new-password"
      autoCapitalize="none"
      spellCheck={false}
    />
  );
}
