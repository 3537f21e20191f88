/*
 * Draws the filters of the journal: types, account, search text and a range of days. It keeps no
 * filter state itself: the values come from the caller, and each change goes back as a complete
 * new set of filters. As soon as something is filtered, a line below tells how many entries are
 * left and offers to clear everything at once. Types are ticked in a menu, where an empty
 * selection stands for all of them.
 */
import { ChevronDown } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import type { TransactionType } from "../../../core/journal/records";
import { Button } from "../../../ui/Button";
import { Card } from "../../../ui/Card";
import { Field, TextInput } from "../../../ui/Field";
import { formLabelClass } from "../../../ui/formClasses";
import { Menu, MenuCheckItem, MenuItem, MenuSeparator } from "../../../ui/Menu";
import { SearchInput } from "../../../ui/SearchInput";
import { Select } from "../../../ui/Select";
import { TRANSACTION_TYPE_DISPLAY, TRANSACTION_TYPES } from "../transactionTypes";
import { ALL_ACCOUNTS, isFiltering, type JournalFilters, NO_FILTERS } from "./journalRows";

/**
 * The caller counts: shown and total are only displayed here, and only while a filter is set.
 */
interface TransactionFiltersProps {
  filters: JournalFilters;
  accounts: Account[];
  shown: number;
  total: number;
  onChange: (filters: JournalFilters) => void;
}

export function TransactionFilters(props: TransactionFiltersProps) {
  const { filters, accounts, shown, total, onChange } = props;
  const { t } = useTranslation();
  // Starts from the filters of the current render. Two calls in one handler would both start there
  // and the second would undo the first, so changes that belong together have to go into one call.
  const change = (changes: Partial<JournalFilters>) => onChange({ ...filters, ...changes });
  // The date inputs hand over their day as text, and an empty text once cleared, which goes into
  // the filters as it is. All accounts is an option with a value of its own, so the account filter
  // always holds a text.
  return (
    <Card className="p-4">
      <div className="grid grid-cols-2 gap-3 lg:grid-cols-[1fr_1fr_1.5fr_auto_auto]">
        <TypeFilter types={filters.types} onChange={(types) => change({ types })} />
        <Field label={t("transactions.filterAccount")}>
          <Select
            value={filters.accountId}
            onChange={(event) => change({ accountId: event.target.value })}
          >
            <option value={ALL_ACCOUNTS}>{t("transactions.allAccounts")}</option>
            {accounts.map(({ id, label }) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </Select>
        </Field>
        <Field label={t("transactions.filterSearch")} className="col-span-2 lg:col-span-1">
          <SearchInput
            value={filters.search}
            placeholder={t("transactions.searchPlaceholder")}
            onChange={(search) => change({ search })}
          />
        </Field>
        <Field label={t("transactions.filterFrom")}>
          <TextInput
            type="date"
            className="max-sm:px-2"
            value={filters.from}
            onChange={(event) => change({ from: event.target.value })}
          />
        </Field>
        <Field label={t("transactions.filterTo")}>
          <TextInput
            type="date"
            className="max-sm:px-2"
            value={filters.to}
            onChange={(event) => change({ to: event.target.value })}
          />
        </Field>
      </div>
      {isFiltering(filters) && (
        <p className="mt-2 flex flex-wrap items-center gap-x-3 text-sm text-muted">
          {t("transactions.filteredCount", { filtered: shown, total })}
          <Button
            variant="ghost"
            size="sm"
            className="text-brand"
            onClick={() => onChange(NO_FILTERS)}
          >
            {t("transactions.clearFilters")}
          </Button>
        </p>
      )}
    </Card>
  );
}

/**
 * The set is read-only on both sides: a change arrives as a new set, which React can tell from the
 * old one by identity.
 */
interface TypeFilterProps {
  types: ReadonlySet<TransactionType>;
  onChange: (types: ReadonlySet<TransactionType>) => void;
}

function TypeFilter({ types, onChange }: TypeFilterProps) {
  const { t } = useTranslation();
  // Builds the new selection from the list of known types, so its order is that of the menu and
  // not that of the clicks. With BUY chosen, ticking SELL gives BUY and SELL; unticking BUY then
  // leaves SELL. Unticking the last one gives the empty set, and with it all types again.
  const toggle = (type: TransactionType, isChosen: boolean) => {
    onChange(
      new Set(TRANSACTION_TYPES.filter((each) => (each === type ? isChosen : types.has(each)))),
    );
  };
  // The button shows the text for all types while the set is empty, and otherwise how many are
  // chosen. The entry that clears the choice appears only when there is one, and it leaves the
  // other filters alone.
  return (
    <div>
      <p className={formLabelClass}>{t("transactions.filterType")}</p>
      <Menu
        align="start"
        trigger={
          <Button
            className="w-full justify-between border-field bg-background px-3 font-normal max-sm:text-lg"
            data-testid="type-filter"
          >
            <span className="truncate">
              {types.size === 0
                ? t("transactions.allTypes")
                : t("transactions.typesSelected", { count: types.size })}
            </span>
            <ChevronDown aria-hidden size={16} className="shrink-0 text-muted" />
          </Button>
        }
      >
        {TRANSACTION_TYPES.map((type) => {
          // Renamed with a capital letter because JSX takes a lower-case name for an HTML tag.
          const { icon: Icon, color } = TRANSACTION_TYPE_DISPLAY[type];
          return (
            <MenuCheckItem
              key={type}
              checked={types.has(type)}
              onChange={(isChosen) => toggle(type, isChosen)}
            >
              <Icon aria-hidden size={16} className={color} />
              {t(`transactions.type.${type}`)}
            </MenuCheckItem>
          );
        })}
        {types.size > 0 && (
          <>
            <MenuSeparator />
            <MenuItem onSelect={() => onChange(new Set())}>{t("transactions.clearTypes")}</MenuItem>
          </>
        )}
      </Menu>
    </div>
  );
}
