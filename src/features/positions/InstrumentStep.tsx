/*
 * Draws the first step of adding a holding, in one of three states: a search, a card for the
 * instrument found, or fields to type it by hand. The components keep no form state of their own:
 * they receive the form and report choices through callbacks, and the parent decides which of them
 * is on screen. Changes are sent as partial forms, so a field passes on just what it alters. Texts
 * come from translation keys, some of them put together from a common prefix and a suffix.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Envelope } from "../../core/accounts/records";
import type { SearchResult } from "../../core/market/records";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { InstrumentType } from "../../core/portfolio/records";
import { CURRENCY_CODES } from "../../core/reference/currencies";
import type { Sector } from "../../core/reference/sectors";
import { stripLeadingEmoji } from "../../core/reference/sectors";
import { Button } from "../../ui/Button";
import { Field, TextInput } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { SegmentedSwitch } from "../../ui/SegmentedSwitch";
import { Select } from "../../ui/Select";
import { Spinner } from "../../ui/Spinner";
import { StockSearch } from "../../ui/search/StockSearch";
import {
  ADD_POSITION_EXCHANGES,
  type AddPositionForm,
  tickerChange,
  typeChange,
} from "./addPositionForm";

const TEXTS = "addPosition";

/**
 * A button without a type submits the form it stands in, so the type is needed for a link that
 * only switches the view.
 */
export function LinkButton({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="-my-0.5 py-0.5 font-medium text-brand hover:underline"
    >
      {children}
    </button>
  );
}

interface AddPositionSearchProps {
  isMetal: boolean;
  preferPEA: boolean;
  /**
   * Adds a status line under the search, which stays usable: another result can be picked while
   * the first is being looked up.
   */
  isResolving: boolean;
  /**
   * Receives the result as the search gives it; completing it is the caller's work.
   */
  onSelect: (result: SearchResult) => void;
  onManual: () => void;
}

export function AddPositionSearch(props: AddPositionSearchProps) {
  const { isMetal, preferPEA, isResolving, onSelect, onManual } = props;
  const { t } = useTranslation();
  // Ends the translation keys: for metals "searchHint" becomes "searchHintMetal". Both forms of
  // the placeholder and of the hint must therefore exist in the translations.
  const kind = isMetal ? "Metal" : "";
  return (
    <>
      <div>
        <StockSearch
          autoFocus
          preferPEA={preferPEA}
          onSelect={onSelect}
          placeholder={t(`${TEXTS}.searchPlaceholder${kind}`)}
        />
        <p className="mt-1 text-xs text-muted">{t(`${TEXTS}.searchHint${kind}`)}</p>
      </div>
      {isResolving && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner size="sm" />
          {t(`${TEXTS}.searchLoading`)}
        </p>
      )}
      <div className="rounded-lg bg-raised p-4 text-sm">
        <p className="font-medium">{t(`${TEXTS}.howItWorks`)}</p>
        <p className="mt-1 text-muted">{t(`${TEXTS}.howItWorksDesc`)}</p>
        <p className="mt-2 text-muted">
          {t(`${TEXTS}.edgeCasePrefix`)}{" "}
          <LinkButton onClick={onManual}>{t(`${TEXTS}.manualLink`)}</LinkButton>.
        </p>
      </div>
    </>
  );
}

/**
 * Types that have no entry here, such as ACTION, fall back to "assetAction" where the card reads
 * this table. A new type would be shown as a share until it is added.
 */
const ASSET_TEXTS: Record<string, string> = {
  METAL: "assetMetal",
  CRYPTO: "assetCrypto",
  ETF: "assetEtf",
};

/**
 * In each row: the flag in the form, its emoji, the translation key and the tone of the notice.
 * The order is that of the screen. The const assertion keeps the exact strings, which lets
 * TypeScript check the flag names and the tones.
 */
const FLAG_TEXTS = [
  ["isWarrant", "🚨", "flagWarrant", "error"],
  ["isReit", "🏠", "flagReit", "info"],
  ["isAdr", "🌍", "flagAdr", "warning"],
  ["isPreferred", "📜", "flagPreferred", "info"],
] as const;

interface IdentifiedInstrumentCardProps {
  form: AddPositionForm;
  sector: Sector;
  /**
   * Despite its name it carries no new value: it asks to replace the instrument, and the dialog
   * answers by going back to the search.
   */
  onChange: () => void;
}

/**
 * Shows what was found, for reading only. A missing ISIN is left out along with its separator,
 * while a missing exchange is shown as a dash so that the grid keeps its four cells.
 */
