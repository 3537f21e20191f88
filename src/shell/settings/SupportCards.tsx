/*
 * Two independent parts for getting help: the support's address with a prepared message, and the
 * list of errors kept on this device. The journal is read from storage into state when its card is
 * mounted; copying and clearing then start from that state. Both parts take their copy function
 * and the sign of success from useCopied.
 */
import { Check, Copy, Mail, Trash2, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { buildBugReportMailto } from "../../core/errors/bugReport";
import {
  clearErrorJournal,
  type ErrorJournalEntry,
  formatErrorJournal,
  readErrorJournal,
} from "../../core/errors/errorJournal";
import { SUPPORT_EMAIL } from "../../platform/product";
import { Button } from "../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../ui/Card";
import { IconButton } from "../../ui/IconButton";
import { useCopied } from "../../ui/useCopied";

/** The support's address, and a message prepared in the user's own mail program. */
export function SupportContact() {
  const { t } = useTranslation();
  const { isCopied, copy } = useCopied();
  // The address stands as text that one click selects whole, so it can be taken over by hand too.
  // The link to the mail program is built with each drawing, not at the click.
  return (
    <div data-testid="support-contact" className="space-y-2">
      <p className="text-muted">{t("parametres.about.reportIntro")}</p>
      <p className="flex flex-wrap items-center gap-x-2">
        {t("support.emailIntro")}{" "}
        <span data-testid="support-email" className="font-mono break-all select-all">
          {SUPPORT_EMAIL}
        </span>
        <IconButton
          data-testid="support-copy-email"
          label={t(isCopied ? "support.copied" : "support.copyEmail")}
          onClick={() => copy(SUPPORT_EMAIL)}
        >
          {isCopied ? <Check aria-hidden size={16} /> : <Copy aria-hidden size={16} />}
        </IconButton>
      </p>
      <p data-testid="support-actions">
        <a
          data-testid="support-mailto"
          href={buildBugReportMailto()}
          className="inline-flex min-h-10 items-center gap-2 font-medium text-brand hover:underline"
        >
          <Mail aria-hidden size={16} />
          {t("parametres.about.reportSupportButton")}
        </a>
      </p>
    </div>
  );
}

/** The errors kept on this device, to be copied into a message. Nothing while there are none. */
export function DiagnosticJournal() {
  const { t } = useTranslation();
  // Handed over as a function, so React reads the journal once, at mounting, and not with each
  // drawing. Errors recorded later appear when the card is mounted again. The copy button formats
  // these same entries, so the report matches the list on the screen.
  const [entries, setEntries] = useState(readErrorJournal);
  const { isCopied, copy } = useCopied();
  // Must stay below the hooks: clearing takes the card from some entries to none, and React fails
  // when a later drawing calls fewer hooks than the one before.
  if (entries.length === 0) return null;
  // Both steps are needed. Without the first the errors would be back at the next mounting;
  // without the second they would stay on the screen until then.
  const clear = () => {
    clearErrorJournal();
    setEntries([]);
  };
  return (
    <Card>
      <CardHeader>
        <CardTitle className="flex items-center gap-2">
          <TriangleAlert aria-hidden size={18} className="text-warning" />
          {t("diagnostic.title")}
        </CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p className="text-muted">{t("diagnostic.intro")}</p>
        <ul data-testid="diagnostic-journal" className="space-y-2">
          {entries.map((entry) => (
            <DiagnosticJournalEntry key={`${entry.at} ${entry.message}`} entry={entry} />
          ))}
        </ul>
        <div className="flex flex-wrap gap-2">
          <Button data-testid="diagnostic-copier" onClick={() => copy(formatErrorJournal(entries))}>
            {isCopied && <Check aria-hidden size={16} />}
            {t(isCopied ? "diagnostic.copied" : "diagnostic.copy")}
          </Button>
          <Button data-testid="diagnostic-vider" variant="ghost" onClick={clear}>
            <Trash2 aria-hidden size={16} />
            {t("diagnostic.clear")}
          </Button>
        </div>
        <p className="text-sm text-muted">{t("diagnostic.privacy")}</p>
      </CardContent>
    </Card>
  );
}

/**
 * Shows the time by cutting its text, without any change of time zone: "2025-03-01T10:00:00.000Z"
 * becomes "2025-03-01 10:00:00", the first 19 characters. The lines for contexte and route are
 * left out when these are missing or empty.
 */
function DiagnosticJournalEntry({ entry }: { entry: ErrorJournalEntry }) {
  const { t } = useTranslation();
  const { at, source, version, contexte, nom, message, route } = entry;
  return (
    <li className="rounded-lg border border-border p-3 text-sm">
      <p className="flex flex-wrap gap-x-3 text-muted">
        <span className="font-mono">{at.replace("T", " ").slice(0, 19)}</span>
        <span>{t(`diagnostic.source.${source}`)}</span>
        <span className="font-mono">v{version}</span>
      </p>
      {contexte && <p>{contexte}</p>}
      <p className="break-words">
        <span className="font-mono">{nom}</span> : {message}
      </p>
      {route && <p className="font-mono text-xs break-all text-muted">{route}</p>}
    </li>
  );
}
