import type { Dictionary } from "../../i18n/dictionary";
import { appDictEn } from "../../i18n/en";
import { appDictFr } from "../../i18n/fr";
import { uiDictEn } from "../../i18n/ui-en";
import { detectAppLocale, type Locale, readStoredLocale } from "./locales";

export const englishBase: Dictionary = { ...appDictEn, ...uiDictEn };

/** The layers of each further language; a new one needs an entry here and nothing else. */
const loaders: Record<Exclude<Locale, "en">, () => Promise<Dictionary[]>> = {
  fr: async () => [appDictFr, (await import("../../i18n/ui-fr")).dict],
};

const dicts = new Map<string, Dictionary>([["en", englishBase]]);
const loading = new Map<string, Promise<Dictionary>>();

async function assemble(code: Exclude<Locale, "en">): Promise<Dictionary> {
  try {
    const dict: Dictionary = Object.assign({}, englishBase, ...(await loaders[code]()));
    dicts.set(code, dict);
    return dict;
  } catch (error) {
    console.error(`The texts of "${code}" could not be loaded`, error);
    return englishBase;
  } finally {
    loading.delete(code);
  }
}

export const cachedDict = (code: Locale) => dicts.get(code);

/** The texts of a language over the English ones; two requests share one assembly. */
export function loadDict(code: Locale): Dictionary | Promise<Dictionary> {
  const ready = dicts.get(code);
  if (ready || code === "en") return ready ?? englishBase;
  const running = loading.get(code) ?? assemble(code);
  if (!dicts.has(code)) loading.set(code, running);
  return running;
}

export async function loadLocaleDict(code: Locale): Promise<void> {
  await loadDict(code);
}

// The likely language is assembled while the page still waits for its other answers.
void loadDict(readStoredLocale() ?? detectAppLocale());