export function IdentifiedInstrumentCard({
  form,
  sector,
  onChange,
}: IdentifiedInstrumentCardProps) {
  const { t } = useTranslation();
  const { type, ticker, nom, isin, devise, bourse, flags } = form;
  // Pairs of a translation key and a value. The key also serves as React key, so it can't appear
  // twice. The sector's emoji is written separately and stripped from the label, which would
  // otherwise show it twice when it begins with it.
  const facts = [
    ["fieldType", t(`${TEXTS}.${ASSET_TEXTS[type] ?? "assetAction"}`)],
    ["fieldDevise", devise],
    ["fieldBourse", bourse || "—"],
    ["fieldSecteur", `${sector.emoji} ${stripLeadingEmoji(sector.label)}`],
  ];
  // Metals and cryptocurrencies are expected to have no exchange, so for them the dash is enough.
  // A share or an ETF with an empty exchange gets the warning as well.
  const isExchangeUnknown = !bourse && type !== "METAL" && type !== "CRYPTO";
  return (
    <>
      <section
        aria-label={t(`${TEXTS}.identifiedTitle`)}
        className="rounded-lg border border-gain/40 bg-gain-tint p-4"
      >
        <div className="flex items-start justify-between gap-3">
          <div className="min-w-0">
            <p className="font-semibold">{nom}</p>
            <p className="font-mono text-sm text-muted">
              {ticker}
              {isin && ` · ISIN ${isin}`}
            </p>
          </div>
          <Button
            type="button"
            size="sm"
            title={t(`${TEXTS}.changeTitleTooltip`)}
            onClick={onChange}
          >
            {t(`${TEXTS}.changeBtn`)}
          </Button>
        </div>
        <dl className="mt-3 grid grid-cols-2 gap-2 text-sm sm:grid-cols-4">
          {facts.map(([key, value]) => (
            <div key={key}>
              <dt className="text-muted">{t(`${TEXTS}.${key}`)}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </section>
      {isExchangeUnknown && <Notice tone="warning">{t(`${TEXTS}.unknownExchangeWarning`)}</Notice>}
      <InstrumentFlagNotices flags={flags} />
    </>
  );
}

function InstrumentFlagNotices({ flags }: Pick<AddPositionForm, "flags">) {
  const { t } = useTranslation();
  // One notice for each flag that is set, so several can stack. A flag that isn't set gives a
  // falsy value, for which React draws nothing.
  return FLAG_TEXTS.map(
    ([flag, emoji, key, tone]) =>
      flags[flag] && (
        <Notice key={flag} tone={tone} withoutIcon>
          {emoji} {t(`${TEXTS}.${key}`)}
        </Notice>
      ),
  );
}

interface ManualInstrumentFieldsProps {
  form: AddPositionForm;
  /**
   * Takes only the fields that change; the dialog merges them into its current form and clears its
   * error.
   */
  change: (changes: Partial<AddPositionForm>) => void;
  compte: Envelope;
  sectors: readonly Sector[];
}

/**
 * The ticker and the type go through helpers that return the changes to make, as one choice may
 * affect other fields; the ticker's helper also needs the envelope. The name, the currency, the
 * exchange and the sector are written as they are. Currency and exchange can be chosen for a CTO
 * alone; for other envelopes the form keeps the values it has. The switch offers shares and ETFs,
 * so metals and cryptocurrencies can't be chosen here.
 */
export function ManualInstrumentFields(props: ManualInstrumentFieldsProps) {
  const { form, change, compte, sectors } = props;
  const { t } = useTranslation();
  // Selecting the count instead of the list means that renaming a sector in the store doesn't
  // render this component through this line. The hint about custom sectors appears from one
  // upwards.
  const customCount = useStore(portfolioStore, (state) => state.customSectors.length);
  return (
    <>
      <Notice tone="warning" withoutIcon>
        {t(`${TEXTS}.manualBanner`)}
      </Notice>
      <SegmentedSwitch<InstrumentType>
        label={t(`${TEXTS}.assetTypeLabel`)}
        value={form.type}
        onChange={(type) => change(typeChange(form, type))}
        options={[
          { value: "ACTION", label: t(`${TEXTS}.assetAction`) },
          { value: "ETF", label: t(`${TEXTS}.assetEtf`) },
        ]}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label={t(`${TEXTS}.tickerLabel`)} required>
          <TextInput
            value={form.ticker}
            placeholder="NXE.TO"
            autoComplete="off"
            autoFocus
            onChange={(event) => change(tickerChange(event.target.value, compte))}
          />
        </Field>
        <Field label={t(`${TEXTS}.nameLabel`)} required>
          <TextInput
            value={form.nom}
            placeholder="NexGen Energy"
            onChange={(event) => change({ nom: event.target.value })}
          />
        </Field>
        {compte === "CTO" && (
          <>
            <Field label={t(`${TEXTS}.fieldDevise`)} required>
              <Select
                value={form.devise}
                onChange={(event) => change({ devise: event.target.value })}
              >
                {CURRENCY_CODES.map((code) => (
                  <option key={code}>{code}</option>
                ))}
              </Select>
            </Field>
            <Field label={t(`${TEXTS}.bourseOptional`)}>
              <Select
                value={form.bourse}
                onChange={(event) => change({ bourse: event.target.value })}
              >
                <option value="">—</option>
                {ADD_POSITION_EXCHANGES.map((code) => (
                  <option key={code}>{code}</option>
                ))}
              </Select>
            </Field>
          </>
        )}
      </div>
      <Field
        label={t(`${TEXTS}.fieldSecteur`)}
        required
        hint={customCount > 0 && t(`${TEXTS}.sectorHint`, { count: customCount })}
      >
        <Select value={form.secteur} onChange={(event) => change({ secteur: event.target.value })}>
          {sectors.map(({ id, label }) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Select>
      </Field>
    </>
  );
}
