/*
 * Lets the user send an import to accounts, with one card for a file of a single account and
 * another for a file that covers several. Both read and write the shared state of the run object:
 * the first sets one target id, the second sets a destination per source account. Warnings about
 * the chosen target are derived from that same state on each render, so they follow the selection
 * without being stored. Both cards can also open the creation of an account and select the new one
 * through the same setter as their select.
 */
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { isPeaTypeAccount } from "../../../core/accounts/rules";
import { useJournal } from "../../../core/portfolio/journal";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { Card } from "../../../ui/Card";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";
import { Select } from "../../../ui/Select";
import { openNewAccount } from "../../requests/openers";
import type { SourceAccount } from "../reader/sourceAccounts";
import { importerLabel } from "../registry";
import { NOT_IMPORTED } from "./distribution";
import { ToldElsewhereNotice } from "./ToldElsewhereNotice";
import { accountBrokerFromImports, targetAccountStatus } from "./targetAccount";
import type { BrokerImport } from "./useBrokerImport";

const TEXTS = "txDialogs.importBroker";
/**
 * Caps the tickers named in the PEA warning; the rest are given as a count.
 */
const MAX_TICKERS = 5;

interface NewAccountButtonProps {
  /** What the file tells of it, if anything. */
  source: SourceAccount | undefined;
  /**
   * Receives the new account's id, which both callers hand straight to their own selection.
   */
  onCreated: (accountId: string) => void;
}

/**
 * The envelope guessed from the file is passed as the type of the account to create. A null guess
 * or a missing source becomes undefined, so no type is suggested.
 */
function NewAccountButton({ source, onCreated }: NewAccountButtonProps) {
  const { t } = useTranslation();
  return (
    <Button
      size="sm"
      onClick={() => openNewAccount({ type: source?.enveloppeDevinee ?? undefined, onCreated })}
    >
      {t(`${TEXTS}.targetAccount.createAccount`)}
    </Button>
  );
}

/** Whether the file tells what kind of account its operations come from. */
const DESCRIPTIONS = new Map([
  ["pea", "ofPea"],
  ["cto", "ofCto"],
]);

/** Where a file of one account goes. */
export function TargetAccountCard({ run }: { run: BrokerImport }) {
  const { t } = useTranslation();
  const { accounts, eligibility, targetId, setTargetId, onlySource, isOtherEnvelope } = run;
  // Keyed by the result of targetAccountStatus, so a new status there needs an entry here.
  const suffixes = {
    ok: "",
    blocked: t(`${TEXTS}.targetAccount.suffixBlocked`),
    partial: t(`${TEXTS}.targetAccount.suffixPartial`, {
      count: eligibility.ineligibleTickers.length,
    }),
  };
  // An archived account is listed only while it is the target, since the select needs an option
  // that matches its value. The three notices below the card decide for themselves whether to
  // show.
  return (
    <>
      <Card className="p-4 space-y-3">
        <Field
          label={t(`${TEXTS}.targetAccount.label`)}
          hint={t(
            `${TEXTS}.targetAccount.${DESCRIPTIONS.get(onlySource?.enveloppeDevinee ?? "") ?? "description"}`,
          )}
        >
          <Select value={targetId} onChange={({ target }) => setTargetId(target.value)}>
            <option value="">{t(`${TEXTS}.targetAccount.placeholder`)}</option>
            {accounts
              .filter((account) => !account.archivedAt || account.id === targetId)
              .map((account) => {
                // A blocked account stays visible with a suffix that tells why, but cannot be
                // picked. A partial one remains selectable.
                const status = targetAccountStatus(account, eligibility);
                return (
                  <option key={account.id} value={account.id} disabled={status === "blocked"}>
                    {`${account.label} (${t(`accountTag.${account.type}`, { defaultValue: account.type.toUpperCase() })})${suffixes[status]}`}
                  </option>
                );
              })}
          </Select>
        </Field>
        {isOtherEnvelope && (
          <p role="alert" className="text-sm text-loss">
            {t(`${TEXTS}.repartition.refusEnveloppe`)}
          </p>
        )}
        <NewAccountButton source={onlySource} onCreated={setTargetId} />
      </Card>
      <ToldElsewhereNotice run={run} accountId={targetId} onChoose={setTargetId} />
      <PeaNotice run={run} />
      <OtherBrokerNotice run={run} />
    </>
  );
}

