/*
 * Renders one holding of an investor's filing as a table row that unfolds into a second row of
 * details. The parent owns the open state and the loading of the security's sheet; the row merely
 * reports clicks. Weight, value and status are prepared once and placed twice, for narrow and wide
 * screens. The detail builds its figures and notes as lists in which false means not applicable,
 * then drops those entries before rendering.
 */
import {
  ArrowDown,
  ArrowUp,
  ChevronDown,
  ChevronRight,
  FileSearch,
  Minus,
  Plus,
  X,
} from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatShortNumber } from "../../../core/format/numbers";
import type { FilingHolding, HoldingStatus } from "../../../core/market/investorRecords";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { StatTile } from "../../../ui/StatTile";
import { Cell, TableRow } from "../../../ui/Table";
import { formatUsdAmount, formatWeight, holdingDomId, holdingKey } from "./filingFigures";

/**
 * Prefix of the translation keys used here. Statuses, notes and figures are appended to it, so
 * their names must match the translation files.
 */
const TEXTS = "investors";

interface FilingHoldingRowProps {
  p: FilingHolding;
  locale: string;
  /** The user holds the security too. */
  detenue: boolean;
  /**
   * Whether the detail is unfolded. The parent holds it, so onToggle has to change it there.
   */
  ouverte: boolean;
  onToggle: () => void;
  onOuvrirFiche: () => void;
  ficheEnCours: boolean;
  isResolved: boolean;
}

export function FilingHoldingRow(props: FilingHoldingRowProps) {
  const { p, locale, detenue, ouverte, onToggle } = props;
  const { t } = useTranslation();
  // Derived from the holding's key. The row bears it, and with "-detail" added it links the
  // button's aria-controls to the unfolded row, so it must be unique in the page.
  const id = holdingDomId(holdingKey(p));
  const Chevron = ouverte ? ChevronDown : ChevronRight;
  const weight = formatWeight(p.poids, 1, locale);
  const value = formatUsdAmount(p.valeur, locale);
  // Placed in the first cell on narrow screens and in its own column from the sm width up; CSS
  // hides one of the two.
  const change = (
    <span className="inline-flex items-center gap-1.5">
      <HoldingStatusIcon statut={p.statut} />
      {t(`${TEXTS}.status.${p.statut}`)}
    </span>
  );
  return (
    <>
      <TableRow id={id} onOpen={onToggle}>
        <Cell>
          <button
            type="button"
            aria-expanded={ouverte}
            aria-controls={`${id}-detail`}
            data-testid={`investor-line-toggle-${p.cusip}`}
            onClick={onToggle}
            className="flex min-h-8 w-full items-center gap-2 text-left"
          >
            <Chevron aria-hidden size={16} className="shrink-0 text-muted" />
            <span className="flex min-w-0 flex-wrap items-center gap-x-2">
              <span className="font-medium">{p.ticker || p.nom}</span>{" "}
              {p.ticker && <span className="text-sm text-muted">{p.nom}</span>}
              {p.option && <Badge>{t(`${TEXTS}.${optionKey(p.option)}`)}</Badge>}
              {detenue && (
                <Badge variant="blue" title={t(`${TEXTS}.detail.alsoHeld`)}>
                  ★
                </Badge>
              )}
            </span>
          </button>
          <span
            data-testid={`investor-line-resume-${p.cusip}`}
            className="flex flex-wrap gap-x-3 pl-6 text-sm text-muted sm:hidden"
          >
            <span>{weight}</span>
            <span>{value}</span>
            {change}
          </span>
        </Cell>
        <Cell numeric className="max-sm:hidden">
          {weight}
        </Cell>
        <Cell numeric className="max-sm:hidden">
          {value}
        </Cell>
        <Cell className="text-muted max-sm:hidden">{change}</Cell>
      </TableRow>
      {ouverte && (
        <tr id={`${id}-detail`} data-testid={`investor-line-detail-${p.cusip}`}>
          <Cell colSpan={4} className="bg-background">
            <HoldingDetail {...props} />
          </Cell>
        </tr>
      )}
    </>
  );
}

/**
 * Case does not matter, so "Put" and "PUT" both give optionPut. Any other text is labelled as a
 * call.
 */
function optionKey(option: string): "optionPut" | "optionCall" {
  return option.toLowerCase() === "put" ? "optionPut" : "optionCall";
}

/**
 * Statuses without an entry are allowed: HoldingStatusIcon then falls back on the minus sign.
 */
const STATUS_ICONS: Partial<Record<HoldingStatus, typeof Minus>> = {
  nouvelle: Plus,
  sortie: X,
  renforcee: ArrowUp,
  allegee: ArrowDown,
};

