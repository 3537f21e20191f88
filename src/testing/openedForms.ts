/*
 * Opens the form of a journal entry or of a position line and saves it with nothing changed, by
 * the same conversions that the forms use. Each turns what is stored into form fields and back, so
 * a value that doesn't survive the round trip shows up as a change in later figures. Chance
 * decides whether and what is opened, and the draws come from the caller's generator.
 */
import { transactionStore } from "../core/journal/transactionStore";
import { enteringInJournal } from "../core/portfolio/entering/enteringInJournal";
import { changeLine } from "../core/portfolio/lines/changeLine";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { changeTogether } from "../core/storage/changeTogether";
import { changesOfDraft, draftOf, withEdits } from "../features/instrument/position/positionEdits";
import { correctable, editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { currentHoldings } from "./holdings";
import { pick, type Random } from "./trueHistory";

/*
 * People open a form to look at it, and leave it by "save". Whatever was told until then, and
 * whatever comes after, that has said nothing.
 */

async function saveEntryUntouched(random: Random): Promise<void> {
  const { journal } = currentHoldings();
  if (journal.length === 0) return;
  // Openings are few among many rows.
  const openings = journal.filter(({ opening }) => opening);
  // Where there are openings, half of the draws choose among them alone: one opening among a
  // hundred rows still comes up about every second time.
  const picked = pick(random, openings.length > 0 && random(2) === 0 ? openings : journal);
  const { transactions } = transactionStore.getState();
  const shown = correctable(picked, transactions);
  // The form shows the entry as the journal reads it, but the edit is applied to the stored one.
  // Where the store has none with that id, the shown entry serves as both.
  const stored = transactions.get(shown.id) ?? shown;
  const edited = editedEntry(stored, transactionToFormState(shown), shown);
  await changeTogether(await enteringInJournal([edited]));
}

async function saveLineUntouched(random: Random): Promise<void> {
  const { positions } = portfolioStore.getState();
  if (positions.length === 0) return;
  const line = pick(random, positions);
  const changes = changesOfDraft(line, draftOf(line), "");
  // Without this a draft that can't be read back would pass for a save that changes nothing.
  if (!changes) throw new Error(`${line.ticker}: what the form shows can't be read`);
  const today = new Date().toISOString().slice(0, 10);
  await changeLine(line, (stored) => withEdits(stored, changes, today));
}

/** Now and then one of the forms. */
export async function saveFormsUntouched(random: Random): Promise<void> {
  // The draws are separate, so one call may save both forms, about once in eighteen, the entry
  // first.
  if (random(3) === 0) await saveEntryUntouched(random);
  if (random(6) === 0) await saveLineUntouched(random);
}
