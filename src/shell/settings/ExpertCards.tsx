/*
 * Two settings cards, one for tax rates and one for the depth of the analysis history, built on a
 * shared number field. Reading goes from the stored record through resolveExpertSettings, which
 * fills in defaults. Writing goes through writeExpertSettings, which resolves the record again at
 * that moment, applies the change and stores what differs from the defaults. The field keeps the
 * typed text to itself and reports numbers to its card, so a setting changes while the user is
 * still typing.
 */
import { type KeyboardEvent, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import {
  changedExpertSettings,
  DEFAULT_HISTORY_SETTINGS,
  resolveExpertSettings,
} from "../../core/settings/expert";
import type { ExpertSettings } from "../../core/settings/records";
import { clamp } from "../../core/storage/storedValues";
import { fiscalRatesOf } from "../../core/tax/fiscalRates";
import { rateTexts } from "../../core/tax/useFiscalRates";
import { Card, CardContent, CardHeader, CardTitle } from "../../ui/Card";
import { Field, TextInput } from "../../ui/Field";
import { RichText } from "../../ui/RichText";

/**
 * The selector returns the record as stored and the resolving is memoised on it, so the same
 * object comes back until the record itself changes.
 */
function useExpertSettings(): ExpertSettings {
  const stored = useStore(portfolioStore, (state) => state.settings.expertSettings);
  return useMemo(() => resolveExpertSettings(stored), [stored]);
}

/**
 * Takes a function and not a value, because the change has to be applied to the settings that
 * keepSettings hands over, which may be newer than those on screen, for instance when they were
 * still loading. The merge is shallow: a group in the result replaces the old group whole, so
 * callers must spread the current group into theirs.
 */
function writeExpertSettings(change: (current: ExpertSettings) => Partial<ExpertSettings>): void {
  void keepSettings(({ expertSettings }) => {
    const current = resolveExpertSettings(expertSettings);
    // Resolved first and reduced again afterwards: a value set back to its default leaves the
    // record, and a default that changes later reaches a user who never touched it.
    return { expertSettings: changedExpertSettings({ ...current, ...change(current) }) };
  });
}

interface NumberSettingProps {
  id?: string;
  value: number;
  min: number;
  max: number;
  /** A step of 1 keeps whole numbers. */
  step: number;
  /**
   * Called during typing, not on leaving the field, and just when the value differs from the last
   * one reported.
   */
  onChange: (value: number) => void;
  className?: string;
  "aria-describedby"?: string;
}

/** Keeps the text as typed; the setting follows whenever that text is a value within the bounds. */
function NumberSetting({ value, min, max, step, onChange, ...native }: NumberSettingProps) {
  // Undefined unless an edit is under way. Then `text` is what was typed, `before` the value when
  // the edit began and `kept` the last value reported. While it is set, the text and the steps
  // come from here and not from the `value` prop.
  const [edit, setEdit] = useState<{ text: string; before: number; kept: number }>();
  const { text, before, kept } = edit ?? { text: amountToText(value), before: value, kept: value };

  // Gives undefined for text that is no number as well as for a number out of bounds; the caller
  // treats both alike. Rounding comes first, so with a range of 1 to 10 a typed 10.4 counts as 10
  // and is accepted.
  const read = (typed: string): number | undefined => {
    const number = parseAmount(typed);
    if (number === null) return undefined;
    const rounded = step === 1 ? Math.round(number) : number;
    return rounded >= min && rounded <= max ? rounded : undefined;
  };
  // Typing 61 over 17.2 with a maximum of 60 reports 6 at the first key, then reports 17.2 again
  // at the second, because 61 is refused and `before` has not moved.
  const type = (typed: string) => {
    // The 6 on the way to a refused 61 was never meant: what held before holds again.
    const next = read(typed) ?? before;
    // Avoids a write when the text changes but the number does not, as from "18,7" to "18,70".
    if (next !== kept) onChange(next);
    setEdit({ text: typed, before, kept: next });
  };
  const stepOnArrows = (event: KeyboardEvent) => {
    // Other keys give undefined and pass through untouched, so ordinary typing is not affected.
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction) return;
    // Keeps the caret where it is; in a text field the browser would move it to the start or the
    // end.
    event.preventDefault();
    // Steps from `kept`, so after a refused text the step starts at the value that holds. Rounding
    // to one decimal removes residues such as 0.30000000000000004, and clamping stops at the
    // bounds. The result goes through `type` like a typed text, which reports it and updates the
    // display together.
    type(amountToText(clamp(Number((kept + direction * step).toFixed(1)), min, max)));
  };

  // A text input with the role and values of a spin button, so a decimal comma can be typed.
  // Leaving the field drops the edit, and the text is then written anew from the setting: a
  // refused "61" turns back into "17,2".
  return (
    <TextInput
      {...native}
      role="spinbutton"
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={kept}
      inputMode={step === 1 ? "numeric" : "decimal"}
      autoComplete="off"
      value={text}
      onChange={(event) => type(event.target.value)}
      onKeyDown={stepOnArrows}
      onBlur={() => setEdit(undefined)}
    />
  );
}

