/*
 * Writes the reviewed lists into the portfolio: securities are resolved for all accounts at once,
 * then matched under each account's choices and handed over in one call.
 */
import { resolveSnapshot } from "../../../core/portfolio/lines/snapshotImport";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import {
  type AccountList,
  completingList,
  type ListChoices,
  matchedSnapshot,
} from "../lists/forecastList";

/** All of them or, when the write fails, none. Answers with how many positions the accounts have taken. */
export async function importLists(
  lists: readonly AccountList[],
  choices: ReadonlyMap<string, ListChoices>,
): Promise<number> {
  const resolved = await Promise.all(
    lists.map(async ({ accountId, snapshot }) => ({
      accountId,
      snapshot: await resolveSnapshot(snapshot.map(({ given }) => given)),
    })),
  );
  // The store is read after the wait, so that matching uses the positions held now and not those
  // from before the securities were resolved.
  const { positions, addSnapshot } = portfolioStore.getState();
  const matched = resolved.flatMap(
    (list) => matchedSnapshot(list, choices.get(list.accountId) ?? {}, positions).snapshot,
  );
  const after = lists.flatMap(({ accountId }) =>
    completingList(accountId, choices.get(accountId) ?? {}),
  );
  return addSnapshot(matched, { after });
}
