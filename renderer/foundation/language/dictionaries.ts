/*
 * Assembles the dictionary of a language by laying its texts over the English ones, so that a key
 * without a translation still has a text. Finished dictionaries stay in one map and running
 * assemblies in another; a request looks in the first, then in the second, and only then starts
 * loading. A language that fails to load is answered in English and stays out of the finished
 * ones.
 */
import type { Dictionary } from "../../i18n/dictionary";
import { appDictEn } from "../../i18n/en";
import { appDictFr } from "../../i18n/fr";
import { uiDictEn } from "../../i18n/ui-en";
import { detectAppLocale, readStoredLocale, type TextLocale } from "./locales";

/**
 * Where both have a key, the later layer wins, here the kit's text.
 */
export const englishBase: Dictionary = { ...appDictEn, ...uiDictEn };

type Texts = Promise<{ readonly dict: Dictionary }>;

/**
 * The imports are already running when they get here, so the two files load side by side; their
 * order as layers is kept.
 */
const both = (...layers: Texts[]) => Promise.all(layers.map(async (layer) => (await layer).dict));

/** The layers of each further language; a new one needs an entry here and nothing else. */
const loaders: Record<Exclude<TextLocale, "en">, () => Promise<Dictionary[]>> = {
  // French application texts come with this module, and only the kit's part is fetched when
  // needed.
  fr: async () => [appDictFr, (await import("../../i18n/ui-fr")).dict],
  ar: () => both(import("../../i18n/languages/ar"), import("../../i18n/languages/ui-ar")),
  br: () => both(import("../../i18n/languages/br"), import("../../i18n/languages/ui-br")),
  bs: () => both(import("../../i18n/languages/bs"), import("../../i18n/languages/ui-bs")),
  da: () => both(import("../../i18n/languages/da"), import("../../i18n/languages/ui-da")),
  de: () => both(import("../../i18n/languages/de"), import("../../i18n/languages/ui-de")),
  es: () => both(import("../../i18n/languages/es"), import("../../i18n/languages/ui-es")),
  ja: () => both(import("../../i18n/languages/ja"), import("../../i18n/languages/ui-ja")),
  ko: () => both(import("../../i18n/languages/ko"), import("../../i18n/languages/ui-ko")),
  no: () => both(import("../../i18n/languages/no"), import("../../i18n/languages/ui-no")),
  pl: () => both(import("../../i18n/languages/pl"), import("../../i18n/languages/ui-pl")),
  ru: () => both(import("../../i18n/languages/ru"), import("../../i18n/languages/ui-ru")),
  th: () => both(import("../../i18n/languages/th"), import("../../i18n/languages/ui-th")),
  tr: () => both(import("../../i18n/languages/tr"), import("../../i18n/languages/ui-tr")),
  uk: () => both(import("../../i18n/languages/uk"), import("../../i18n/languages/ui-uk")),
  zh: () => both(import("../../i18n/languages/zh"), import("../../i18n/languages/ui-zh")),
  zht: () => both(import("../../i18n/languages/zht"), import("../../i18n/languages/ui-zht")),
};

/**
 * English is there from the start, which is why no loader exists for it.
 */
const dicts = new Map<string, Dictionary>([["en", englishBase]]);
const loading = new Map<string, Promise<Dictionary>>();

async function assemble(code: Exclude<TextLocale, "en">): Promise<Dictionary> {
  try {
    // The empty object comes first because Object.assign writes into its first argument, and
    // englishBase must stay English for the other languages.
    const dict: Dictionary = Object.assign({}, englishBase, ...(await loaders[code]()));
    dicts.set(code, dict);
    return dict;
  } catch (error) {
    console.error(`The texts of "${code}" could not be loaded`, error);
    // Nothing is put into dicts here, so a later request tries again instead of keeping English
    // for good.
    return englishBase;
  } finally {
    // Runs after success and failure alike; a failed promise left here would go on answering with
    // English.
    loading.delete(code);
  }
}

/**
 * Undefined until the language has been assembled; it never starts a load.
 */
export const cachedDict = (code: TextLocale) => dicts.get(code);

/** The texts of a language over the English ones; two requests share one assembly. */
export function loadDict(code: TextLocale): Dictionary | Promise<Dictionary> {
  const ready = dicts.get(code);
  // A finished dictionary is returned itself, not in a promise, so it can be used at once.
  if (ready || code === "en") return ready ?? englishBase;
  const running = loading.get(code) ?? assemble(code);
  // An assembly pauses at its first await before it gets here, so its own delete comes after this
  // set and no finished entry is left behind.
  if (!dicts.has(code)) loading.set(code, running);
  return running;
}

/**
 * For callers that only need to wait; it resolves after a failed load too.
 */
export async function loadLocaleDict(code: TextLocale): Promise<void> {
  await loadDict(code);
}

// The likely language is assembled while the page still waits for its other answers.
void loadDict(readStoredLocale() ?? detectAppLocale());
