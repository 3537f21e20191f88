import type { Envelope } from "../../accounts/records";
import { positionAccountId } from "../../accounts/rules";
import { newId } from "../../format/newId";
import type { Position } from "../records";

type LineIdentity = Pick<Position, "id" | "ticker" | "compte" | "compteId">;

/** What names a line: its own id, else its ticker and as much of its place as is known. */
export interface LineName {
  id?: string | undefined;
  ticker: string;
  compte?: Envelope | undefined;
  compteId?: string | undefined;
}

/** A line of no shares only lends its words to what the journal holds: it is no position. */
export const hasShares = ({ quantite }: Pick<Position, "quantite">) => quantite !== 0;

/** Metal in coins and bars, and what the user values himself, stay outside of the journal. */
export function belongsInJournal({ type, valorisationManuelle }: Position): boolean {
  return type !== "METAL" && type !== "SCPI" && valorisationManuelle !== true;
}

/** For what has no day: everything that is told came afterwards. */
export const LONG_AGO = "1970-01-01";

export const dayOfLine = ({ asOf, createdAt }: Pick<Position, "asOf" | "createdAt">) =>
  asOf ?? createdAt?.slice(0, 10) ?? LONG_AGO;

/** What a line calls its security. */
export const nameOfLine = <Line extends Pick<Position, "ticker" | "nom">>(line: Line) => ({
  ...line,
  name: line.nom,
});

/** One text for each line of a list: an account may hold several bars of gold. */
export function positionKey(line: LineIdentity): string {
  return line.id ?? `${line.ticker}::${positionAccountId(line)}`;
}

/** The lines that go by a name: a stored document may hold one security twice in an account. */
export function findLines<Line extends LineIdentity>(
  lines: readonly Line[],
  { id, ticker, compte, compteId }: LineName,
): Line[] {
  if (id) return lines.filter((line) => line.id === id);
  const named = lines.filter(
    (line) =>
      line.ticker.toUpperCase() === ticker.toUpperCase() &&
      (!compte || line.compte === compte) &&
      (!compteId || positionAccountId(line) === compteId),
  );
  // A line with an id is named by it, and must not change along with its neighbour.
  const withoutId = named.filter((line) => !line.id);
  return withoutId.length > 0 ? withoutId : named;
}

export function findLine<Line extends LineIdentity>(
  lines: readonly Line[],
  name: LineName,
): Line | undefined {
  return findLines(lines, name)[0];
}

/** Whether a name would stand for both. */
export function isSameLine(line: LineIdentity, other: LineIdentity): boolean {
  if (line.id || other.id) return line.id === other.id;
  return line.ticker === other.ticker && positionAccountId(line) === positionAccountId(other);
}

type OptionalField = {
  [Field in keyof Position]-?: Record<never, never> extends Pick<Position, Field> ? Field : never;
}[keyof Position];

/** Changes to a line. An optional field given as undefined is removed. */
export type PositionChanges = Partial<Omit<Position, OptionalField>> & {
  [Field in OptionalField]?: Position[Field] | undefined;
};

type FigureField =
  | "quantite"
  | "prixRevient"
  | "eurRate"
  | "coursManuel"
  | "coursManuelDate"
  | "asOf"
  | "versements"
  | "said";

/** Changes to what a line is called, and the like. Its figures come from what was said of it. */
type WordChanges = Omit<PositionChanges, FigureField> & { [Field in FigureField]?: never };

/** Words, or what makes another line of it, as `withSaid` does. */
export type LineChange = WordChanges | ((line: Position) => Position);

export function withChanges(line: Position, changes: PositionChanges): Position {
  const { prixRevient, devise, dateAchat } = { ...line, ...changes };
  const changed = {
    ...line,
    // The cost in EUR belongs to the cost from which it was made, and a rate to its currency and day.
    ...(prixRevient !== line.prixRevient && {
      prixRevientEurHistorique: undefined,
      isCostUnknown: undefined,
    }),
    ...((devise !== line.devise || dateAchat !== line.dateAchat) && { eurRate: undefined }),
    ...changes,
  };
  const fields = Object.entries(changed).filter(([, value]) => value !== undefined);
  return Object.fromEntries(fields) as unknown as Position;
}

/** A line like another one gets an id: without it both would be edited and deleted together. */
export function withIdAmong(lines: readonly Position[], line: Position): Position {
  return lines.some((other) => isSameLine(other, line)) ? { ...line, id: newId("line") } : line;
}
