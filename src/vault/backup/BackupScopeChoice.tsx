/*
 * Draws the backup scopes as a group of radio buttons styled as cards. It holds no selection of
 * its own: the value comes from the parent, and a click only reports the scope through onChange.
 */
import { useId } from "react";
import { useTranslation } from "react-i18next";
import { BACKUP_SCOPE_CARDS, type BackupScope } from "./backupFile";

interface BackupScopeChoiceProps {
  label: string;
  /**
   * The parent has to store the scope and pass it back as value, otherwise the checked card does
   * not change.
   */
  value: BackupScope;
  onChange: (scope: BackupScope) => void;
  /** Says what each scope holds. */
  withDescriptions?: boolean;
}

export function BackupScopeChoice({
  label,
  value,
  onChange,
  withDescriptions = false,
}: BackupScopeChoiceProps) {
  const { t } = useTranslation();
  // Browsers group radio buttons by name, so a generated one keeps two of these choices on the
  // same page from unchecking each other.
  const name = useId();
  return (
    <fieldset>
      <legend className="mb-2 font-medium">{label}</legend>
      <div className={withDescriptions ? "grid gap-2 lg:grid-cols-3" : "flex flex-wrap gap-2"}>
        {BACKUP_SCOPE_CARDS.map(({ scope, emoji, titleKey, descriptionKey }) => (
          <label
            key={scope}
            className="flex min-h-10 cursor-pointer items-baseline gap-3 rounded-lg border border-border px-3 py-2 has-checked:border-brand has-checked:bg-brand-tint has-focus-visible:outline-2 has-focus-visible:outline-focus max-sm:min-h-11"
          >
            <input
              type="radio"
              name={name}
              className="sr-only"
              checked={scope === value}
              onChange={() => onChange(scope)}
            />
            <span aria-hidden>{emoji}</span>
            <span>
              <span className="block font-medium">{t(titleKey)}</span>
              {withDescriptions && (
                <span className="block text-sm text-muted">{t(descriptionKey)}</span>
              )}
            </span>
          </label>
        ))}
      </div>
    </fieldset>
  );
}
