/*
 * Draws a search box with a floating list of matches and hands the chosen row to the caller. Each
 * render merges two sources: rows the caller already has, filtered at once against the query, and
 * rows the search hook fetches after a pause. The hook's state holds the query, the open flag and
 * the highlighted index, so typing, arrow keys and pointer change that state and the next render
 * reads it back. Focus stays in the input while rows are browsed, which is why the keys are
 * handled there and the active row is only named by its id.
 */
import { Search, X } from "lucide-react";
import { Popover } from "radix-ui";
import { type KeyboardEvent, useEffect, useId, useRef } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { foldText } from "../../core/format/text";
import type { SearchResult, SearchRewrite } from "../../core/market/records";
import { isManualTicker } from "../../core/reference/tickerKinds";
import { LAYERS, useAppContainer } from "../container";
import { useFieldControl } from "../Field";
import { formInputClass } from "../formClasses";
import { IconButton } from "../IconButton";
import { RichText } from "../RichText";
import { Spinner } from "../Spinner";
import { MarketFlag } from "./MarketFlag";
import { StockSearchNoResults, searchTextTags } from "./StockSearchNoResults";
import { isSearchable, useStockSearch } from "./useStockSearch";

interface StockSearchProps {
  onSelect: (result: SearchResult) => void;
  /**
   * Also names the input for assistive technology when no field does, and always names the list.
   */
  placeholder?: string | undefined;
  /** What is searched at once, before the user types anything. */
  initialQuery?: string | undefined;
  /**
   * Milliseconds without a change of the query before a request goes out. A new value restarts a
   * search that is waiting.
   */
  debounceMs?: number | undefined;
  autoFocus?: boolean | undefined;
  /** Lists the markets whose shares a PEA may hold first. */
  preferPEA?: boolean | undefined;
  /** Offered before what the market knows, and before anything is typed. */
  held?: { heading: string; rows: readonly SearchResult[] } | undefined;
}

/**
 * Keeps the caller's rows in which at least one of ticker, name, ISIN or industry contains the
 * query, both sides folded the same way. A missing ISIN or industry counts as empty text. When the
 * folded query is itself empty every row matches, which is how the whole held list is offered
 * before typing.
 */
function findHeld(rows: readonly SearchResult[], query: string): SearchResult[] {
  const typed = foldText(query);
  return rows.filter(({ ticker, nom, isin = "", industry }) =>
    [ticker, nom, isin, industry ?? ""].some((text) => foldText(text).includes(typed)),
  );
}