/**
 * Warns when the target is a PEA type account and the file holds securities that are not eligible
 * for it. It returns nothing for other accounts, for no target, or when the list of ineligible
 * tickers is empty.
 */
function PeaNotice({ run: { accounts, eligibility, targetId } }: { run: BrokerImport }) {
  const { t } = useTranslation();
  const target = accounts.find((account) => account.id === targetId);
  const { ineligibleTickers: tickers, allIneligible, ineligibleCount } = eligibility;
  if (!isPeaTypeAccount(target) || tickers.length === 0) return null;
  // With 7 tickers, 5 are named and 2 are counted. With 3 the result is -2, which the test on
  // hidden below turns into no mention at all.
  const hidden = tickers.length - MAX_TICKERS;
  // The number of operations is added only when it says more than the number of tickers: 3 tickers
  // over 8 operations give a detail with 8, while 3 over 3 give false.
  const detail = ineligibleCount > tickers.length && {
    text: t(`${TEXTS}.peaBanner.titlePartialTxDetail`, { count: ineligibleCount }),
  };
  // The concatenation belongs to the second branch alone, so the title for a fully ineligible file
  // never carries the detail.
  const title = allIneligible
    ? t(`${TEXTS}.peaBanner.titleAll`)
    : t(`${TEXTS}.peaBanner.titlePartial`, { count: tickers.length }) + (detail ? detail.text : "");
  return (
    <Notice tone={allIneligible ? "error" : "warning"} title={title} withoutIcon>
      <div className="mt-1 space-y-2">
        <p>
          <RichText
            i18nKey={`${TEXTS}.peaBanner.euOnly`}
            values={{
              tickers: tickers.slice(0, MAX_TICKERS).join(", "),
              more: hidden > 0 ? t(`${TEXTS}.peaBanner.euOnlyMore`, { count: hidden }) : "",
            }}
            tags={{ 4: bold }}
          />
        </p>
        <p>
          <RichText
            i18nKey={`${TEXTS}.peaBanner.${allIneligible ? "adviceAll" : "advicePartial"}`}
            tags={{ 2: bold }}
          />
        </p>
        <p className="text-sm text-muted">{t(`${TEXTS}.peaBanner.pmeDisclaimer`)}</p>
      </div>
    </Notice>
  );
}

/** An account belongs to one broker: two in one journal are rarely meant. */
function OtherBrokerNotice({ run: { opened, targetId } }: { run: BrokerImport }) {
  const { t } = useTranslation();
  const journal = useJournal();
  // Looks through the journal for the broker of earlier imports into the target, and does so again
  // only when the journal or the target changes. The hook has to run before the early return
  // below.
  const known = useMemo(
    () => accountBrokerFromImports(journal.values(), targetId),
    [journal, targetId],
  );
  // Silent when no earlier broker is known, no file is open, the importer serves any broker, or
  // both importers are the same one. The test on opened must precede the reads of its importer.
  if (!known || !opened || opened.importer.isForAnyBroker || known.id === opened.importer.id) {
    return null;
  }
  return (
    <Notice tone="warning" title={t(`${TEXTS}.crossBroker.title`)}>
      <RichText
        i18nKey={`${TEXTS}.crossBroker.body`}
        values={{
          existingBroker: importerLabel(known),
          newBroker: importerLabel(opened.importer),
        }}
        tags={{ 2: bold, 6: bold }}
      />
    </Notice>
  );
}