function HoldingStatusIcon({ statut }: { statut: HoldingStatus }) {
  const Icon = STATUS_ICONS[statut] ?? Minus;
  return <Icon aria-hidden size={14} className="shrink-0 text-muted" />;
}

/**
 * Mounted while the row is open, so none of this is computed for folded rows.
 */
function HoldingDetail(props: FilingHoldingRowProps) {
  const { p, locale, detenue, onOuvrirFiche, ficheEnCours, isResolved } = props;
  const { t } = useTranslation();
  const impliedPrice = impliedPriceOf(p);
  // Each entry is a translation key or false. The double negation matters: the filter removes
  // false alone, so an empty ticker or option would otherwise stay in the list as a note.
  const notes = [
    impliedPrice !== null && "impliedPriceNote",
    p.lignesDeposees > 1 && "filedLinesNote",
    !!p.option && "optionNote",
    !p.ticker && isResolved && "noTicker",
    p.statut === "sortie" && "exitedNote",
    detenue && "alsoHeld",
    !!p.ticker && (detenue ? "sheetHeld" : "sheetNotHeld"),
  ].filter((note) => note !== false);
  // Shown as declared in the filing record, under their own labels, apart from the computed
  // figures.
  const facts = [
    { key: "issuerDeclared", value: p.nom },
    { key: "class", value: p.classe },
    { key: "cusip", value: <span className="font-mono">{p.cusip}</span> },
  ];
  return (
    <div className="space-y-4 py-2">
      {p.ticker && (
        <Button
          data-testid={`investor-open-sheet-${p.cusip}`}
          loading={ficheEnCours}
          onClick={onOuvrirFiche}
          type="button"
        >
          {!ficheEnCours && <FileSearch aria-hidden size={16} />}
          {ficheEnCours
            ? t(`${TEXTS}.detail.sheetLoading`)
            : t(`${TEXTS}.detail.openSheet`, { titre: p.ticker })}
        </Button>
      )}
      <dl className="grid gap-3 sm:grid-cols-3">
        {figuresOf(p, impliedPrice, locale).map(({ key, value }) => (
          <StatTile key={key} label={t(`${TEXTS}.detail.${key}`)} value={value} />
        ))}
      </dl>
      <dl className="space-y-1 text-sm">
        {facts.map(({ key, value }) => (
          <div key={key} className="flex flex-wrap gap-x-2">
            <dt className="text-muted">{t(`${TEXTS}.detail.${key}`)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <ul className="max-w-prose space-y-1 text-sm text-muted">
        {notes.map((note) => (
          <li key={note}>{t(`${TEXTS}.detail.${note}`)}</li>
        ))}
      </ul>
    </div>
  );
}

/**
 * Decides both the label of the quantity and whether a price per share can be worked out.
 */
const countsShares = ({ typeQuantite }: FilingHolding) => typeQuantite === "SH";

/**
 * Value divided by quantity: 5000 for 20 shares gives 250. Null when the quantity is not in shares
 * or when either number is not above zero, which also rules out a division by zero.
 */
function impliedPriceOf(p: FilingHolding): number | null {
  return countsShares(p) && p.valeur > 0 && p.quantite > 0 ? p.valeur / p.quantite : null;
}

function figuresOf(p: FilingHolding, impliedPrice: number | null, locale: string) {
  const whole = (value: number) => formatShortNumber(value, 0, locale);
  const before = p.quantitePrecedente;
  // Without a previous quantity the difference is set to 0, which hides it below. From 100 to 150
  // it is 50, shown with a plus sign; an unchanged quantity shows no difference at all.
  const delta = before === null ? 0 : p.quantite - before;
  // The order here is the order of the tiles. False leaves a tile out, whereas a previous quantity
  // of 0 is formatted and shown, because only null means unknown.
  const figures: [key: string, value: string | false][] = [
    [countsShares(p) ? "quantityShares" : "quantityPrn", whole(p.quantite)],
    ["value", `${whole(p.valeur)} $`],
    ["previousQuantity", before !== null && whole(before)],
    ["delta", delta !== 0 && `${delta > 0 ? "+" : ""}${whole(delta)}`],
    ["previousValue", p.valeurPrecedente !== null && `${whole(p.valeurPrecedente)} $`],
    ["impliedPrice", impliedPrice !== null && `${formatShortNumber(impliedPrice, 2, locale)} $`],
    ["weightFiled", formatWeight(p.poidsDepose, 2, locale)],
    ["weightShares", p.poids !== null && formatWeight(p.poids, 2, locale)],
    ["filedLines", p.lignesDeposees > 1 && whole(p.lignesDeposees)],
  ];
  // Compares with false rather than testing for truth, so an empty string would still get its
  // tile. Returning an empty array from flatMap removes the entry.
  return figures.flatMap(([key, value]) => (value === false ? [] : { key, value }));
}