/**
 * Common to both rates. The step of 0.1 applies to the arrow keys alone; a typed 18,75 keeps its
 * second decimal.
 */
const RATE = { min: 0, max: 60, step: 0.1, className: "text-right tabular-nums" };

/** The tax rates that every estimate uses. */
export function ExpertFiscalSettings() {
  const { t } = useTranslation();
  const { prelevementsSociauxPct, irPfuPct } = useExpertSettings().fiscalSettings;
  // The raw record is read beside the resolved one because fiscalRatesOf takes it in that form.
  // The hint is thus worked out from the stored rates and follows each accepted key.
  const stored = useStore(portfolioStore, (state) => state.settings.expertSettings);
  const { flatTax, levies } = rateTexts(fiscalRatesOf(stored));
  // Adds one rate to the current group, as the group is replaced whole: without the spread,
  // changing the income tax would drop the levies. The levy field also sets `isLevyTyped`, which
  // the other field leaves as it was.
  const writeRate = (rate: Partial<ExpertSettings["fiscalSettings"]>) =>
    writeExpertSettings((current) => ({ fiscalSettings: { ...current.fiscalSettings, ...rate } }));
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("expertSettings.groupFiscal")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p className="text-muted">{t("expertSettings.fiscal.intro")}</p>
        <div className="grid max-w-md grid-cols-2 items-end gap-4">
          <Field id="fiscal-ps-input" label={t("expertSettings.fiscal.psLabel")}>
            <NumberSetting
              {...RATE}
              value={prelevementsSociauxPct}
              onChange={(rate) => writeRate({ prelevementsSociauxPct: rate, isLevyTyped: true })}
            />
          </Field>
          <Field id="fiscal-ir-input" label={t("expertSettings.fiscal.irLabel")}>
            <NumberSetting
              {...RATE}
              value={irPfuPct}
              onChange={(rate) => writeRate({ irPfuPct: rate })}
            />
          </Field>
        </div>
        <p className="text-sm text-muted">
          {t("expertSettings.fiscal.hint", { cto: flatTax, pea: levies })}
        </p>
      </CardContent>
    </Card>
  );
}

/**
 * Links the label to the input and, with the endings `-unit` and `-hint`, names the two texts that
 * describe it to assistive technology.
 */
const DEPTH_ID = "ai-history-depth-input";

/** How many providers' results the analyses keep. */
export function ExpertHistorySettings() {
  const { t } = useTranslation();
  const { analysisDepth } = useExpertSettings().historySettings;
  // Marks a depth that differs from the default by colour and weight; typing the default again
  // removes the mark.
  const isChanged = analysisDepth !== DEFAULT_HISTORY_SETTINGS.analysisDepth;
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("expertSettings.groupHistory")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-3">
        <h3 className="font-medium">{t("expertSettings.histTitle")}</h3>
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
          <label htmlFor={DEPTH_ID}>{t("expertSettings.histAnalyses")}</label>
          <span className="flex items-center gap-2">
            <NumberSetting
              id={DEPTH_ID}
              aria-describedby={`${DEPTH_ID}-unit ${DEPTH_ID}-hint`}
              value={analysisDepth}
              min={1}
              max={10}
              step={1}
              onChange={(depth) =>
                writeExpertSettings(({ historySettings }) => ({
                  historySettings: { ...historySettings, analysisDepth: depth },
                }))
              }
              className={`w-16 text-center tabular-nums ${isChanged ? "border-brand font-semibold text-brand" : ""}`}
            />
            <span id={`${DEPTH_ID}-unit`} className="text-muted">
              {t("expertSettings.unitPerProvider")}
            </span>
          </span>
        </div>
        <p id={`${DEPTH_ID}-hint`} className="text-sm text-muted">
          <RichText i18nKey="expertSettings.histHint" />
        </p>
      </CardContent>
    </Card>
  );
}
