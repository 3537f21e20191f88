/*
 * Draws the step where the rows proposed from the answers are corrected before import. The
 * component keeps no state of its own: rows come in through the proposal, and an edit in a row
 * goes up as a partial change, to which the parent adds the row id before handing it to
 * run.changeRow. Warnings stand above the table: notes, readings that were left out, then what the
 * forecast says of each account. Whether a row counts as selected or is marked incomplete is
 * decided by isTaken and isIncomplete, the same rules that listsOf relies on, directly or through
 * isTaken, when it builds the lists.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { accountDisplayLabel, findAccount } from "../../../core/accounts/rules";
import { mergeClassNames } from "../../../core/format/classNames";
import { AmountInput } from "../../../ui/AmountInput";
import { Checkbox } from "../../../ui/Checkbox";
import { Field, TextInput } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import { ListNotices, saysNothing } from "../lists/ListNotices";
import { accountChoiceLabel } from "./FilesView";
import { AI_IMPORT_CURRENCIES, type AiImportRow, isIncomplete, isTaken } from "./proposedRows";
import type { ImageImport } from "./useImageImport";

const TEXTS = "imageImport";
/**
 * Translation keys in the order of the header cells. The row component writes its fields out by
 * hand, so a column that is added or moved must change here, there and in GRID. The const
 * assertion lets the compiler refuse a field name that isn't in this list.
 */
const COLUMNS = ["thTicker", "thNom", "thQty", "thPr", "thDev", "thCompte", "thType"] as const;
/**
 * Eight tracks: one for the checkbox, then one for each of the seven columns. The header and the
 * rows are separate grids that line up because both use this string. Tailwind finds class names by
 * scanning the source text, so it must stay one whole literal.
 */
const GRID = "lg:grid-cols-[2rem_7rem_minmax(8rem,1fr)_6rem_6.5rem_5.5rem_minmax(8rem,1fr)_6.5rem]";

interface ReviewViewProps {
  run: ImageImport;
  /**
   * The null case is excluded here, so the caller may render this view only once there is a
   * proposal.
   */
  proposal: NonNullable<ImageImport["proposal"]>;
}

/** The user checks every line: a model misreads figures and takes one listing for another. */
export function ReviewView({ run, proposal }: ReviewViewProps) {
  const { t } = useTranslation();
  // The entries of leftOut are shown for information only: no control here brings one back, so the
  // user corrects the kept row instead.
  const { rows, leftOut, notes } = proposal;
  // A ticked row counts only if it is also complete. With three ticked rows, one of them without a
  // quantity, this gives 2 while the first figure still says 3.
  const selected = rows.filter(isTaken).length;
  return (
    <>
      <p>
        <strong className="font-semibold">
          {rows.length} {t(`${TEXTS}.resultsDetected`, { count: rows.length })}
        </strong>
        {" · "}
        {t(`${TEXTS}.resultsSelected`, { count: selected })}
      </p>
      {notes && <Notice>{notes}</Notice>}
      <Notice tone="warning" withoutIcon title={t(`${TEXTS}.reviewWarnTitle`)}>
        {t(`${TEXTS}.reviewWarnDesc`)}
      </Notice>
      {leftOut.length > 0 && (
        <Notice tone="warning" title={t(`${TEXTS}.leftOut.title`, { count: leftOut.length })}>
          <ul>
            {leftOut.map(({ kept, row }) => (
              <li key={row.id}>
                {t(`${TEXTS}.leftOut.row`, {
                  name: row.nom || row.ticker,
                  quantity: row.quantite || "—",
                  kept: kept.quantite || "—",
                  keptName: kept.nom || kept.ticker,
                })}
              </li>
            ))}
          </ul>
        </Notice>
      )}
      <AccountsNotices run={run} />
      <div>
        <div aria-hidden className={`hidden gap-2 px-2 pb-1 text-sm text-muted lg:grid ${GRID}`}>
          <span />
          {COLUMNS.map((name) => (
            <span key={name}>{t(`${TEXTS}.${name}`)}</span>
          ))}
        </div>
        <ul className="space-y-3 lg:space-y-1">
          {rows.map((row) => (
            <ImageImportReviewRow
              key={row.id}
              row={row}
              accounts={run.active}
              onChange={(change) => run.changeRow(row.id, change)}
            />
          ))}
        </ul>
      </div>
      <p className="text-sm text-muted">{t(`${TEXTS}.reviewHint`)}</p>
    </>
  );
}

/**
 * Gives one section per account that has something to say. Choices are kept per account id, and an
 * account without an entry yet starts from an empty object.
 */
