/*
 * Offers the backup scopes as cards to choose from, with titles translated from
 * BACKUP_SCOPE_CARDS; the caller holds the chosen scope.
 */
import { useTranslation } from "react-i18next";
import { ChoiceCards } from "../../ui/ChoiceCards";
import { BACKUP_SCOPE_CARDS, type BackupScope } from "./backupFile";

interface BackupScopeChoiceProps {
  label: string;
  value: BackupScope;
  onChange: (scope: BackupScope) => void;
  /** Says what each scope holds. */
  withDescriptions?: boolean;
}

export function BackupScopeChoice(props: BackupScopeChoiceProps) {
  // Without descriptions by default: a card then gets undefined for its text, and only the emoji
  // and title remain.
  const { label, value, onChange, withDescriptions = false } = props;
  const { t } = useTranslation();
  return (
    <ChoiceCards<BackupScope>
      legend={label}
      value={value}
      onChange={onChange}
      options={BACKUP_SCOPE_CARDS.map(({ scope, emoji, titleKey, descriptionKey }) => ({
        value: scope,
        title: `${emoji} ${t(titleKey)}`,
        description: withDescriptions ? t(descriptionKey) : undefined,
      }))}
    />
  );
}
