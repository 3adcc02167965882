/*
 * Keeps the loaded themes in one signal, keyed by id, and fetches the others from the catalogue on
 * demand. A request is answered from the held themes, then from a load in progress, and only then
 * from the theme's file; a finished load registers itself in the signal.
 */
import { createSignal, untrack } from "solid-js";
import { BUILT_IN_ID, getFiles, knownThemes, normalize } from "./catalogue";
import { builtInTheme } from "./fe-2";
import type { DesktopTheme } from "./theme";

/** The themes that are loaded, with the way to the others. */
export function createThemeLibrary() {
  const [themes, setThemes] = createSignal<Record<string, DesktopTheme>>({
    [BUILT_IN_ID]: builtInTheme,
  });
  const loads = new Map<string, Promise<DesktopTheme>>();

  function register(theme: DesktopTheme, id = theme.id) {
    setThemes((held) => ({ ...held, [id]: theme }));
  }

  async function load(requested: string): Promise<DesktopTheme | undefined> {
    const id = normalize(requested);
    // Untracked, so an effect that calls load does not run again whenever some theme is
    // registered.
    const held = untrack(themes)[id];
    if (held) return held;
    const pending = loads.get(id);
    if (pending) return pending;
    const file = getFiles()[`./themes/${id}.json`];
    if (!file) return undefined;

    const loading = file()
      .then((theme) => {
        register(theme, id);
        return theme;
      })
      .finally(() => loads.delete(id));
    // Concurrent requests for one id share this promise. Its finally handler runs later, as a
    // microtask, so the entry is set before it is deleted. A failed load is deleted too and can be
    // tried again.
    loads.set(id, loading);
    return loading;
  }

  return {
    themes,
    register,
    load,
    has: (id: string) => knownThemes().has(id) || Object.hasOwn(untrack(themes), id),
    /** A theme that cannot be read or resolved leaves the page as it is. */
    async whenLoaded(id: string, use: (theme: DesktopTheme) => void) {
      try {
        const theme = await load(id);
        if (theme) use(theme);
      } catch (error) {
        console.error(error);
      }
    },
  };
}
