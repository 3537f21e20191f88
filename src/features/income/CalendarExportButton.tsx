/*
 * Offers a list of dated events as two downloads, an iCalendar file and a CSV table, behind one
 * menu button. Choosing an entry builds the file's text from the events, hands it to `saveFile`,
 * and passes the outcome to `saySaved`. Nothing is built until an entry is chosen.
 */
import { CalendarPlus } from "lucide-react";
import { useTranslation } from "react-i18next";
import { saveFile } from "../../core/files/saveFile";
import { IconButton } from "../../ui/IconButton";
import { Menu, MenuItem } from "../../ui/Menu";
import { saySaved } from "../../ui/saySaved";
import { buildCalendarCsv, buildICalendar, type CalendarEvent } from "./calendarFiles";

/**
 * Last parts of translation keys. The headers reach `buildCalendarCsv` in this order, so a column
 * added or moved here needs the same change there.
 */
const COLUMNS = ["date", "type", "ticker", "name", "amountLocal", "amountEur", "currency"];

interface CalendarExportButtonProps {
  events: readonly CalendarEvent[];
  filenameBase: string;
}

/** Saves the coming dates for a calendar or a spreadsheet. */
export function CalendarExportButton({ events, filenameBase }: CalendarExportButtonProps) {
  const { t } = useTranslation();
  // Callers may pass an empty list: the button then disappears. The return stays below the hook,
  // which must run at every render.
  if (events.length === 0) return null;
  const saveCalendar = () =>
    saveFile(buildICalendar(events), `${filenameBase}.ics`, {
      mimeType: "text/calendar;charset=utf-8",
    });
  const saveCsv = () => {
    const columns = COLUMNS.map((column) => t(`calendarExport.col.${column}`));
    const options = { mimeType: "text/csv;charset=utf-8" };
    return saveFile(buildCalendarCsv(events, columns), `${filenameBase}.csv`, options);
  };
  return (
    <Menu
      trigger={
        <IconButton data-testid="calendar-export-trigger" label={t("calendarExport.button")}>
          <CalendarPlus aria-hidden size={18} />
        </IconButton>
      }
    >
      <MenuItem
        data-testid="calendar-export-ics"
        onSelect={() => void saveCalendar().then(saySaved)}
      >
        {t("calendarExport.ics")}
      </MenuItem>
      <MenuItem data-testid="calendar-export-csv" onSelect={() => void saveCsv().then(saySaved)}>
        {t("calendarExport.csv")}
      </MenuItem>
    </Menu>
  );
}
