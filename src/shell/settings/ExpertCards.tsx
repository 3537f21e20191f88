import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatNumber } from "../../core/format/numbers";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { DEFAULT_HISTORY_SETTINGS, resolveExpertSettings } from "../../core/settings/expert";
import type { ExpertSettings } from "../../core/settings/records";
import { AmountInput } from "../ui/AmountInput";
import { Card, CardContent, CardHeader, CardTitle } from "../ui/Card";
import { Field } from "../ui/Field";
import { RichText } from "../ui/RichText";

function useExpertSettings(): ExpertSettings {
  return resolveExpertSettings(useStore(portfolioStore, (state) => state.settings.expertSettings));
}

function writeExpertSettings(change: (current: ExpertSettings) => Partial<ExpertSettings>): void {
  const { settings, updateSettings } = portfolioStore.getState();
  const current = resolveExpertSettings(settings.expertSettings);
  void updateSettings({ expertSettings: { ...current, ...change(current) } });
}

interface NumberSettingProps {
  value: number;
  /** The value to keep for what was typed, or nothing. */
  read: (typed: number) => number | undefined;
  onChange: (value: number) => void;
  unit?: string | undefined;
  className?: string | undefined;
}

/** Keeps the text as typed, and writes it whenever it is a value that can be kept. */
function NumberSetting({ value, read, onChange, ...native }: NumberSettingProps) {
  const [text, setText] = useState<string | null>(null);
  const type = (typed: string) => {
    setText(typed);
    const number = parseAmount(typed);
    const kept = number === null ? undefined : read(number);
    if (kept !== undefined && kept !== value) onChange(kept);
  };
  return (
    <AmountInput
      {...native}
      value={text ?? amountToText(value)}
      onChange={type}
      onBlur={() => setText(null)}
    />
  );
}

const within = (min: number, max: number, value: number) =>
  value >= min && value <= max ? value : undefined;

/** The tax rates that every estimate uses. */
export function ExpertFiscalSettings() {
  const { t } = useTranslation();
  const { fiscalSettings } = useExpertSettings();
  const { prelevementsSociauxPct, irPfuPct } = fiscalSettings;
  const writeRate = (rate: Partial<ExpertSettings["fiscalSettings"]>) =>
    writeExpertSettings((current) => ({ fiscalSettings: { ...current.fiscalSettings, ...rate } }));
  const readRate = (typed: number) => within(0, 60, typed);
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
              value={prelevementsSociauxPct}
              read={readRate}
              onChange={(rate) => writeRate({ prelevementsSociauxPct: rate })}
            />
          </Field>
          <Field id="fiscal-ir-input" label={t("expertSettings.fiscal.irLabel")}>
            <NumberSetting
              value={irPfuPct}
              read={readRate}
              onChange={(rate) => writeRate({ irPfuPct: rate })}
            />
          </Field>
        </div>
        <p className="text-sm text-muted">
          {t("expertSettings.fiscal.hint", {
            cto: formatNumber(prelevementsSociauxPct + irPfuPct),
            pea: formatNumber(prelevementsSociauxPct),
          })}
        </p>
      </CardContent>
    </Card>
  );
}

/** How many results of each provider the analyses keep. */
export function ExpertHistorySettings() {
  const { t } = useTranslation();
  const { analysisDepth } = useExpertSettings().historySettings;
  const isChanged = analysisDepth !== DEFAULT_HISTORY_SETTINGS.analysisDepth;
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("expertSettings.groupHistory")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-3">
        <Field
          id="ai-history-depth-input"
          label={t("expertSettings.histAnalyses")}
          hint={<RichText i18nKey="expertSettings.histHint" />}
        >
          <NumberSetting
            value={analysisDepth}
            read={(typed) => within(1, 10, Math.round(typed))}
            onChange={(depth) =>
              writeExpertSettings(({ historySettings }) => ({
                historySettings: { ...historySettings, analysisDepth: depth },
              }))
            }
            className={`max-w-24 ${isChanged ? "font-semibold text-brand" : ""}`}
          />
        </Field>
      </CardContent>
    </Card>
  );
}
