import { useTranslation } from "react-i18next";
import { formatDate } from "../../core/format/dates";
import { groupBy } from "../../core/format/groupBy";
import { getFormatLocale } from "../../core/format/locale";
import { i18n } from "../../i18n/i18n";
import { IncludedChoice } from "../../ui/IncludedChoice";
import { changeTotals, type LineVersement } from "./recordVersements";
import { type TypedFigure, typedSince } from "./typedSince";

const TEXTS = "versement.typedSince";

const asList = (texts: readonly string[]) =>
  new Intl.ListFormat(getFormatLocale(), { type: "conjunction" }).format(texts);

/** "the value and the cost basis (1 Jun 2026), the net contributions (3 Jun 2026)" */
function figuresText(versements: readonly LineVersement[]): string {
  const nameOf = ({ figure }: TypedFigure, { line }: LineVersement) => {
    const name = i18n.t(`${TEXTS}.figure.${figure}`);
    const isOneOfSeveral = versements.length > 1 && figure !== "contributions";
    return isOneOfSeveral
      ? i18n.t(`${TEXTS}.ofLine`, { figure: name, nom: line.libelle || line.nom })
      : name;
  };
  const typed = versements.flatMap((versement) =>
    typedSince(versement.line, versement.form.date).map((one) => ({
      day: one.day,
      name: nameOf(one, versement),
    })),
  );
  const byDay = [...groupBy(typed, ({ day }) => day)].sort(([a], [b]) => (a < b ? -1 : 1));
  return byDay
    .map(([day, ofDay]) => {
      const figures = asList([...new Set(ofDay.map(({ name }) => name))]);
      return i18n.t(`${TEXTS}.on`, { figures, day: formatDate(day) });
    })
    .join(", ");
}

interface TypedSinceChoiceProps {
  versements: readonly LineVersement[];
  isIncluded: boolean;
  onChange: (isIncluded: boolean) => void;
}

/** Names what was typed after a contribution's day, and asks whether that holds it. */
export function TypedSinceChoice({ versements, isIncluded, onChange }: TypedSinceChoiceProps) {
  const { t } = useTranslation();
  const held = isIncluded && !changeTotals(versements) ? "unchanged" : "included";
  return (
    <IncludedChoice
      question={t(`${TEXTS}.question`, { figures: figuresText(versements) })}
      isIncluded={isIncluded}
      onChange={onChange}
    >
      {t(`${TEXTS}.hint.${isIncluded ? held : "added"}`)}
    </IncludedChoice>
  );
}
