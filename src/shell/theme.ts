/*
 * Resolves the chosen theme to a concrete one and writes it to the page's root element as data
 * attributes and the class dark, and to the theme-color meta tag. For "auto", a listener that is
 * registered once applies the theme again when the system's preference changes.
 */
import type { AccentColor, ThemeMode } from "../core/settings/records";

export type ConcreteTheme = Exclude<ThemeMode, "auto">;

/** The page's background, which the browser's own bars take over. */
export const THEME_COLORS: Record<ConcreteTheme, string> = {
  medium: "#1a1f2e",
  dark: "#0e1420",
  light: "#2c354b",
  white: "#f6f8fb",
  linear: "#0c0d13",
  bloomberg: "#000000",
};

function systemLightPreference(): MediaQueryList | undefined {
  return typeof window === "undefined"
    ? undefined
    : window.matchMedia?.("(prefers-color-scheme: light)");
}

function resolveThemeMode(theme: ThemeMode): ConcreteTheme {
  if (theme !== "auto") return theme;
  // Without matchMedia the preference is unknown, and "auto" becomes medium as on a dark system.
  return systemLightPreference()?.matches ? "white" : "medium";
}

export function applyThemeToDom(theme: ThemeMode, accent: AccentColor = "blue"): void {
  if (typeof document === "undefined") return;
  const resolved = resolveThemeMode(theme);
  const page = document.documentElement;
  page.dataset.theme = resolved;
  page.dataset.accent = accent;
  // Only white goes without the class; light keeps it.
  page.classList.toggle("dark", resolved !== "white");
  const color: string | undefined = THEME_COLORS[resolved];
  if (color) document.querySelector('meta[name="theme-color"]')?.setAttribute("content", color);
}

let isWatching = false;

/** Lets the theme "auto" follow the system while the page stays open. */
export function watchSystemTheme(
  currentTheme: () => ThemeMode,
  currentAccent: () => AccentColor,
): void {
  const preference = systemLightPreference();
  // Without a preference the flag stays false, so a later call can still register.
  if (isWatching || !preference) return;
  isWatching = true;
  const follow = () => {
    if (currentTheme() === "auto") applyThemeToDom("auto", currentAccent());
  };
  if (preference.addEventListener) preference.addEventListener("change", follow);
  else preference.addListener(follow); // older phones
}
