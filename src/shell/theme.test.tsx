/*
 * Checks the marks that the start page's script and applyThemeToDom leave on the page: theme,
 * accent, the class dark and the colour of the browser's bar. The script is cut out of the real
 * index.html and run against settings in localStorage. matchMedia is replaced by a fake whose
 * answer and listeners the tests control, and beforeEach puts the page back to its starting state.
 */
import { readFileSync } from "node:fs";
import { beforeEach, describe, expect, test } from "vitest";
import type { ThemeMode } from "../core/settings/records";
import { applyThemeToDom, watchSystemTheme } from "./theme";

const page = document.documentElement;
const startPage = readFileSync(`${process.cwd()}/index.html`, "utf8");
/**
 * No "<" may stand between the opening tag and the key, so the match can't begin in an earlier
 * script.
 */
const bootScript = /<script>([^<]*kvn:settings[\s\S]*?)<\/script>/.exec(startPage)?.[1] ?? "";

let systemIsLight = false;
const systemListeners = new Set<() => void>();
window.matchMedia = () =>
  ({
    get matches() {
      return systemIsLight;
    },
    addEventListener: (_: string, listener: () => void) => systemListeners.add(listener),
  }) as unknown as MediaQueryList;

function marks() {
  return {
    theme: page.dataset.theme,
    accent: page.dataset.accent,
    dark: page.classList.contains("dark"),
    bar: document.querySelector("meta")?.content,
  };
}

beforeEach(() => {
  systemIsLight = false;
  localStorage.clear();
  page.className = "dark";
  delete page.dataset.theme;
  delete page.dataset.accent;
  document.head.innerHTML = '<meta name="theme-color" content="#1a1f2e">';
});

const defaultLook = { theme: "medium", accent: "blue", dark: true, bar: "#1a1f2e" };
/**
 * What beforeEach sets up: the script must leave it alone when the stored settings can't be read.
 */
const untouched = { theme: undefined, accent: undefined, dark: true, bar: "#1a1f2e" };

describe("the start page's own script", () => {
  test.each([
    { name: "nothing stored", stored: null, look: defaultLook },
    {
      name: "a stored theme",
      stored: '{"themeMode":"light","accentColor":"rose"}',
      look: { theme: "light", accent: "rose", dark: true, bar: "#2c354b" },
    },
    {
      name: "auto on a light system",
      stored: '{"themeMode":"auto"}',
      isLight: true,
      look: { theme: "white", accent: "blue", dark: false, bar: "#f6f8fb" },
    },
    {
      name: "unknown values",
      stored: '{"themeMode":"toString","accentColor":"green"}',
      look: defaultLook,
    },
    { name: "settings sealed by the vault", stored: "KVN1:c2VhbGVk", look: untouched },
  ])("$name", ({ stored, isLight = false, look }) => {
    systemIsLight = isLight;
    if (stored !== null) localStorage.setItem("kvn:settings", stored);
    new Function(bootScript)();
    expect(marks()).toEqual(look);
  });
});

// The module registers its listener only once while it is loaded, so a second test in this file
// that called watchSystemTheme would get none.
test("the theme follows the system while it is auto, and no longer afterwards", () => {
  let theme: ThemeMode = "auto";
  systemIsLight = true;
  applyThemeToDom(theme, "cyan");
  watchSystemTheme(
    () => theme,
    () => "cyan",
  );
  // Each call would make a listener of its own, so the set would hold two if this one weren't
  // ignored.
  watchSystemTheme(
    () => theme,
    () => "cyan",
  );
  expect(systemListeners.size).toBe(1);
  expect(marks()).toEqual({ theme: "white", accent: "cyan", dark: false, bar: "#f6f8fb" });

  const switchSystem = (isLight: boolean) => {
    systemIsLight = isLight;
    for (const listener of systemListeners) listener();
  };
  switchSystem(false);
  expect(marks()).toEqual({ theme: "medium", accent: "cyan", dark: true, bar: "#1a1f2e" });

  theme = "linear";
  applyThemeToDom(theme);
  switchSystem(true);
  expect(marks()).toEqual({ theme: "linear", accent: "blue", dark: true, bar: "#0c0d13" });
});
