/*
 * Draws the inputs and the result cards of a projection: sliders with notes below them, cards for
 * key figures, and an editor for one-off events. The inputs are controlled: values come in through
 * props and each change goes back through onChange. Both sliders share the same strip for their
 * notes, and amounts travel in EUR while the user sees and types the display currency. The one
 * piece of state kept here is the text of an event's amount while it is being typed.
 */
import { Info, Plus, Trash2 } from "lucide-react";
import { Children, type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatNumber } from "../../../core/format/numbers";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { CURRENCY_SYMBOLS } from "../../../core/reference/currencies";
import { eurToDisplay } from "../../../core/valuation/displayCurrency";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { AmountInput } from "../../../ui/AmountInput";
import { AutoFitText } from "../../../ui/AutoFitText";
import { Button } from "../../../ui/Button";
import { ClampedNumberInput } from "../../../ui/ClampedNumberInput";
import { TextInput } from "../../../ui/Field";
import { IconButton } from "../../../ui/IconButton";
import { SliderField, type SliderFieldProps } from "../../../ui/SliderField";
import { TypedSliderField } from "../../../ui/TypedSliderField";
import type { OneOffEvent } from "../scenariosStore";
import { PROJECTION_WINDOW_YEARS } from "./state";

/**
 * Both are optional and come out in the strip below the slider; with neither, the strip isn't
 * drawn.
 */
interface SliderNotes {
  hint?: ReactNode;
  action?: ReactNode;
}

/**
 * Callers can't pass children, because UnderSlider fills that slot. typedField is closed to them
 * too: AmountSlider gets its typing from another component.
 */
interface AssumptionSliderProps
  extends Omit<SliderFieldProps, "typedField" | "children">,
    SliderNotes {}

/**
 * hint and action are taken out before the rest is spread, so SliderField gets its own props
 * alone.
 */
export function AssumptionSlider({ hint, action, ...slider }: AssumptionSliderProps) {
  return (
    <SliderField {...slider}>
      <UnderSlider hint={hint} action={action} />
    </SliderField>
  );
}

/**
 * displayValue is left out because AmountSlider works it out from value. value and onChange stay
 * in EUR, whatever currency is on screen.
 */
interface AmountSliderProps extends Omit<AssumptionSliderProps, "displayValue"> {
  /** What the amount is paid for: "/month". */
  per?: string;
}

/** An amount in EUR. On a slider of two millions one pixel is worth thousands, so it can be typed too. */
export function AmountSlider({ hint, action, per = "", onChange, ...slider }: AmountSliderProps) {
  const { devise } = useDisplayCurrency();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // What one euro is worth in the display currency. Both directions use this one factor,
  // multiplied on the way out and divided on the way back: at 1.25, 1,000 EUR reads as 1,250, and
  // a typed 1,250 comes back as 1,000.
  const perEur = eurToDisplay(1, devise, fxRates);
  // A currency with no symbol in the table is shown by its code, so XYZ paid monthly gives
  // "XYZ/month".
  const unit = (CURRENCY_SYMBOLS[devise] ?? devise) + per;
  const toText = (amountEur: number) => formatNumber(amountEur * perEur, 0);
  return (
    <TypedSliderField
      {...slider}
      displayValue={`${toText(slider.value)} ${unit}`}
      unit={unit}
      toText={toText}
      fromText={(text) => {
        const amount = parseAmount(text);
        // null has to be passed on as it is: divided by perEur it would become 0, and unreadable
        // text would count as an amount.
        return amount === null ? null : amount / perEur;
      }}
      onChange={(amountEur) => {
        // Keeps NaN and infinities from the caller. With a factor of 0, for example, dividing a
        // typed amount gives one or the other.
        if (Number.isFinite(amountEur)) onChange(amountEur);
      }}
    >
      <UnderSlider hint={hint} action={action} />
    </TypedSliderField>
  );
}

/**
 * With neither note it returns null, so a bare slider has no empty strip under it. The hint takes
 * the free width, and the action wraps below it when the two don't fit side by side.
 */
function UnderSlider({ hint, action }: SliderNotes) {
  if (!hint && !action) return null;
  return (
    <div className="flex flex-wrap items-start justify-between gap-x-3 gap-y-1 text-sm text-muted">
      {hint && (
        <p className="min-w-0 flex-1 basis-60">
          <Info aria-hidden size={13} className="mr-1.5 inline-block align-[-0.125em]" />
          {hint}
        </p>
      )}
      {action}
    </div>
  );
}

/**
 * Where the assumptions stand below the results, the answer to the question stays in sight while
 * one of them changes. Screen readers have it from the results.
 */
export function AnswerInSight({ label, value }: Pick<ProjectionKpiCardProps, "label" | "value">) {
  // The negative order moves it ahead of its siblings wherever it stands in the markup, which
  // works only inside a flex or grid parent. From the xl breakpoint up, and in print, it is
  // hidden.
  return (
    <p
      aria-hidden
      data-testid="projection-answer"
      className="sticky top-0 z-10 order-[-1]! flex items-baseline justify-between gap-3 rounded-xl border border-border bg-raised px-4 py-2 xl:hidden print:hidden"
    >
      <span className="text-sm text-muted">{label}</span>
      <b className="text-right text-lg font-semibold tabular-nums">{value}</b>
    </p>
  );
}

/**
 * Each tone is a pair read by position: first the classes of the frame, then those of the figure.
 * "as const" keeps them as fixed pairs and makes the keys the list of tones a card accepts.
 */
const TONES = {
  neutral: ["border-border bg-raised", "text-text"],
  positive: ["border-gain/40 bg-gain-tint", "text-gain"],
  warning: ["border-warning/40 bg-warning-tint", "text-warning"],
} as const;

