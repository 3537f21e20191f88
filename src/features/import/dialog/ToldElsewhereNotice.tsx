/*
 * Warns that entries of the file are already found in an account other than the chosen one, and
 * offers to switch to that account. It compares, for one part of the file, the places known in
 * each account, then shows only the account with the most entries missing from the chosen one.
 * Nothing is stored here: the switch goes through the caller's setter.
 */
import { useTranslation } from "react-i18next";
import { accountDisplayLabel, findAccount } from "../../../core/accounts/rules";
import { formatQuantity } from "../../../core/format/numbers";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { EntryList } from "./TypedOverlapNotice";
import type { BrokerImport } from "./useBrokerImport";

const TEXTS = "txDialogs.importBroker.toldElsewhere";

interface ToldElsewhereNoticeProps {
  run: BrokerImport;
  /** Of a file that covers several accounts at the broker. */
  sourceId?: string;
  /** The account chosen for it. */
  accountId: string | undefined;
  onChoose: (accountId: string) => void;
}

/** What would count twice, as another account has it. */
export function ToldElsewhereNotice({
  run: { accounts, known, parts },
  sourceId,
  accountId,
  onChoose,
}: ToldElsewhereNoticeProps) {
  const { t } = useTranslation();
  const chosen = findAccount(accounts, accountId);
  // Without a sourceId, both lookups use undefined as the key, which is how a file of a single
  // account is found.
  const part = parts.find((one) => one.sourceId === sourceId);
  const ofAccounts = known.get(sourceId);
  if (!chosen || !part || !ofAccounts) return null;
  // Undefined when nothing is known of the chosen account; every place known elsewhere then
  // counts.
  const here = ofAccounts.get(chosen.id)?.places;
  const [elsewhere] = accounts
    .flatMap((account) => {
      const { places, weight } = ofAccounts.get(account.id) ?? { places: new Set(), weight: 0 };
      // Places the chosen account has too are left out: with 1, 2, 3 elsewhere and 2 here, 1 and 3
      // remain.
      const twice = [...places].filter((place) => !here?.has(place));
      return account !== chosen && weight > 0 && twice.length > 0 ? [{ account, twice }] : [];
    })
    .toSorted((a, b) => b.twice.length - a.twice.length);
  if (!elsewhere) return null;
  const label = accountDisplayLabel(elsewhere.account);
  // Tests the index rather than the item, so it must filter the full list, before any other
  // filtering shifts the indexes.
  const isTwice = (_: unknown, place: number) => elsewhere.twice.includes(place);
  const { transactions, positions = [] } = part.result;
  return (
    <Notice
      tone="warning"
      title={t(`${TEXTS}.title`, { count: elsewhere.twice.length, account: label })}
    >
      <EntryList
        found={transactions.filter(isTwice).map((typed) => ({ typed, rows: [] }))}
        actionOf={() => false}
      />
      {positions.length > 0 && (
        <ul className="max-h-60 overflow-y-auto text-sm">
          {positions.filter(isTwice).map(({ ticker, nom, quantite }) => (
            <li key={ticker}>
              {formatQuantity(quantite)} × {nom}
            </li>
          ))}
        </ul>
      )}
      <p className="my-2">
        {t(`${TEXTS}.advice`, {
          count: elsewhere.twice.length,
          account: accountDisplayLabel(chosen),
        })}
      </p>
      <Button size="sm" onClick={() => onChoose(elsewhere.account.id)}>
        {t(`${TEXTS}.choose`, { account: label })}
      </Button>
    </Notice>
  );
}
