/*
 * Draws the choices of language, currency, start-up checks, theme and accent from the settings in
 * portfolioStore. There is no draft and no save button: a control hands a patch with just its own
 * fields to change, which passes it to keepSettings. The controls hold no state of their own, so
 * what they show follows the store. ThemeChoice and AccentChoice get their current value from
 * PreferencesTab, but send their patches themselves.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { AccentColor, Settings, ThemeMode } from "../../core/settings/records";
import { Card, CardContent, CardHeader, CardTitle } from "../../ui/Card";
import { Checkbox } from "../../ui/Checkbox";
import { Field } from "../../ui/Field";
import { Select } from "../../ui/Select";
import { ExpertFiscalSettings } from "./ExpertCards";

/**
 * The start of most translation keys here; those of the languages begin with "settings.language"
 * instead.
 */
const TEXTS = "parametres.preferences";

/**
 * Pairs of the code that is stored in deviseAffichage and the text of its option, in the order of
 * the list.
 */
const DISPLAY_CURRENCIES = [
  ["EUR", "EUR (€)"],
  ["USD", "USD ($)"],
  ["GBP", "GBP (£)"],
] as const;

/** One choice for the words and the way of writing numbers. */
const LANGUAGES: Record<string, { labelKey: string; patch: Partial<Settings> }> = {
  fr: { labelKey: "settings.language.fr", patch: { langue: "fr", formatLocale: undefined } },
  "en-GB": { labelKey: "settings.language.enGB", patch: { langue: "en", formatLocale: undefined } },
  "en-US": { labelKey: "settings.language.enUS", patch: { langue: "en", formatLocale: "en-US" } },
};

/** The page's own background and card, for the small preview. */
const THEMES: Record<ThemeMode, [background: string, card: string]> = {
  medium: ["#1a1f2e", "#2c344a"],
  dark: ["#0e1420", "#1d2538"],
  light: ["#2c354b", "#44506e"],
  white: ["#f6f8fb", "#ffffff"],
  linear: ["#0c0d13", "#1b1c27"],
  bloomberg: ["#000000", "#141416"],
  auto: [
    "linear-gradient(135deg, #1a1f2e 50%, #f6f8fb 50%)",
    "linear-gradient(135deg, #2c344a 50%, #ffffff 50%)",
  ],
};

/**
 * The colour of each round sample. The Record type asks for an entry per AccentColor, so a new
 * accent doesn't compile until it has its colour here; the buttons follow this order.
 */
const ACCENTS: Record<AccentColor, string> = {
  blue: "#4a9eff",
  violet: "#8b5cf6",
  cyan: "#06b6d4",
  amber: "#f59e0b",
  rose: "#f43f5e",
};

/**
 * The controls don't wait for the result: void says that it is left aside on purpose. Whatever
 * keepSettings returns, no handler here reacts to it.
 */
function change(patch: Partial<Settings>): void {
  void keepSettings(patch);
}

/** Every choice is kept at once. */
export function PreferencesTab() {
  const { t } = useTranslation();
  // A field that was never set must still give a ticked or an empty box. updateCheckOptOut is
  // stored the other way round from its label: undefined or false shows a tick, and ticking stores
  // false. showTechnicalIndicators counts as on unless it is exactly false.
  const settings = useStore(portfolioStore, (state) => state.settings);
  const { langue, formatLocale, showTechnicalIndicators } = settings;
  // Finds the entry of LANGUAGES that fits the two stored fields. French wins whatever
  // formatLocale says; "en" with "en-US" gives "en-US", and "en" without a locale gives "en-GB".
  // That is why the patches of "fr" and "en-GB" name formatLocale as undefined: if "en-US" stayed
  // behind, a change to British English would still be shown as American.
  const language = langue === "fr" ? "fr" : (formatLocale ?? "en-GB");
  // A language id that LANGUAGES doesn't hold would send an empty patch, which names no field to
  // change.
  return (
    <div className="space-y-6">
      <Card>
        <CardHeader>
          <CardTitle>{t(`${TEXTS}.displayTitle`)}</CardTitle>
        </CardHeader>
        <CardContent className="space-y-6">
          <div className="grid gap-4 sm:grid-cols-2">
            <Field label={t(`${TEXTS}.currencyLabel`)}>
              <Select
                value={settings.deviseAffichage}
                onChange={(event) => change({ deviseAffichage: event.target.value })}
              >
                {DISPLAY_CURRENCIES.map(([code, label]) => (
                  <option key={code} value={code}>
                    {label}
                  </option>
                ))}
              </Select>
            </Field>
            <Field label={t("settings.language.label")}>
              <Select
                value={language}
                onChange={(event) => change(LANGUAGES[event.target.value]?.patch ?? {})}
              >
                {Object.entries(LANGUAGES).map(([id, { labelKey }]) => (
                  <option key={id} value={id}>
                    {t(labelKey)}
                  </option>
                ))}
              </Select>
            </Field>
          </div>
          <div className="space-y-2">
            <Checkbox
              label={t(`${TEXTS}.autoUpdateLabel`)}
              checked={settings.autoUpdateAuLancement}
              onChange={(isOn) => change({ autoUpdateAuLancement: isOn })}
            />
            <Checkbox
              id="pref-update-check"
              label={t(`${TEXTS}.updateCheckLabel`)}
              hint={t(`${TEXTS}.updateCheckHint`)}
              checked={settings.updateCheckOptOut !== true}
              onChange={(isOn) => change({ updateCheckOptOut: !isOn })}
            />
            <Checkbox
              label={
                <>
                  <strong className="font-semibold">{t(`${TEXTS}.technical.label`)}</strong>{" "}
                  {t(`${TEXTS}.technical.scope`)}
                </>
              }
              hint={t(`${TEXTS}.technical.help`)}
              checked={showTechnicalIndicators !== false}
              onChange={(isOn) => change({ showTechnicalIndicators: isOn })}
            />
          </div>
          <ThemeChoice chosen={settings.themeMode} />
          <AccentChoice chosen={settings.accentColor} />
          <p className="text-sm text-muted">{t(`${TEXTS}.themeAccentNote`)}</p>
        </CardContent>
      </Card>
      <ExpertFiscalSettings />
    </div>
  );
}