/** Finds a listed instrument, a metal or a crypto asset by ticker, name or ISIN. */
export function StockSearch({
  onSelect,
  placeholder,
  initialQuery = "",
  debounceMs = 300,
  autoFocus = false,
  preferPEA = false,
  held,
}: StockSearchProps) {
  const { t } = useTranslation();
  const search = useStockSearch({ initialQuery, debounceMs, preferPEA });
  // The highlighted index counts over the merged rows below, held ones first, although the hook
  // that stores it knows only the rows it fetched.
  const { query, searching, error, highlighted } = search;
  const heldRows = held ? findHeld(held.rows, query) : [];
  // A ticker in both sources is listed once, as the held row. Held A and B with found B and C give
  // A, B, C, and the found part then starts at index 2, which is heldRows.length.
  const heldTickers = new Set(heldRows.map(({ ticker }) => ticker));
  const rows = [...heldRows, ...search.rows.filter(({ ticker }) => !heldTickers.has(ticker))];
  const container = useAppContainer();
  // If this carries an id, the input gets no aria-label of its own; otherwise the hint names it.
  const field = useFieldControl();
  // Id of the listbox and prefix of the row ids. The input's aria attributes and the scrolling in
  // highlight both rely on it.
  const listId = useId();
  const box = useRef<HTMLDivElement>(null);
  const input = useRef<HTMLInputElement>(null);
  const panel = useRef<HTMLDivElement>(null);

  const hint = placeholder ?? t("discovery.stockSearch.placeholder");
  // Waits for the search to end, so the advice doesn't flash up while an answer may still come. A
  // query too short to search never counts as a failed one.
  const foundNothing = !error && rows.length === 0 && isSearchable(query) && !searching;
  // An open flag alone isn't enough: with no rows, error or advice the panel would be an empty
  // frame, as during a first search.
  const isShown = search.open && (rows.length > 0 || error !== null || foundNothing);
  const rowId = (index: number) => `${listId}-${index}`;

  useEffect(() => {
    if (autoFocus) input.current?.focus();
  }, [autoFocus]);

  // The caller gets the row before the search is emptied. Giving up focus means that the next
  // focus runs onFocus again, which can reopen the held list.
  const select = (row: SearchResult) => {
    onSelect(row);
    search.reset();
    input.current?.blur();
  };

  // For the arrow keys, which can move to a row outside the visible part of the list. Pointing
  // with the mouse sets the index without this scrolling, as that row is already in sight.
  const highlight = (index: number) => {
    search.update({ highlighted: index });
    document.getElementById(rowId(index))?.scrollIntoView?.({ block: "nearest" });
  };

  const handleKey = (event: KeyboardEvent) => {
    // Arrow keys act only on rows in sight; with a closed list they keep their usual effect in the
    // input.
    const hasRows = isShown && rows.length > 0;
    // Enter is taken over here so that it doesn't also submit a surrounding form. With rows in
    // sight it chooses one; with none, a searchable query reopens the panel, for instance after
    // Escape closed it and left the rows in place.
    if (event.key === "Enter" && (hasRows || isSearchable(query))) {
      event.preventDefault();
      const row = rows[highlighted];
      if (!hasRows) search.update({ open: true });
      // While a newer search runs, the rows still answer what was typed before.
      else if (row && (!searching || highlighted < heldRows.length)) select(row);
    } else if (hasRows && event.key === "ArrowDown") {
      event.preventDefault();
      // Stops at the ends instead of wrapping: with five rows, index 4 stays 4, and ArrowUp at 0
      // stays 0.
      highlight(Math.min(highlighted + 1, rows.length - 1));
    } else if (hasRows && event.key === "ArrowUp") {
      event.preventDefault();
      highlight(Math.max(highlighted - 1, 0));
    } else if (isShown && event.key === "Tab" && !event.shiftKey) {
      // The list lies elsewhere in the document: without this its help can't be reached.
      const help = panel.current?.querySelector("summary");
      // Only the advice for an empty result holds a summary. Without one, Tab keeps its normal
      // course.
      if (help) event.preventDefault();
      help?.focus();
    }
  };

  return (
    <Popover.Root open={isShown} onOpenChange={(open) => search.update({ open })}>
      <Popover.Anchor asChild>
        <div ref={box} className="relative">
          <Search
            aria-hidden
            size={16}
            className="pointer-events-none absolute top-1/2 left-3 -translate-y-1/2 text-muted"
          />
          <input
            {...field}
            ref={input}
            type="text"
            role="combobox"
            aria-label={field.id ? undefined : hint}
            aria-autocomplete="list"
            aria-expanded={isShown}
            aria-controls={listId}
            aria-activedescendant={isShown && rows.length > 0 ? rowId(highlighted) : undefined}
            autoComplete="off"
            autoCorrect="off"
            spellCheck={false}
            placeholder={hint}
            value={query}
            onChange={(event) => {
              search.setQuery(event.target.value);
              // Held rows are filtered without a request, so the panel can open on the first
              // keystroke. The highlight returns to the top because the filter may have removed
              // the row it was on. Without held rows the hook opens the panel when its answer
              // arrives.
              if (held) search.update({ open: true, highlighted: 0 });
            }}
            onFocus={() => rows.length > 0 && search.update({ open: true })}
            onKeyDown={handleKey}
            className={mergeClassNames(formInputClass, "pr-11 pl-9")}
          />
          <span className="absolute inset-y-0 right-0 flex w-10 items-center justify-center max-sm:w-11">
            {searching ? (
              <Spinner size="sm" />
            ) : (
              query && (
                <IconButton
                  label={t("discovery.stockSearch.clear")}
                  onClick={() => {
                    // The button vanishes once the query is empty, so the focus it had is moved to
                    // the input rather than lost.
                    search.reset();
                    input.current?.focus();
                  }}
                >
                  <X aria-hidden size={16} />
                </IconButton>
              )
            )}
          </span>
        </div>
      </Popover.Anchor>
      {error && !isShown && <SearchError message={error} />}
      <Popover.Portal container={container}>
        <Popover.Content
          ref={panel}
          role="presentation"
          align="start"
          sideOffset={4}
          collisionPadding={8}
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          onEscapeKeyDown={() => input.current?.focus()}
          onInteractOutside={(event) => {
            // The input lies outside the panel's content, so a click in it would count as an
            // outside interaction and close the list.
            if (box.current?.contains(event.target as Node)) event.preventDefault();
          }}
          className={mergeClassNames(
            "max-h-[min(26rem,var(--radix-popper-available-height))] w-(--radix-popper-anchor-width) min-w-[min(20rem,calc(100vw-16px))] overflow-y-auto overscroll-contain rounded-xl border border-border bg-card p-1 text-base text-text shadow-xl outline-none",
            LAYERS.floating,
          )}
        >
          {error && <SearchError message={error} />}
          {search.rows.length > 0 && <Rewrites rewrites={search.rewrites} />}
          {foundNothing && <StockSearchNoResults query={query} />}
          {held && heldRows.length > 0 && (
            <p className="px-3 py-2 text-xs font-medium text-muted">{held.heading}</p>
          )}
          <div id={listId} role="listbox" aria-label={hint}>
            {rows.map((row, index) => (
              <ResultRow
                key={`${row.ticker} ${row.industry}`}
                id={rowId(index)}
                row={row}
                highlighted={index === highlighted}
                isFirstOfMarket={index > 0 && index === heldRows.length}
                onPoint={() => search.update({ highlighted: index })}
                onChoose={() => select(row)}
              />
            ))}
          </div>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}

/**
 * Appears inside the panel when that is shown and under the input otherwise. A failed search
 * doesn't open the panel, so an error may have no other place.
 */
function SearchError({ message }: { message: string }) {
  return (
    <p role="alert" className="p-2 text-sm text-loss">
      ❌ {message}
    </p>
  );
}

/**
 * Translation keys by the reason a rewrite carries. A reason without an entry is passed over
 * silently, so a new one needs a line here to be seen.
 */
const REWRITE_TEXTS: Record<string, string> = {
  bloomberg_to_yahoo: "discovery.stockSearch.rewrite.bloomberg",
  numeric_ticker_fallback: "discovery.stockSearch.rewrite.numericFallback",
};

/** Says under which other ticker the rows were found. */
function Rewrites({ rewrites }: { rewrites: SearchRewrite[] }) {
  return rewrites.map(({ reason, from, to }) => {
    const text = REWRITE_TEXTS[reason];
    return (
      text && (
        <p key={`${reason} ${to}`} className="p-2 text-sm text-muted">
          <RichText i18nKey={text} values={{ from, to }} tags={searchTextTags} />
        </p>
      )
    );
  });
}

/**
 * A row keeps no state: the parent decides which one is highlighted and gets pointer movement and
 * clicks back through the callbacks.
 */
interface ResultRowProps {
  /**
   * Must equal the id the input names as its active descendant, or the highlighted row isn't
   * announced.
   */
  id: string;
  row: SearchResult;
  highlighted: boolean;
  /**
   * Draws the line between held and found rows. Never set for index 0, since nothing stands above
   * it to be divided from.
   */
  isFirstOfMarket: boolean;
  onPoint: () => void;
  onChoose: () => void;
}

function ResultRow(props: ResultRowProps) {
  const { id, row, highlighted, isFirstOfMarket, onPoint, onChoose } = props;
  const { t } = useTranslation();
  // Looked up in upper case, so "etf" uses the key ending in ETF. A type without a translation is
  // shown as it came.
  const { type } = row;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search box keeps the focus and handles the keys
    // biome-ignore lint/a11y/useFocusableInteractive: the search box names the active row
    <div
      id={id}
      role="option"
      aria-selected={highlighted}
      onMouseMove={onPoint}
      onClick={onChoose}
      className={mergeClassNames(
        "min-h-11 cursor-pointer rounded-lg px-3 py-2 aria-selected:bg-raised",
        isFirstOfMarket && "rounded-t-none border-t border-border",
      )}
    >
      <p className="flex items-baseline gap-2">
        {!isManualTicker(row.ticker) && (
          <span className="shrink-0 font-semibold">{row.ticker}</span>
        )}
        <span className="min-w-0 truncate">{row.nom}</span>
      </p>
      <p className="mt-1 flex items-center gap-2 text-xs text-muted">
        <MarketFlag exchange={row.exchange} ticker={row.ticker} />
        {type && (
          <span className="shrink-0">
            {t(`common.instrumentType.${type.toUpperCase()}`, { defaultValue: type })}
          </span>
        )}
        {row.industry && <span className="min-w-0 truncate">{row.industry}</span>}
      </p>
    </div>
  );
}
