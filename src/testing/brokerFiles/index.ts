import type { Tells } from "../trueActions";
import {
  type Broker,
  isCorporateAction,
  isMove,
  type Move,
  type Operation,
} from "../trueOperations";
import { boursobank } from "./boursobank";
import { degiro, degiroStatement } from "./degiro";
import type { BrokerForm, FileOptions } from "./form";
import { fortuneo } from "./fortuneo";
import { interactiveBrokers } from "./interactiveBrokers";
import { ownTable } from "./ownTable";
import { saxo } from "./saxo";
import { saxoDetailedFile } from "./saxoDetailed";
import { tradeRepublic } from "./tradeRepublic";
import { tradeRepublicStatement } from "./tradeRepublicStatement";
import { trading212 } from "./trading212";

/*
 * Files as the brokers' customers download them, made of what really happened. A broker is a file of this
 * folder, a line in this list and one in `Broker`.
 */

const FORMS: Record<
  Broker | "degiroStatement" | "tradeRepublicStatement" | "ownTable",
  BrokerForm
> = {
  boursobank,
  degiro,
  degiroStatement,
  fortuneo,
  interactiveBrokers,
  ownTable,
  saxo,
  tradeRepublic,
  tradeRepublicStatement,
  trading212,
};

/** For histories in which more happens than orders and payments. */
export const brokerTells: Tells = (broker, what) => FORMS[broker].tells?.includes(what) ?? false;

/** Who tells nothing of it leaves it to the user to enter. */
export const tellsMove = (broker: Broker, move: Move) =>
  (FORMS[broker].movesOf?.(move) ?? []).length > 0;

type Download = keyof typeof FORMS | "saxoDetailed";

/** Some tell a part of what happened in another file. */
export const formsOf = (broker: Broker): Download[] => {
  if (broker === "degiro") return ["degiro", "degiroStatement"];
  return broker === "saxo" ? ["saxo", "saxoDetailed"] : [broker];
};

/** The file itself: not all of them are a text. */
export function download(form: Download, operations: readonly Operation[]): File | undefined {
  if (form === "saxoDetailed") return saxoDetailedFile(operations);
  const text = brokerFile(form, operations);
  return text === undefined ? undefined : new File([text], "export.csv");
}

/** The text of a file, or nothing where the broker has nothing to tell. */
export function brokerFile(
  form: keyof typeof FORMS,
  operations: readonly Operation[],
  options: FileOptions = {},
): string | undefined {
  const { header, rowsOf, movesOf, actionsOf, isNewestFirst } = FORMS[form];
  const rows = operations.flatMap((operation) => {
    if (isMove(operation)) return movesOf?.(operation) ?? [];
    if (isCorporateAction(operation)) return actionsOf?.(operation) ?? [];
    return rowsOf(operation, options);
  });
  if (rows.length === 0) return undefined;
  return [header, ...(isNewestFirst ? rows.toReversed() : rows)].join("\n");
}
