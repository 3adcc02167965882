/*
 * Runs the theme provider in a real browser page and checks what it leaves on the root element and
 * in localStorage. Each test mounts the provider through a probe that hands out its context,
 * drives that context and waits for the page to follow, since themes load asynchronously. The
 * document and its storage are shared between the tests, so the hooks have to undo what a test
 * leaves behind.
 */
import { render } from "solid-js/web";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ThemeProvider, useTheme } from "./context";
import { STORAGE_KEYS, THEME_STYLE_ID } from "./page-styles";
import type { DesktopTheme } from "./theme";

const { THEME_ID, COLOR_SCHEME, THEME_CSS_LIGHT, THEME_CSS_DARK } = STORAGE_KEYS;
const root = document.documentElement;
const stored = (key: string) => localStorage.getItem(key);
const background = () => getComputedStyle(root).getPropertyValue("--background-base");
/**
 * Waits for the id on the root element, which follows the chosen id only after the theme has
 * loaded.
 */
const shows = (id: string) => vi.waitFor(() => expect(root.dataset.theme).toBe(id));

let unmount = () => {};
const onThemeApplied = vi.fn();

/**
 * Rendering is synchronous, so the probe has the context by the time render returns, even though
 * no theme is loaded yet. The container stays outside the document because the tests look at the
 * root element and storage.
 */
function mount() {
  let theme: ReturnType<typeof useTheme> | undefined;
  const Probe = () => {
    theme = useTheme();
    return null;
  };
  unmount = render(
    () => (
      <ThemeProvider defaultTheme="tolvo" onThemeApplied={onThemeApplied}>
        <Probe />
      </ThemeProvider>
    ),
    document.createElement("div"),
  );
  if (!theme) throw new Error("The provider held its children back");
  return theme;
}

beforeEach(() => {
  localStorage.clear();
  onThemeApplied.mockClear();
});

// Unmounting comes first, so the provider stops listening before the page is cleaned. The style
// element and the root attribute lie outside the rendered tree and would survive it.
afterEach(() => {
  unmount();
  document.getElementById(THEME_STYLE_ID)?.remove();
  delete root.dataset.theme;
});

test("a first start shows the product theme, caches it and chooses nothing", async () => {
  const preload = document.head.appendChild(document.createElement("style"));
  preload.id = "fe-theme-preload";
  const theme = mount();
  // The theme is neither loaded nor in the table of display names, so its id stands in until the
  // record arrives.
  expect(theme.name("tolvo")).toBe("tolvo");
  await shows("tolvo");

  expect(background()).toBe("#ffffff");
  expect(theme.name("tolvo")).toBe("Tolvo");
  expect(preload.isConnected).toBe(false);
  expect(stored(THEME_CSS_LIGHT)).toMatch(/^--background-base: #ffffff;\n {2}--/);
  await vi.waitFor(() => expect(stored(THEME_CSS_DARK)).toContain("--background-base: #0a0a0a;"));
  // The default is cached but not stored as a choice, so a later start still follows the default.
  expect(stored(THEME_ID)).toBeNull();
  expect(onThemeApplied).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ id: "tolvo" }),
    "light",
  );
});

test("a chosen theme is stored once both its variants are cached", async () => {
  const theme = mount();
  await shows("tolvo");
  const writes: string[] = [];
  // Methods of localStorage are found on the prototype, so the spy goes there. It records keys
  // without storing, and the last key shows that the id was written after the styles.
  const setItem = vi.spyOn(Storage.prototype, "setItem").mockImplementation((key) => {
    writes.push(key);
  });
  theme.setTheme("nord");
  await vi.waitFor(() => expect(writes.at(-1)).toBe(THEME_ID));
  setItem.mockRestore();

  expect(root.dataset.theme).toBe("nord");
  expect(writes).toContain(THEME_CSS_DARK);
});

test("the built-in theme is stored at once and leaves no cache", async () => {
  const theme = mount();
  // Waiting for the cache makes sure there is something to remove. The checks after setTheme need
  // no wait, since the built-in id is written directly and not after a load.
  await vi.waitFor(() => expect(stored(THEME_CSS_DARK)).not.toBeNull());
  theme.setTheme("fe-1");
  expect([theme.themeId(), root.dataset.theme, stored(THEME_ID)]).toEqual(["fe-2", "fe-2", "fe-2"]);
  expect([stored(THEME_CSS_LIGHT), stored(THEME_CSS_DARK)]).toEqual([null, null]);
});

