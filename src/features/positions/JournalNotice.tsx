/*
 * Shows a notice with an explanation in five translated pieces, and a button to switch when the
 * caller gives an action for it.
 */
import { useTranslation } from "react-i18next";
import { Button } from "../../ui/Button";
import { Notice } from "../../ui/Notice";

const TEXTS = "addPosition";

/** Of an account with a journal: what adding a line writes there. */
export function JournalNotice({ onSwitch }: { onSwitch?: (() => void) | undefined }) {
  const { t } = useTranslation();
  // Two of the pieces are in bold, so the text is cut around them; translations have to keep this
  // order.
  return (
    <Notice
      title={t(`${TEXTS}.hybridTitle`)}
      action={
        onSwitch && (
          <Button type="button" size="sm" onClick={onSwitch}>
            {t(`${TEXTS}.hybridSwitch`)}
          </Button>
        )
      }
    >
      {t(`${TEXTS}.hybridDescP1`)}
      <strong>{t(`${TEXTS}.hybridStrong1`)}</strong>
      {t(`${TEXTS}.hybridDescP2`)}
      <strong>{t(`${TEXTS}.hybridStrong2`)}</strong>
      {t(`${TEXTS}.hybridDescP3`)}
    </Notice>
  );
}
