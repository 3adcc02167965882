import {
  type DesktopDictionary,
  type DesktopKey,
  type DesktopLocale,
  desktopDicts,
} from "../../i18n/desktop";
import { resolveTemplate, type TemplateValues } from "../../i18n/template";
import { systemLanguages } from "./locales";

/** Locales whose code is not what the system's language begins with. */
const otherCodes: Readonly<Record<string, DesktopLocale>> = { nb: "no", nn: "no", pt: "br" };

const isLocale = (value: unknown): value is DesktopLocale =>
  typeof value === "string" && Object.hasOwn(desktopDicts, value);

function localeOf(language: string): DesktopLocale | undefined {
  const code = language.slice(0, 2);
  if (code === "zh" && language.includes("hant")) return "zht";
  // Breton begins with the code under which Brazilian Portuguese is kept.
  if (code === "br") return undefined;
  return otherCodes[code] ?? (isLocale(code) ? code : undefined);
}

export function detectLocale(languages = systemLanguages()): DesktopLocale {
  return languages.map(localeOf).find((locale) => locale !== undefined) ?? "en";
}

export function parseStored(value: unknown): unknown {
  if (typeof value !== "string") return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}

/** The locale that a stored value names, alone or in a record. */
export function pickLocale(value: unknown): DesktopLocale | undefined {
  const named =
    typeof value === "object" && value !== null && "locale" in value ? value.locale : value;
  return isLocale(named) ? named : undefined;
}

export const build = (locale: DesktopLocale): DesktopDictionary => desktopDicts[locale];

let locale = detectLocale();
let init: Promise<DesktopLocale> | undefined;

/** From the next start on, the pickers follow the language that the user chose. */
export function initI18n(): Promise<DesktopLocale> {
  init ??= window.api
    .storeGet("ferrolin.global.dat", "language")
    .catch(() => null)
    .then((stored) => {
      locale = pickLocale(parseStored(stored)) ?? locale;
      return locale;
    });
  return init;
}

export function t(key: DesktopKey, values?: TemplateValues): string {
  return resolveTemplate(build(locale)[key], values);
}