function AccountsNotices({ run }: Pick<ReviewViewProps, "run">) {
  const { active, forecasts, choices, changeChoices } = run;
  return forecasts.map(({ accountId, list }) => {
    const account = findAccount(active, accountId);
    // A forecast is skipped when its account is no longer among the active ones or its list has
    // nothing to tell. The heading below depends on the number of forecasts, not of visible
    // sections: with two forecasts, one of them silent, the other still bears its account's name.
    if (!account || saysNothing(list)) return null;
    const label = accountDisplayLabel(account);
    return (
      <section key={account.id} aria-label={label} className="space-y-4">
        {forecasts.length > 1 && <h3 className="font-semibold">{label}</h3>}
        <ListNotices
          list={list}
          choices={choices.get(account.id) ?? {}}
          onChange={(change) => changeChoices(account.id, change)}
        />
      </section>
    );
  });
}

interface ReviewRowProps {
  row: AiImportRow;
  accounts: readonly Account[];
  /**
   * Takes just the fields that changed. The row doesn't send its id, which the parent's callback
   * already holds.
   */
  onChange: (change: Partial<AiImportRow>) => void;
}

/** A line of the table; on a phone a card whose fields have their names. */
function ImageImportReviewRow({ row, accounts, onChange }: ReviewRowProps) {
  const { t } = useTranslation();
  // The account may be missing from the active ones. The select then gets an empty option, since
  // without a matching one the browser would show the first account as if it had been chosen.
  const hasAccount = accounts.some(({ id }) => id === row.accountId);
  // A code outside the list, say "XYZ", is shown as read in an extra option whose value is empty.
  // That option goes as soon as a listed currency is picked, and until then the row counts as
  // incomplete.
  const isKnownCurrency = AI_IMPORT_CURRENCIES.includes(row.devise);
  // Puts a control under the name of its column. From the lg width the label is hidden from sight
  // but kept for screen readers, because the header row is aria-hidden. It is called as a plain
  // function: a component defined in here would be a new type at each render, and its input would
  // be remounted and lose focus while typing.
  const field = (name: (typeof COLUMNS)[number], control: ReactNode, className?: string) => (
    <Field
      label={<span className="lg:sr-only">{t(`${TEXTS}.${name}`)}</span>}
      className={mergeClassNames("min-w-0 lg:[&>label]:mb-0", className)}
    >
      {control}
    </Field>
  );
  // Dimming and the orange tint are independent, so an unticked incomplete row has both, and its
  // fields can still be edited. The unit value field at the end shows only while the ticker is
  // blank, which is when isIncomplete asks for a positive value. Typing a ticker hides the field
  // but leaves the amount in the row.
  return (
    <li
      className={mergeClassNames(
        "grid grid-cols-2 items-center gap-2 sm:grid-cols-4 rounded-lg border border-border p-2",
        GRID,
        !row.selected && "opacity-50",
        isIncomplete(row) && "border-orange/40 bg-orange-tint",
      )}
    >
      <Checkbox
        label={<span className="lg:sr-only">{row.nom || row.ticker || "—"}</span>}
        checked={row.selected}
        onChange={(selected) => onChange({ selected })}
        className="max-lg:col-span-full"
      />
      {field(
        "thTicker",
        <TextInput
          value={row.ticker}
          onChange={(event) => onChange({ ticker: event.target.value })}
        />,
      )}
      {field(
        "thNom",
        <TextInput value={row.nom} onChange={(event) => onChange({ nom: event.target.value })} />,
      )}
      {field(
        "thQty",
        <AmountInput value={row.quantite} onChange={(quantite) => onChange({ quantite })} />,
      )}
      {field(
        "thPr",
        <AmountInput
          value={row.prixRevient}
          onChange={(prixRevient) => onChange({ prixRevient })}
        />,
      )}
      {field(
        "thDev",
        <Select
          value={isKnownCurrency ? row.devise : ""}
          onChange={({ target }) => onChange({ devise: target.value })}
        >
          {!isKnownCurrency && <option value="">{row.devise || "—"}</option>}
          {AI_IMPORT_CURRENCIES.map((code) => (
            <option key={code}>{code}</option>
          ))}
        </Select>,
      )}
      {field(
        "thCompte",
        <Select
          value={hasAccount ? row.accountId : ""}
          onChange={({ target }) => onChange({ accountId: target.value })}
        >
          {!hasAccount && <option value="">—</option>}
          {accounts.map((account) => (
            <option key={account.id} value={account.id}>
              {accountChoiceLabel(account)}
            </option>
          ))}
        </Select>,
      )}
      {field(
        "thType",
        <Select
          value={row.type}
          onChange={({ target }) => onChange({ type: target.value === "ETF" ? "ETF" : "ACTION" })}
        >
          <option value="ACTION">{t(`${TEXTS}.typeStock`)}</option>
          <option value="ETF">ETF</option>
        </Select>,
      )}
      {row.ticker.trim() === "" && (
        <Field
          label={t(`${TEXTS}.unitValue`)}
          hint={t(`${TEXTS}.unitValueHint`)}
          className="col-span-full max-w-sm lg:col-start-2"
        >
          <AmountInput value={row.cours} onChange={(cours) => onChange({ cours })} />
        </Field>
      )}
    </li>
  );
}
