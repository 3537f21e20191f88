/*
 * Checks the currency that the form ends up with when it answers an unread row. The row becomes a
 * question, proposedFor turns it into form fields, and changeForm applies them to an empty form.
 */
import { expect, test } from "vitest";
import { questionsOf } from "../../../core/journal/questions";
import type { UnreadRow } from "../../../core/journal/records";
import { emptyJournal } from "../../../core/journal/storedJournal";
import { changeForm } from "../form/formRules";
import { emptyManualTxForm } from "../form/manualTxForm";
import { proposedFor } from "./proposedFor";

test.each([
  { name: "a share by its name", row: { ticker: "RARE SA", deviseInstrument: "EUR" }, is: "EUR" },
  { name: "an ISIN", row: { ticker: "FR0000000001" }, is: "EUR" },
  { name: "an American symbol", row: { ticker: "AAA" }, is: "USD" },
  { name: "a symbol of London", row: { ticker: "AAA.L" }, is: "GBP" },
])("the answer for $name is proposed in $is", ({ row, is }) => {
  const about = { id: "row", accountId: "cto", date: "2025-07-02", reason: "?", ...row };
  const unread: UnreadRow = { type: "UNREAD", ...about };
  const [question] = questionsOf([], { ...emptyJournal(), unread: new Map([["row", unread]]) });
  if (!question) throw new Error("nothing is asked");
  // Only the first row tells a currency. For the others proposedFor gives none, so the expected
  // one comes from the form's rules and the ticker: "AAA.L" leads to GBP.
  const form = changeForm(emptyManualTxForm(), proposedFor(question), null);
  expect(form.deviseInstrument).toBe(is);
});
