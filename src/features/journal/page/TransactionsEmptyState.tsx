/*
 * Greets the user when the journal holds no transaction and offers ways to begin. Two of the three
 * cards are buttons that only call back: the page passing onImport and onAdd decides what opens.
 * The third card is plain information with a badge. No state is kept here, and the wording comes
 * from the translations.
 */
import { ArrowRight, FileDown, PencilLine } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Badge } from "../../../ui/Badge";
import { Card } from "../../../ui/Card";

interface TransactionsEmptyStateProps {
  onImport: () => void;
  onAdd: () => void;
}

export function TransactionsEmptyState({ onImport, onAdd }: TransactionsEmptyStateProps) {
  const { t } = useTranslation();
  // Takes the short key: text("emptyTitle") looks up transactions.emptyTitle.
  const text = (key: string) => t(`transactions.${key}`);
  // A sentence with emphasised words is cut into several keys rendered side by side. JSX drops the
  // line breaks between them, so the spaces around the strong words have to come from the
  // translations.
  const strong = (key: string) => <strong className="font-semibold text-text">{text(key)}</strong>;
  return (
    <section className="space-y-6">
      <div>
        <h2 className="text-lg font-semibold">{text("emptyTitle")}</h2>
        <p className="mt-2 max-w-prose text-muted">
          {text("emptyDescP1")}
          {strong("emptyDescStrong1")}
          {text("emptyDescP2")}
          {strong("emptyDescStrong2")}
          {text("emptyDescP3")}
        </p>
      </div>
      <div className="grid gap-4 md:grid-cols-3">
        <StartCard
          icon={<FileDown aria-hidden className="text-brand" />}
          title={text("emptyImportTitle")}
          action={text("emptyImportCta")}
          onOpen={onImport}
        >
          {text("emptyImportDescP1")}
          {strong("emptyImportStrong")}
          {text("emptyImportDescP2")}
        </StartCard>
        <StartCard
          icon={<PencilLine aria-hidden className="text-brand" />}
          title={text("emptyManualTitle")}
          action={text("emptyManualCta")}
          onOpen={onAdd}
        >
          {text("emptyManualDesc")}
        </StartCard>
        <Card className="p-4">
          <h3 className="flex items-center gap-2 font-semibold">
            {text("emptyOtherTitle")}
            <Badge variant="orange">{text("emptyOtherBadge")}</Badge>
          </h3>
          <p className="mt-2 text-sm text-muted">{text("emptyOtherDesc")}</p>
        </Card>
      </div>
      <p className="text-sm text-muted">{text("emptyFooter")}</p>
    </section>
  );
}

interface StartCardProps {
  icon: ReactNode;
  title: string;
  /**
   * A trailing arrow is cut off because the card draws its own: "Import →" shows as "Import"
   * followed by the icon.
   */
  action: string;
  onOpen: () => void;
  children: ReactNode;
}

/**
 * The whole card is one button, so its content is built from spans: HTML allows no heading or
 * paragraph inside a button.
 */
function StartCard({ icon, title, action, onOpen, children }: StartCardProps) {
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex flex-col rounded-xl border border-border bg-card p-4 text-left transition-colors hover:border-brand"
    >
      <span className="flex items-center gap-3 font-semibold">
        {icon}
        {title}
      </span>
      <span className="mt-2 mb-4 text-sm text-muted">{children}</span>
      <span className="mt-auto flex items-center gap-2 font-medium text-brand">
        {action.replace(/\s*→$/, "")}
        <ArrowRight aria-hidden size={16} />
      </span>
    </button>
  );
}
