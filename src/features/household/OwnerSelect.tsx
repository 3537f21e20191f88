/*
 * Draws the holder picker of a form as a controlled select, fed by the holders in the portfolio
 * store. The default holder travels as undefined outside and as his id inside: the value is mapped
 * to the id on the way in and back to undefined on the way out.
 */
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { DEFAULT_TITULAIRE_ID } from "../../core/accounts/records";
import { titulaireDisplayName } from "../../core/accounts/rules";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { Field } from "../../ui/Field";
import { Select } from "../../ui/Select";

interface OwnerSelectProps {
  /** Nothing stands for the default holder. */
  value: string | undefined;
  /**
   * Gets undefined, not the default id, when the default holder is picked.
   */
  onChange: (ownerId: string | undefined) => void;
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  className?: string | undefined;
}

/** A single holder has nothing to choose. */
export function OwnerSelect({ value, onChange, label, hint, error, className }: OwnerSelectProps) {
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  // Stands below the hook, which has to run on every render. The whole field goes, hint and error
  // included.
  if (titulaires.length < 2) return null;
  return (
    <Field label={label} hint={hint} error={error} className={className}>
      <Select
        data-testid="owner-select"
        value={value ?? DEFAULT_TITULAIRE_ID}
        onChange={({ target }) =>
          onChange(target.value === DEFAULT_TITULAIRE_ID ? undefined : target.value)
        }
      >
        {titulaires.map((titulaire) => (
          <option key={titulaire.id} value={titulaire.id}>
            {titulaireDisplayName(titulaire)}
          </option>
        ))}
      </Select>
    </Field>
  );
}