interface ProjectionKpiCardProps {
  label: ReactNode;
  value: ReactNode;
  sublabel?: ReactNode;
  /**
   * With undefined allowed, a caller can hand on a tone it may not have; the default parameter
   * then makes it neutral.
   */
  tone?: keyof typeof TONES | undefined;
  testId?: string | undefined;
}

export function ProjectionKpiCard({
  label,
  value,
  sublabel,
  tone = "neutral",
  testId,
}: ProjectionKpiCardProps) {
  const [frame, text] = TONES[tone];
  return (
    <div data-testid={testId} className={mergeClassNames("rounded-xl border p-4", frame)}>
      <p className="text-xs font-medium text-muted uppercase">{label}</p>
      <AutoFitText className={mergeClassNames("mt-1 text-xl font-semibold tabular-nums", text)}>
        {value}
      </AutoFitText>
      {sublabel && <p className="mt-1 text-sm text-muted">{sublabel}</p>}
    </div>
  );
}

/** By their number: as many as fit in one row, else in pairs, where the odd one takes a whole row. */
const ROW_COLUMNS: Record<number, string> = {
  3: "*:last:col-span-2 @lg:grid-cols-3 @lg:*:last:col-span-1",
  4: "@2xl:grid-cols-4",
};

interface ProjectionKpiRowProps {
  children: ReactNode;
  testId?: string;
}

export function ProjectionKpiRow({ children, testId }: ProjectionKpiRowProps) {
  // toArray drops null, undefined and booleans, so a card left out by a condition isn't counted:
  // four slots, one of them false, give 3 and the three-column layout. A fragment counts as one
  // child, whatever it holds. Counts without an entry in ROW_COLUMNS keep the two columns.
  const count = Children.toArray(children).length;
  return (
    <div data-testid={testId} className="@container">
      <div className={mergeClassNames("grid grid-cols-2 gap-3", ROW_COLUMNS[count])}>
        {children}
      </div>
    </div>
  );
}

interface OneOffEventsEditorProps {
  evenements: readonly OneOffEvent[];
  onChange: (events: OneOffEvent[]) => void;
}

/**
 * The list belongs to the caller, and each edit hands back a new array. Years are whole numbers
 * from 0 to PROJECTION_WINDOW_YEARS - 1, so 3.7 is stored as 3. A new event starts in year 1 as
 * 10,000 going out, with an empty label.
 */
export function OneOffEventsEditor({ evenements, onChange }: OneOffEventsEditorProps) {
  const { t } = useTranslation();
  // Events are told apart by their place in the list alone. The one at index is copied with its
  // changes, and the others are passed on as the same objects.
  const change = (index: number, changes: Partial<OneOffEvent>) =>
    onChange(evenements.map((event, at) => (at === index ? { ...event, ...changes } : event)));
  return (
    <div className="space-y-3">
      {evenements.length === 0 && (
        <p className="text-sm text-muted">{t("projection.events.empty")}</p>
      )}
      {evenements.map((event, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: an event has nothing else to be known by
          key={index}
          className="grid grid-cols-[auto_5rem_auto_1fr_auto] items-center gap-2"
        >
          <span className="text-sm text-muted">{t("projection.events.inYear")}</span>
          <ClampedNumberInput
            aria-label={t("projection.events.years")}
            value={event.annee}
            min={0}
            max={PROJECTION_WINDOW_YEARS - 1}
            onChange={(annee) => change(index, { annee: Math.floor(annee) })}
          />
          <span className="text-sm text-muted">{t("projection.events.years")}</span>
          <EventAmount amount={event.montant} onChange={(montant) => change(index, { montant })} />
          <IconButton
            label={t("projection.events.deleteAria")}
            onClick={() => onChange(evenements.filter((_, at) => at !== index))}
          >
            <Trash2 aria-hidden size={18} />
          </IconButton>
          <TextInput
            className="col-span-5"
            aria-label={t("projection.events.labelPlaceholder")}
            placeholder={t("projection.events.labelPlaceholder")}
            value={event.label}
            onChange={({ target }) => change(index, { label: target.value })}
          />
        </div>
      ))}
      <Button
        size="sm"
        onClick={() => onChange([...evenements, { annee: 1, montant: -10_000, label: "" }])}
      >
        <Plus aria-hidden size={16} />
        {t("projection.events.add")}
      </Button>
      <p className="text-sm text-muted">
        {t("projection.events.footerPrefix")} <b>{t("projection.events.negative")}</b>{" "}
        {t("projection.events.footerMiddle")} <b>{t("projection.events.positive")}</b>{" "}
        {t("projection.events.footerSuffix")}
      </p>
    </div>
  );
}

/** Keeps what is typed while it is typed: "-" isn't an amount yet, and must not become one. */
function EventAmount({ amount, onChange }: { amount: number; onChange: (amount: number) => void }) {
  const { t } = useTranslation();
  // null shows the stored amount; a string takes its place while the user types. Leaving the field
  // sets it back to null if the text is blank or readable, so the amount then appears as
  // amountToText writes it.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <AmountInput
      aria-label={t("projection.events.amountAria")}
      placeholder={t("projection.events.amountPlaceholder")}
      value={typed ?? amountToText(amount)}
      onChange={(text) => {
        setTyped(text);
        // An emptied field counts as 0 at once, while unreadable text gives null and leaves the
        // stored amount alone. Typing "-500" reports nothing for "-", then -5, -50 and -500.
        const read = text.trim() === "" ? 0 : parseAmount(text);
        if (read !== null) onChange(read);
      }}
      // An unreadable text stays, marked, for the user to correct.
      onBlur={() =>
        typed !== null && (!typed.trim() || parseAmount(typed) !== null) && setTyped(null)
      }
    />
  );
}