/** Where each account of a file that covers several goes. */
export function DistributionCard({ run }: { run: BrokerImport }) {
  const { t } = useTranslation();
  const sources = run.opened?.overview.sources ?? [];
  // Counts lines, not accounts, and only for sources explicitly set to be left out. With sources
  // of 40 and 12 lines, leaving out the second gives 12; a source still undecided adds nothing
  // here.
  const skipped = sources
    .filter(({ id }) => run.distribution.get(id) === NOT_IMPORTED)
    .reduce((sum, { lignes }) => sum + lignes, 0);
  return (
    <Card className="p-4 space-y-4" data-testid="import-repartition">
      <div>
        <h3 className="font-semibold">{t(`${TEXTS}.repartition.label`)}</h3>
        <p className="mt-1 text-sm text-muted">
          {t(`${TEXTS}.repartition.description`, { count: sources.length })}
        </p>
      </div>
      <ul className="space-y-4">
        {sources.map((source) => (
          <DistributionRow key={source.id} source={source} run={run} />
        ))}
      </ul>
      {!run.isDistributionValid && (
        <p className="text-sm text-warning">{t(`${TEXTS}.repartition.incomplete`)}</p>
      )}
      {skipped > 0 && (
        <p className="text-sm text-muted">
          {t(`${TEXTS}.repartition.skipped`, { count: skipped })}
        </p>
      )}
    </Card>
  );
}

/**
 * One source account with its select, any refusal and the notice on entries another account
 * already has. The row keeps no state: each choice goes to the run's distribution under the source
 * id, and comes back from there as the select's value.
 */
function DistributionRow({ source, run }: { source: SourceAccount; run: BrokerImport }) {
  const { t } = useTranslation();
  const { id, name, lignes, enveloppeDevinee } = source;
  // The refusal is shown as an alert under the select; it does not disable options here.
  const refusal = run.refusalOf(source);
  // Shared by the select, the account creation and the notice, so that all three write the
  // destination of this same source. The select can also pass an empty string or NOT_IMPORTED
  // through it.
  const choose = (accountId: string) => run.setDestination(id, accountId);
  // Two sources can't pick the same account here. The row's own entry is passed over, otherwise
  // its current choice would be disabled in its own select. Only account ids are tested, so
  // several sources can be left out at once.
  const isTaken = (accountId: string) =>
    [...run.distribution].some(([other, taken]) => other !== id && taken === accountId);
  return (
    <li className="space-y-2" data-testid={`repartition-${id}`}>
      <p className="flex flex-wrap items-center gap-2 text-sm">
        {name && <span className="font-medium">{name}</span>}
        <span className="font-mono break-all">
          {id === run.opened?.importer.mainAccountId ? t(`${TEXTS}.repartition.mainAccount`) : id}
        </span>
        {enveloppeDevinee === "pea" && (
          <Badge variant="blue">{t(`${TEXTS}.repartition.guessPea`)}</Badge>
        )}
        <span className="text-muted">{t(`${TEXTS}.repartition.lines`, { count: lignes })}</span>
      </p>
      <Select
        aria-label={t(`${TEXTS}.repartition.selectLabel`, { compte: id })}
        value={run.distribution.get(id) ?? ""}
        onChange={({ target }) => choose(target.value)}
      >
        <option value="">{t(`${TEXTS}.targetAccount.placeholder`)}</option>
        <option value={NOT_IMPORTED}>{t(`${TEXTS}.repartition.skip`)}</option>
        {run.accounts
          .filter((account) => !account.archivedAt)
          .map((account) => (
            <option key={account.id} value={account.id} disabled={isTaken(account.id)}>
              {account.label}
              {isTaken(account.id) && t(`${TEXTS}.repartition.alreadyUsed`)}
            </option>
          ))}
      </Select>
      {refusal && (
        <p role="alert" className="text-sm text-loss">
          {refusal}
        </p>
      )}
      <NewAccountButton source={source} onCreated={choose} />
      <ToldElsewhereNotice
        run={run}
        sourceId={id}
        accountId={run.distribution.get(id)}
        onChoose={choose}
      />
    </li>
  );
}
