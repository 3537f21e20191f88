/*
 * Checks which list has precedence when a sector id is in several, that the French names in the
 * tables agree with the translations, and which sector a well-known ticker has.
 */
import { afterEach, expect, test } from "vitest";
import { i18n, switchLanguage } from "../../i18n/i18n";
import {
  BUILTIN_SECTORS,
  builtinSectorOf,
  EXTRA_SECTORS,
  getSectorInfo,
  type Sector,
} from "./sectors";

// The comparison with the French names below would fail in the English that the first test sets.
afterEach(() => switchLanguage("fr"));

const own = (id: string): Sector => ({
  id,
  label: "À moi",
  emoji: "🌊",
  color: "#000000",
  isBuiltin: false,
});

test("a built-in sector wins over the user's, the user's over the catalogue's", async () => {
  await switchLanguage("en");
  const customSectors = [own("or"), own("finance")];
  expect(getSectorInfo("or", customSectors)).toEqual({
    id: "or",
    label: "🥇 Gold",
    emoji: "🥇",
    color: "#eab308",
    isBuiltin: true,
  });
  // The same object, not a copy: a user's sector is returned untranslated.
  expect(getSectorInfo("finance", customSectors)).toBe(customSectors[1]);
  expect(getSectorInfo("finance").label).toBe("🏦 Finance & Banking");
  expect(getSectorInfo("gone")).toMatchObject({ label: "gone", emoji: "📌", color: "#6b7280" });
});

test("stored French names are those of the texts", () => {
  for (const { id, emoji, label } of [...BUILTIN_SECTORS, ...EXTRA_SECTORS]) {
    expect(`${emoji} ${i18n.t(`sectors.${id}`)}`).toBe(label);
  }
});

test("well-known tickers have a sector, whatever their case", () => {
  // The suffix is part of the ticker: NXE.TO has a sector and NXE has none.
  const tickers = ["nxe.to", "NXE", "TTE.PA", "", undefined];
  expect(tickers.map(builtinSectorOf)).toEqual([
    "uranium",
    undefined,
    "energie",
    undefined,
    undefined,
  ]);
});
