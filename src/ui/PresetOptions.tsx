/*
 * Turns metal presets into the grouped options of a native select, with coins before bars.
 */
import { useTranslation } from "react-i18next";
import { type MetalPreset, metalPresetLabel } from "../core/reference/metalPresets";

const GROUPS = [
  { kind: "coin", title: "coins" },
  { kind: "bar", title: "bars" },
] as const;

/** The coins and bars of a metal, inside a list to choose from. */
export function PresetOptions({ presets }: { presets: readonly MetalPreset[] }) {
  const { t } = useTranslation();
  // Within a group the presets keep the order they came in. A new kind of preset needs its entry
  // in GROUPS to be listed.
  return GROUPS.map(({ kind, title }) => (
    <optgroup key={kind} label={t(`addPosition.metalUnit.${title}`)}>
      {presets
        .filter((preset) => preset.kind === kind)
        .map((preset) => (
          <option key={preset.id} value={preset.id}>
            {metalPresetLabel(preset, t("addPosition.metalUnit.bar"))}
          </option>
        ))}
    </optgroup>
  ));
}