test("stored ids of the past: the renamed one is migrated, a vanished one gives the default", () => {
  localStorage.setItem(THEME_ID, "fe-1");
  localStorage.setItem(THEME_CSS_LIGHT, "--background-base: red;");
  expect(mount().themeId()).toBe("fe-2");
  expect([stored(THEME_ID), stored(THEME_CSS_LIGHT)]).toEqual(["fe-2", null]);
  unmount();

  localStorage.setItem(THEME_ID, "gone");
  expect(mount().themeId()).toBe("tolvo");
});

test("an unknown theme changes nothing", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const theme = mount();
  // Plain objects inherit a property of this name, so a careless lookup would take it for a theme.
  theme.setTheme("constructor");
  expect(warn).toHaveBeenCalledExactlyOnceWith('Theme "constructor" not found');
  expect(theme.themeId()).toBe("tolvo");
  warn.mockRestore();
});

test("a theme that cannot be resolved leaves the page and the stored choice as they are", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const theme = mount();
  await shows("tolvo");
  theme.registerTheme({
    id: "broken",
    name: "Broken",
    light: {},
    dark: {},
  } as unknown as DesktopTheme);
  expect(theme.ids().at(-1)).toBe("broken");
  theme.setTheme("broken");
  // The failure is logged, not thrown at the caller. The id is written only after caching
  // succeeds, so nothing is stored.
  await vi.waitFor(() => expect(String(logged.mock.calls)).toContain("requires `palette`"));
  expect([root.dataset.theme, background(), stored(THEME_ID)]).toEqual(["tolvo", "#ffffff", null]);
  logged.mockRestore();
});

test("a preview shows a theme until it is left or made the choice", async () => {
  const theme = mount();
  await shows("tolvo");
  theme.previewTheme("dracula");
  await shows("dracula");
  expect([theme.themeId(), stored(THEME_ID)]).toEqual(["tolvo", null]);

  theme.cancelPreview();
  await shows("tolvo");
  expect(stored(THEME_CSS_LIGHT)).toContain("--background-base: #ffffff;");

  theme.previewTheme("dracula");
  // Commits without waiting for the preview to load, as the choice needs just the id.
  theme.commitPreview();
  await vi.waitFor(() => expect(stored(THEME_ID)).toBe("dracula"));

  theme.previewTheme("monokai");
  theme.setTheme("nord");
  // Loading all themes gives the abandoned preview its chance to arrive late, and it must not
  // cover the chosen one.
  await theme.loadThemes();
  await shows("nord");
});

test("the pages stay light whatever is asked", async () => {
  localStorage.setItem(COLOR_SCHEME, "dark");
  const theme = mount();
  expect(stored(COLOR_SCHEME)).toBe("light");
  theme.setColorScheme("dark");
  theme.previewColorScheme("dark");
  await shows("tolvo");
  expect([theme.mode(), theme.colorScheme(), root.dataset.colorScheme]).toEqual([
    "light",
    "light",
    "light",
  ]);
});

test("a window follows the choice of another one without storing it again", async () => {
  const theme = mount();
  await shows("tolvo");
  // Storage events reach other documents of the same origin, not the one that wrote. The frame
  // acts as the second window, and its writes escape the spy because it has a Storage prototype of
  // its own.
  const other = document.body.appendChild(document.createElement("iframe"));
  const storage = other.contentWindow?.localStorage;
  const setItem = vi.spyOn(Storage.prototype, "setItem");

  storage?.setItem(THEME_ID, "nord");
  await shows("nord");
  await vi.waitFor(() => expect(setItem).toHaveBeenCalledWith(THEME_CSS_DARK, expect.anything()));
  // Checked after the cache write, when the choice has been fully handled. Writing the id back
  // would be the echo this test rules out.
  expect(setItem).not.toHaveBeenCalledWith(THEME_ID, expect.anything());
  expect(theme.themeId()).toBe("nord");

  storage?.setItem(COLOR_SCHEME, "dark");
  await vi.waitFor(() => expect(stored(COLOR_SCHEME)).toBe("light"));
  setItem.mockRestore();
  other.remove();
});
