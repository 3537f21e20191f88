/*
 * Offers the two imports of the overview, a broker file and screenshots, and merely opens them
 * through the shared openers. The aria-label names each button on narrow screens, where the text
 * is hidden and the icon is aria-hidden. The file import also asks for the journal to be shown
 * afterwards.
 */
import { FileDown, ScanText } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Button } from "../../ui/Button";
import { openBrokerImport, openScreenshotImport } from "../requests/openers";

/** On a phone only the icons show. */
export function ImportButtons() {
  const { t } = useTranslation();
  return (
    <>
      <Button
        title={t("synthese.importFile.tooltip")}
        aria-label={t("synthese.importFile.aria")}
        onClick={() => openBrokerImport({ thenShowJournal: true })}
      >
        <FileDown aria-hidden size={16} />
        <span className="max-sm:hidden">{t("synthese.importFile.label")}</span>
      </Button>
      <Button
        title={t("synthese.importIA.tooltip")}
        aria-label={t("synthese.importIA.aria")}
        onClick={openScreenshotImport}
      >
        <ScanText aria-hidden size={16} />
        <span className="max-sm:hidden">{t("synthese.importAi")}</span>
      </Button>
    </>
  );
}
