/*
 * Asks whether figures typed after a contribution's day already include it. The question's text is
 * built from each line's typed figures, grouped by day, and the hint below follows from the answer
 * and from whether the contribution still changes any totals. The answer itself is held by the
 * parent.
 */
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

/** "the value and the cost basis (1 Jun 2026) and the net contributions (3 Jun 2026)" */
function figuresText(versements: readonly LineVersement[]): string {
  // Describes the figures of one day, with the line's name only when one is passed.
  const textOf = (typed: readonly TypedFigure[], day: string, nom?: string) => {
    const names = asList(typed.map(({ figure }) => i18n.t(`${TEXTS}.figure.${figure}`)));
    const figures = nom ? i18n.t(`${TEXTS}.ofLine`, { figures: names, nom }) : names;
    return i18n.t(`${TEXTS}.on`, { figures, day: formatDate(day) });
  };
  // Net contributions belong to the account, so they are kept apart from the figures of a line.
  const isOfAccount = ({ figure }: TypedFigure) => figure === "contributions";
  // Two figures typed on the same day share one phrase; on different days they get one each. Lines
  // are named only when there are several to tell apart.
  const ofLines = versements.flatMap(({ line, form }) => {
    const typed = typedSince(line, form.date).filter((one) => !isOfAccount(one));
    const nom = versements.length > 1 ? line.libelle || line.nom : undefined;
    return Array.from(
      groupBy(typed, ({ day }) => day),
      ([day, ofDay]) => textOf(ofDay, day, nom),
    );
  });
  // Several lines can report the same account figure, so only the first is taken and it is
  // mentioned once, at the end.
  const paidIn = versements
    .flatMap(({ line, form }) => typedSince(line, form.date))
    .find(isOfAccount);
  return asList([...ofLines, ...(paidIn ? [textOf([paidIn], paidIn.day)] : [])]);
}

interface TypedSinceChoiceProps {
  versements: readonly LineVersement[];
  isIncluded: boolean;
  onChange: (isIncluded: boolean) => void;
}

/** Names what was typed after a contribution's day, and asks whether that holds it. */
export function TypedSinceChoice({ versements, isIncluded, onChange }: TypedSinceChoiceProps) {
  const { t } = useTranslation();
  // Matters only for an included contribution; one that is not included gets the "added" hint.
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
