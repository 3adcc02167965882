/*
 * Holds the chosen theme for the component tree and keeps the page, localStorage and other windows
 * in step with it. Choosing a theme sets a signal, an effect puts the loaded theme on the page,
 * and the id is stored once the styles are cached. Previews go straight to the page and leave the
 * signal alone, so cancelling can return to it. Loads finish in any order, so late results are
 * compared with what is wanted by then.
 */
import { createEffect, createMemo, createSignal, onCleanup, onMount, untrack } from "solid-js";
import { createSimpleContext } from "../kit/context";
import { BUILT_IN_ID, knownThemes, names, normalize, themeIDs } from "./catalogue";
import { createThemeLibrary } from "./library";
import { applyThemeCss, cacheThemeVariants, clear, read, STORAGE_KEYS, write } from "./page-styles";
import type { DesktopTheme, Mode } from "./theme";

type ColorScheme = Mode | "system";

/** Dark variants are generated and cached, but the pages are drawn for light only. */
const forcedMode = (): Mode => "light";
const forcedColorScheme = (): ColorScheme => "light";

interface ThemeProviderProps {
  defaultTheme?: string;
  onThemeApplied?: (theme: DesktopTheme, mode: Mode) => void;
}

export const { provider: ThemeProvider, use: useTheme } = createSimpleContext({
  name: "Theme",
  init: (props: ThemeProviderProps) => {
    const { themes, register, load, has, whenLoaded } = createThemeLibrary();
    // Plain variables, because nothing renders from them. They are read when a load finishes, to
    // see whether its preview is still wanted.
    let previewThemeId: string | undefined;
    let previewScheme: ColorScheme | undefined;

    /** The stored choice; a theme that no longer exists would leave the page without colours. */
    function storedTheme() {
      const stored = normalize(read(STORAGE_KEYS.THEME_ID) ?? "");
      return has(stored) ? stored : normalize(props.defaultTheme ?? BUILT_IN_ID);
    }

    const [themeId, setThemeId] = createSignal(untrack(storedTheme));
    const [mode, setMode] = createSignal(forcedMode());
    const [colorScheme, setScheme] = createSignal(forcedColorScheme());

    // The callback runs after the page has changed, for previews too, and not at all if applying
    // throws.
    function apply(theme: DesktopTheme, id: string, shown: Mode) {
      applyThemeCss(theme, id, shown);
      props.onThemeApplied?.(theme, shown);
    }

    /** Caches both variants, unless another theme was chosen while this one loaded. */
    const cacheChosen = (id: string, onCached?: () => void) =>
      whenLoaded(id, (theme) => {
        // If A is chosen and then B before A has loaded, A stops here: neither its styles nor its
        // id reach storage.
        if (untrack(themeId) !== id) return;
        cacheThemeVariants(theme, id);
        onCached?.();
      });

    function pinScheme() {
      write(STORAGE_KEYS.COLOR_SCHEME, forcedColorScheme());
      setScheme(forcedColorScheme());
      setMode(forcedMode());
    }

    function setTheme(requested: string) {
      const id = normalize(requested);
      if (!has(id)) {
        console.warn(`Theme "${requested}" not found`);
        return;
      }
      // A preview that is still loading would cover the chosen theme.
      previewThemeId = undefined;
      setThemeId(id);
      // The built-in theme comes with the program, so its id can be stored at once and the cached
      // styles of the previous theme dropped.
      if (id === BUILT_IN_ID) {
        write(STORAGE_KEYS.THEME_ID, id);
        clear();
        return;
      }
      // The id comes last: whoever reads it finds the styles cached.
      void cacheChosen(id, () => write(STORAGE_KEYS.THEME_ID, id));
    }

    function previewTheme(requested: string) {
      const id = normalize(requested);
      if (!has(id)) return;
      previewThemeId = id;
      void whenLoaded(id, (theme) => {
        // Previewing A and then B leaves B here, so A is ignored even if it loads last.
        if (previewThemeId === id) apply(theme, id, untrack(mode));
      });
    }

    function previewColorScheme(_scheme: ColorScheme) {
      const scheme = forcedColorScheme();
      // Asked once now and again after loading, so a change of preview or choice in between
      // cancels this application.
      const wanted = () => previewThemeId ?? untrack(themeId);
      const id = wanted();
      previewScheme = scheme;
      void whenLoaded(id, (theme) => {
        if (wanted() === id && previewScheme === scheme) apply(theme, id, forcedMode());
      });
    }

    function endPreview() {
      previewThemeId = undefined;
      previewScheme = undefined;
    }

    function commitPreview() {
      // The call to setTheme clears the theme preview but not the scheme, which is therefore still
      // there to check on the next line.
      if (previewThemeId) setTheme(previewThemeId);
      if (previewScheme) pinScheme();
      endPreview();
    }

    function cancelPreview() {
      endPreview();
      const id = untrack(themeId);
      // A preview never changed the signal, so the effect would not run by itself and the theme
      // has to be applied here.
      void whenLoaded(id, (theme) => apply(theme, id, untrack(mode)));
    }

    function onStorage({ key, newValue }: StorageEvent) {
      // Removing an entry or clearing storage reports null, which is not a choice.
      if (!newValue) return;
      // Writing the pinned scheme back does not loop between windows: the next one writes the same
      // value, and an unchanged value raises no event.
      if (key === STORAGE_KEYS.COLOR_SCHEME) pinScheme();
      if (key !== STORAGE_KEYS.THEME_ID) return;
      const id = normalize(newValue);
      if (!has(id)) return;
      setThemeId(id);
      // The id is not written here, as the other window has already stored it.
      if (id === BUILT_IN_ID) clear();
      else void cacheChosen(id);
    }

    // Other themes arriving in the library leave this value the same object, so the effect below
    // does not run again for them.
    const current = createMemo(() => themes()[themeId()]);
    createEffect(() => {
      const theme = current();
      const id = themeId();
      const shown = mode();
      if (!theme) return;
      try {
        // Untracked, so signals read inside the callback do not become reasons to apply the theme
        // again.
        untrack(() => apply(theme, id, shown));
      } catch (error) {
        console.error(error);
      }
    });

    onMount(() => {
      window.addEventListener("storage", onStorage);
      onCleanup(() => window.removeEventListener("storage", onStorage));

      const stored = read(STORAGE_KEYS.THEME_ID);
      // A stored "fe-1" is rewritten as "fe-2", and styles cached under the old id are dropped.
      if (stored && stored !== normalize(stored)) {
        write(STORAGE_KEYS.THEME_ID, normalize(stored));
        clear();
      }
      pinScheme();
      // No callback is passed, so a default theme is cached without becoming a stored choice.
      void cacheChosen(themeId());
    });

    return {
      themeId,
      colorScheme,
      mode,
      // Shipped themes come first, then registered ones that the catalogue does not know, each
      // group sorted.
      ids: () => [
        ...themeIDs(),
        ...Object.keys(themes())
          .filter((id) => !knownThemes().has(id))
          .sort(),
      ],
      name: (id: string) => themes()[id]?.name ?? names[id] ?? id,
      loadThemes: async () => {
        await Promise.all(themeIDs().map(load));
        return untrack(themes);
      },
      themes,
      setTheme,
      setColorScheme: (_scheme: ColorScheme) => pinScheme(),
      registerTheme: (theme: DesktopTheme) => register(theme),
      previewTheme,
      previewColorScheme,
      commitPreview,
      cancelPreview,
    };
  },
});
