/*
 * Lays out the position lists of an account, one section for each kind of line. The lines arrive
 * already filtered, are split by kind once per render, and linesOf hands each section its share.
 * The kind of account decides which sections appear and in what order; SECTIONS holds the icon,
 * the table name and what the add button adds. A click on that button goes up through onAdd, so
 * nothing is added here.
 */
import { ChartPie, Coins, HandCoins, TrendingUp } from "lucide-react";
import { memo } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { accountDisplayLabel } from "../../../core/accounts/rules";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { VersementsProgrammesSection } from "../../contributions/VersementsProgrammesSection";
import { type AccountKind, accountKindOf } from "../accountKinds";
import { AccountPositionsSection } from "./AccountPositionsSection";
import type { Adding } from "./AddLineDialogs";
import { type PositionsByKind, splitPositionsByKind } from "./positionKinds";

/**
 * The component is memoized, so it skips a render only if the account, the array and the callback
 * are the same references as before.
 */
interface AccountPositionsProps {
  account: Account;
  listedLines: ValuedPosition[];
  onAdd: (adding: Adding) => void;
}

/**
 * Each name is a key of SECTIONS and also part of the translation keys, so a new one needs an
 * entry there, a case in linesOf and its own texts.
 */
type SectionName = "metaux" | "etfs" | "actions" | "fondsGeres";

/** The lists of the account, in the order that its kind asks for. */
export const AccountPositions = memo(function AccountPositions({
  account,
  listedLines,
  onAdd,
}: AccountPositionsProps) {
  const kind = accountKindOf(account.type);
  const byKind = splitPositionsByKind(listedLines);
  // The key ties a section to its name rather than its place, which matters because a PEA and the
  // other kinds show the same sections in a different order.
  const section = (name: SectionName) => (
    <KindSection
      key={name}
      name={name}
      account={account}
      kind={kind}
      lines={linesOf(name, listedLines, byKind)}
      onAdd={onAdd}
    />
  );
  // Managed funds come first in an insurance account and show even when empty, so the user can add
  // one there. In a PEA or another account they come last, and only if there are some.
  switch (kind) {
    case "metals":
      return section("metaux");
    case "insurance":
      return (
        <>
          {section("fondsGeres")}
          <VersementsProgrammesSection account={account} onAddSupport={() => onAdd("manual")} />
          {section("actions")}
          {section("etfs")}
        </>
      );
    case "pea":
    case "other":
      return (
        <>
          {section(kind === "pea" ? "etfs" : "actions")}
          {section(kind === "pea" ? "actions" : "etfs")}
          {byKind.fondsGeresPositions.length > 0 && section("fondsGeres")}
        </>
      );
  }
});

function linesOf(
  name: SectionName,
  listedLines: ValuedPosition[],
  byKind: PositionsByKind,
): ValuedPosition[] {
  switch (name) {
    case "metaux":
      // All the lines, whatever their type: a metals account has this one section, so a line left
      // out here would appear nowhere.
      return listedLines;
    case "etfs":
      return byKind.etfPositions;
    case "actions":
      return byKind.actionPositions;
    case "fondsGeres":
      return byKind.fondsGeresPositions;
  }
}

/**
 * "as const" keeps the adding values as literals, which is how they fit the Adding type. The table
 * names end up in tableId, so a changed name loses the sort remembered under the old one.
 */
const SECTIONS = {
  metaux: { Icon: Coins, tableName: "metaux", adding: "METAL" },
  etfs: { Icon: ChartPie, tableName: "etfs", adding: "ETF" },
  actions: { Icon: TrendingUp, tableName: "actions", adding: "ACTION" },
  fondsGeres: { Icon: HandCoins, tableName: "fonds-geres", adding: "manual" },
} as const;

interface KindSectionProps {
  name: SectionName;
  account: Account;
  kind: AccountKind;
  lines: ValuedPosition[];
  onAdd: (adding: Adding) => void;
}

function KindSection({ name, account, kind, lines, onAdd }: KindSectionProps) {
  const { t } = useTranslation();
  const { Icon, tableName, adding } = SECTIONS[name];
  const isQuoted = name === "etfs" || name === "actions";
  // Only the quoted sections have a text per kind of account: "etfs" gives etfsEmptyPea in a PEA
  // and etfsEmptyCto in any other, while "metaux" gives metauxEmpty. An archived account shows
  // emptyArchived instead of all these.
  const emptyKey = isQuoted ? `${name}Empty${kind === "pea" ? "Pea" : "Cto"}` : `${name}Empty`;
  const isArchived = Boolean(account.archivedAt);
  return (
    <AccountPositionsSection
      icon={<Icon aria-hidden size={18} />}
      title={t(`accountDetail.sections.${name}`)}
      positions={lines}
      tableId={`${account.id}-${tableName}`}
      archived={isArchived}
      // In a PEA the sectors say little: its funds hold them all.
      showSecteur={isQuoted && kind !== "pea"}
      onAdd={() => onAdd(adding)}
      emptyText={t(`accountDetail.sections.${isArchived ? "emptyArchived" : emptyKey}`, {
        label: accountDisplayLabel(account),
      })}
    />
  );
}