/**
 * One button per entry of THEMES, in its order, with aria-pressed on the one in use. The preview
 * takes its two colours from the table and not from the page's current theme, so that each button
 * shows its own look; "auto" is split diagonally between the colours of medium and white.
 * forced-color-adjust-none keeps the background visible when the system forces its own colours.
 */
function ThemeChoice({ chosen }: { chosen: ThemeMode }) {
  const { t } = useTranslation();
  return (
    <fieldset>
      <legend className="mb-2 font-medium">{t(`${TEXTS}.themeLabel`)}</legend>
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">
        {(Object.keys(THEMES) as ThemeMode[]).map((theme) => (
          <button
            key={theme}
            type="button"
            aria-pressed={theme === chosen}
            onClick={() => change({ themeMode: theme })}
            className={mergeClassNames(
              "flex items-center gap-3 rounded-lg border p-2 text-left transition-colors",
              theme === chosen ? "border-brand bg-brand-tint" : "border-border hover:border-field",
            )}
          >
            <span
              aria-hidden
              style={{ background: THEMES[theme][0] }}
              className="flex size-11 shrink-0 items-center justify-center rounded-md border border-border forced-color-adjust-none"
            >
              <span
                style={{ background: THEMES[theme][1] }}
                className="size-6 rounded-sm border border-field/40"
              />
            </span>
            <span className="min-w-0">
              <span className="block font-medium">{t(`${TEXTS}.themes.${theme}.label`)}</span>
              <span className="block text-xs text-muted">{t(`${TEXTS}.themes.${theme}.desc`)}</span>
            </span>
          </button>
        ))}
      </div>
    </fieldset>
  );
}

/**
 * Settings without an accent show blue as pressed. The default only fills in for undefined and
 * stores nothing: accentColor is written when a button is clicked. The larger sample and the ring
 * both follow aria-pressed through the classes, so the look and what a screen reader hears can't
 * differ.
 */
function AccentChoice({ chosen = "blue" }: { chosen: AccentColor | undefined }) {
  const { t } = useTranslation();
  return (
    <fieldset>
      <legend className="mb-2 font-medium">{t(`${TEXTS}.accentLabel`)}</legend>
      <div className="flex gap-2">
        {(Object.keys(ACCENTS) as AccentColor[]).map((accent) => {
          // The translated name serves twice: alone as the tooltip, and put into the longer
          // sentence of the aria-label, since the button itself holds no text.
          const color = t(`${TEXTS}.accents.${accent}`);
          return (
            <button
              key={accent}
              type="button"
              title={color}
              aria-label={t(`${TEXTS}.accentAria`, { color })}
              aria-pressed={accent === chosen}
              onClick={() => change({ accentColor: accent })}
              className="group flex size-10 items-center justify-center rounded-full aria-pressed:ring-2 aria-pressed:ring-text max-sm:size-11"
            >
              <span
                aria-hidden
                style={{ background: ACCENTS[accent] }}
                className="size-6 rounded-full forced-color-adjust-none group-aria-pressed:size-8"
              />
            </button>
          );
        })}
      </div>
    </fieldset>
  );
}
