/*
 * Reads the colours out of index.css and checks for each theme with each accent that text and
 * marks stand out enough from what lies behind them, and that THEME_COLORS agrees with the
 * stylesheet's background. readColors picks the blocks that apply to a look and resolves names to
 * red, green and blue. luminance and contrast follow the WCAG formulas, and tooWeak lists the
 * pairs that fall short, so a failure names them.
 */
import { readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { ACCENT_COLORS } from "../core/settings/records";
import { type ConcreteTheme, THEME_COLORS } from "./theme";

type Rgb = [number, number, number];

const css = readFileSync(new URL("../styles/index.css", import.meta.url), "utf8");
/**
 * Finds only blocks that begin at the start of a line, and ends each at its first closing brace.
 */
const blocks = [...css.matchAll(/^(@theme static|:root\S*) \{([^}]*)/gm)];

/** The colours that the stylesheet gives to a page with these marks. */
function readColors(theme: string, accent: string): (name: string) => Rgb {
  const values = new Map<string, string>();
  for (const [, selector = "", declarations = ""] of blocks) {
    const marks = [...selector.matchAll(/\[data-(theme|accent)="(\w+)"\]/g)];
    // A block without marks applies to every look, since every holds for an empty list. Later
    // blocks overwrite earlier ones by their place in the file alone, not by specificity.
    if (!marks.every(([, mark, value]) => value === (mark === "theme" ? theme : accent))) continue;
    for (const [, name = "", value = ""] of declarations.matchAll(/--color-([\w-]+): ([^;]+);/g)) {
      values.set(name, value);
    }
  }
  const resolve = (value: string): Rgb => {
    const variable = /^var\(--color-([\w-]+)\)$/.exec(value)?.[1];
    if (variable) return colorOf(variable);
    const mixed = /^color-mix\(in srgb, (.+) (\d+)%, (.+)\)$/.exec(value);
    if (mixed) {
      const [, first = "", share = "", second = ""] = mixed;
      return mix(resolve(first), resolve(second), Number(share) / 100);
    }
    if (!/^#[0-9a-f]{6}$/.test(value)) throw new Error(`unreadable colour: ${value}`);
    // "#1a1f2e" gives [26, 31, 46].
    return [1, 3, 5].map((start) => Number.parseInt(value.slice(start, start + 2), 16)) as Rgb;
  };
  // An unknown name becomes a text that no pattern matches, so resolve throws and its message
  // names the colour.
  const colorOf = (name: string): Rgb => resolve(values.get(name) ?? `no colour ${name}`);
  return colorOf;
}

function mix(first: Rgb, second: Rgb, share: number): Rgb {
  return first.map((part, index) => part * share + (second[index] ?? 0) * (1 - share)) as Rgb;
}

function luminance(color: Rgb): number {
  const [red, green, blue] = color.map((part) => {
    const share = part / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Rgb;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(first: Rgb, second: Rgb): number {
  // Sorted, so that it doesn't matter which colour is given first. Black and white give 1.05 /
  // 0.05 = 21, two equal colours 1.
  const [dark = 0, light = 0] = [luminance(first), luminance(second)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

const SURFACES = ["background", "card", "raised"];
const STATUS = ["brand", "gain", "loss", "warning", "orange", "info", "purple"];
const READ_AS_TEXT = [
  ...["text", "muted", ...STATUS].flatMap((text) => SURFACES.map((surface) => [text, surface])),
  ...STATUS.flatMap((status) => [
    [status, `${status}-tint`],
    ["text", `${status}-tint`],
    ["muted", `${status}-tint`],
  ]),
  ...["brand", "brand-vane", "brand-hover"].map((fill) => ["brand-text", fill]),
  ...["success", "success-hover", "danger", "danger-hover"].map((fill) => ["fill-text", fill]),
];
const SEEN_AS_MARK = SURFACES.map((surface) => ["field", surface]);

const looks = (Object.keys(THEME_COLORS) as ConcreteTheme[]).flatMap((theme) =>
  ACCENT_COLORS.map((accent) => ({ theme, accent })),
);

describe.each(looks)("$theme with $accent", ({ theme, accent }) => {
  const colorOf = readColors(theme, accent);
  const tooWeak = (pairs: string[][], minimum: number) =>
    pairs
      .map(([mark = "", surface = ""]) => ({
        pair: `${mark} on ${surface}`,
        contrast: contrast(colorOf(mark), colorOf(surface)),
      }))
      .filter((pair) => pair.contrast < minimum);

  test("text can be read and marks can be seen", () => {
    // WCAG asks for 4.5 for normal text at level AA, and for 3 for the parts of controls.
    expect(tooWeak(READ_AS_TEXT, 4.5)).toEqual([]);
    expect(tooWeak(SEEN_AS_MARK, 3)).toEqual([]);
  });
});

test.each(Object.entries(THEME_COLORS))(
  "the browser's bars continue the page of %s",
  (theme, bar) => {
    const colorOf = readColors(theme, "blue");
    const hex = colorOf("background").map((part) => part.toString(16).padStart(2, "0"));
    expect(`#${hex.join("")}`).toBe(bar);
  },
);
