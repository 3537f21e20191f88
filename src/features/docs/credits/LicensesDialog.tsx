/*
 * Shows the open-source components of the build and their licences in a dialog that can be
 * searched. The entries, the counts per licence and the total come ready-made from
 * `virtual:credits`, and the search text is the only state. Each render filters the entries by it
 * and draws a row for each one left. The badges and the total ignore the search, so they go on
 * describing the full list while the rows shrink.
 */
import {
  CREDITS_TOTAL,
  type CreditEntry,
  LICENSE_COUNTS,
  OPEN_SOURCE_CREDITS,
} from "virtual:credits";
import { Scale } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { Badge } from "../../../ui/Badge";
import { DialogFrame } from "../../../ui/DialogFrame";
import { RichText } from "../../../ui/RichText";
import { SearchInput } from "../../../ui/SearchInput";

export function LicensesDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useTranslation();
  const [search, setSearch] = useState("");
  // Worked out on each render instead of being stored, so the rows can't fall out of step with the
  // search text.
  const found = filterCredits(OPEN_SOURCE_CREDITS, search);
  return (
    <DialogFrame
      open={open}
      onClose={onClose}
      size="lg"
      title={
        <span className="flex items-center gap-2">
          <Scale aria-hidden size={18} className="text-brand" />
          {t("licensesDialog.title")}
        </span>
      }
      description={t("licensesDialog.intro", { count: CREDITS_TOTAL })}
      // Of one height, however few rows the search leaves.
      className="h-[90dvh] sm:h-[80dvh]"
      footer={
        <p className="text-sm text-muted">
          <RichText i18nKey="licensesDialog.footer" tags={{ notices: noticesLink }} />
        </p>
      }
    >
      <div className="flex flex-col gap-4 sm:h-full">
        <ul className="flex flex-wrap gap-1.5">
          {LICENSE_COUNTS.map(({ license, count }) => (
            <li key={license}>
              <Badge>
                {license} · {count}
              </Badge>
            </li>
          ))}
        </ul>
        <SearchInput
          value={search}
          onChange={setSearch}
          placeholder={t("licensesDialog.searchPlaceholder")}
          className="z-10 max-sm:sticky max-sm:top-0"
        />
        {found.length === 0 ? (
          <p className="py-8 text-center text-muted">{t("licensesDialog.empty")}</p>
        ) : (
          <ul className="min-h-0 flex-1 divide-y divide-border sm:overflow-y-auto">
            {found.map((entry) => (
              <CreditRow key={`${entry.name}@${entry.version}`} {...entry} />
            ))}
          </ul>
        )}
      </div>
    </DialogFrame>
  );
}

/**
 * An entry without `repository` keeps its name as plain text, since a link would have no target.
 * The caller's key joins name and version, so two versions of one component can stand side by
 * side.
 */
function CreditRow({ name, version, license, repository }: CreditEntry) {
  return (
    <li className="flex min-h-10 items-center justify-between gap-3 py-1 pr-2">
      <span className="min-w-0 truncate">
        {repository ? (
          <a
            href={repository}
            target="_blank"
            rel="noopener noreferrer"
            className="py-0.5 font-medium text-brand hover:underline"
          >
            {name}
          </a>
        ) : (
          <span className="font-medium">{name}</span>
        )}{" "}
        <span className="text-sm text-muted">v{version}</span>
      </span>
      <Badge className="shrink-0">{license}</Badge>
    </li>
  );
}

const noticesLink = (name: ReactNode) => (
  <a
    href="THIRD-PARTY-NOTICES.txt"
    target="_blank"
    rel="noopener noreferrer"
    className="text-brand underline underline-offset-2"
  >
    {name}
  </a>
);

/**
 * Keeps the order of the entries. An empty or blank search keeps them all, since every string
 * includes the empty one.
 */
function filterCredits(entries: readonly CreditEntry[], search: string) {
  // Both sides are lowered before they are compared: " OFL " becomes "ofl", which is then found in
  // the lowered name or licence.
  const wanted = search.trim().toLowerCase();
  return entries.filter(({ name, license }) =>
    [name, license].some((text) => text.toLowerCase().includes(wanted)),
  );
}
