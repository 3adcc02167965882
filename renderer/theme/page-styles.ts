/*
 * Turns a theme into CSS custom properties, puts them into a style element of the page and keeps a
 * copy in localStorage. The preload script paints from that copy at the next start, so the keys
 * and the stored form have to suit both sides. Storage is reached through one wrapper that
 * swallows exceptions: blocked or full storage costs the cached copy, not the theme on the page.
 */
import { BUILT_IN_ID } from "./catalogue";
import type { DesktopTheme, Mode } from "./theme";
import { resolveThemeVariant, themeToCss } from "./tokens/resolve";
import { resolveThemeVariantV2 } from "./tokens/v2-resolve";

/** Shared by all windows, and with the script that paints a page before its own code runs. */
export const STORAGE_KEYS = {
  THEME_ID: "ferrolin-theme-id",
  COLOR_SCHEME: "ferrolin-color-scheme",
  THEME_CSS_LIGHT: "ferrolin-theme-css-light",
  THEME_CSS_DARK: "ferrolin-theme-css-dark",
} as const;

export const THEME_STYLE_ID = "fe-theme";
const PRELOAD_STYLE_ID = "fe-theme-preload";

type StorageKey = (typeof STORAGE_KEYS)[keyof typeof STORAGE_KEYS];

/** A page without storage still has its theme, only not at once. */
function tolerant<Result>(access: () => Result): Result | undefined {
  try {
    return access();
  } catch {
    return undefined;
  }
}

/**
 * A missing key gives null, which becomes undefined just like a failed access, so callers meet a
 * single absent value.
 */
export const read = (key: StorageKey) => tolerant(() => localStorage.getItem(key)) ?? undefined;
export const write = (key: StorageKey, value: string) =>
  tolerant(() => localStorage.setItem(key, value));
const drop = (key: StorageKey) => tolerant(() => localStorage.removeItem(key));

const cssKey = (mode: Mode) =>
  mode === "dark" ? STORAGE_KEYS.THEME_CSS_DARK : STORAGE_KEYS.THEME_CSS_LIGHT;

/**
 * Drops the styles of both modes but keeps the stored theme id and colour scheme.
 */
export function clear() {
  drop(STORAGE_KEYS.THEME_CSS_LIGHT);
  drop(STORAGE_KEYS.THEME_CSS_DARK);
}

function declarations(theme: DesktopTheme, mode: Mode) {
  const isDark = mode === "dark";
  // Where both resolvers give the same name, the later spread wins.
  return themeToCss({
    ...resolveThemeVariant(theme[mode], isDark),
    ...resolveThemeVariantV2(theme[mode], isDark),
  });
}

/** Keeps both variants for the next start. The built-in theme needs no cache. */
export function cacheThemeVariants(theme: DesktopTheme, themeId: string) {
  if (themeId === BUILT_IN_ID) return;
  for (const mode of ["light", "dark"] as const) write(cssKey(mode), declarations(theme, mode));
}

function ensureThemeStyleElement() {
  const present = document.getElementById(THEME_STYLE_ID);
  if (present) return present;
  const style = document.createElement("style");
  style.id = THEME_STYLE_ID;
  return document.head.appendChild(style);
}

export function applyThemeCss(theme: DesktopTheme, themeId: string, mode: Mode) {
  const css = declarations(theme, mode);
  // The preload script returns for the built-in theme before it looks for stored styles, so a copy
  // would go unread.
  if (themeId !== BUILT_IN_ID) write(cssKey(mode), css);

  const isDark = mode === "dark";
  ensureThemeStyleElement().textContent = `:root {
  color-scheme: ${mode};
  --text-mix-blend-mode: ${isDark ? "plus-lighter" : "multiply"};
  ${css}
}`;
  // Removed only once the full styles are in place, so the page keeps its colours during the
  // change.
  document.getElementById(PRELOAD_STYLE_ID)?.remove();

  const { dataset } = document.documentElement;
  dataset.theme = themeId;
  dataset.colorScheme = mode;
  document
    .querySelector('meta[name="theme-color"]')
    ?.setAttribute("content", isDark ? "#131010" : "#F8F7F7");
}
