/** The languages of the application, in the order in which they are offered. */
export const APP_LOCALES = ["en", "fr"] as const;

export type Locale = (typeof APP_LOCALES)[number];

/** Languages that have their texts, but that no setting offers. */
export const FURTHER_LOCALES = [
  "ar",
  "br",
  "bs",
  "da",
  "de",
  "es",
  "ja",
  "ko",
  "no",
  "pl",
  "ru",
  "th",
  "tr",
  "uk",
  "zh",
  "zht",
] as const;

export type TextLocale = Locale | (typeof FURTHER_LOCALES)[number];

const isLocale = (value: unknown): value is Locale =>
  APP_LOCALES.some((locale) => locale === value);

export const normalizeLocale = (value: unknown): Locale => (isLocale(value) ? value : "en");

/** The system's languages, the preferred one first. */
export function systemLanguages(): readonly string[] {
  if (typeof navigator !== "object") return [];
  const languages = navigator.languages?.length ? navigator.languages : [navigator.language];
  return languages.filter(Boolean).map((language) => language.toLowerCase());
}

export function detectAppLocale(languages = systemLanguages()): Locale {
  for (const language of languages) {
    const locale = APP_LOCALES.find((code) => language.startsWith(code));
    if (locale) return locale;
  }
  return "en";
}

/** The language that a page without the desktop's stores keeps in its own storage. */
export function readStoredLocale(): Locale | undefined {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem("ferrolin.global.dat:language") ?? "");
    const locale = (stored as { locale?: unknown } | null)?.locale;
    return typeof locale === "string" ? normalizeLocale(locale) : undefined;
  } catch {
    return undefined;
  }
}
