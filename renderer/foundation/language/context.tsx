/*
 * Keeps the window's language and gives screens its texts. The chosen locale lies in a persisted
 * store; a change of it makes the resource load another dictionary, while an effect writes the
 * locale to the document and to a cookie. The translate function reads from that resource, so
 * texts on screen change without a reload, and the bridge hands the same function to the kit.
 */
import { createEffect, createResource, type ParentProps } from "solid-js";
import { createStore } from "solid-js/store";
import { resolveTemplate, type Translate } from "../../i18n/template";
import { I18nProvider } from "../../i18n/ui";
import { createSimpleContext } from "../../kit/context";
import { persisted } from "../storage/persisted";
import { Persist } from "../storage/targets";
import { cachedDict, englishBase, loadDict } from "./dictionaries";
import {
  APP_LOCALES,
  detectAppLocale,
  type Locale,
  normalizeLocale,
  readStoredLocale,
} from "./locales";

/** How numbers and dates are written in each language. */
const INTL: Readonly<Record<Locale, string>> = { en: "en", fr: "fr" };

/**
 * In seconds, as Max-Age wants it: 365 days of 86,400.
 */
const YEAR = 31_536_000;

const cookie = (code: string) =>
  `fe_locale=${encodeURIComponent(code)}; Path=/; Max-Age=${YEAR}; SameSite=Lax`;

export const { provider: LanguageProvider, use: useLanguage } = createSimpleContext({
  name: "Language",
  gate: false,
  init: (props: { locale?: Locale }) => {
    // Only the starting value: a language found in the persisted store replaces it, even one given
    // by the caller.
    const initial = props.locale ?? readStoredLocale() ?? detectAppLocale();
    const [stored, setStored] = persisted(
      { ...Persist.global("language", ["language.v1"]), isLive: true },
      createStore<{ locale: string }>({ locale: initial }),
    );
    // The store holds any string, so it is checked at each reading: "de" gives "en".
    const locale = () => normalizeLocale(stored.locale);

    // With an initial value there is text to draw before the first load ends.
    const [dict] = createResource(locale, loadDict, {
      initialValue: cachedDict(initial) ?? englishBase,
    });

    const t: Translate = (key, values) => {
      // The last language goes on speaking until the next one is there.
      const text = (dict.latest ?? englishBase)[key];
      // A key without a text shows itself rather than a blank.
      return resolveTemplate(text ?? key, values);
    };

    createEffect(() => {
      document.documentElement.lang = locale();
      // biome-ignore lint/suspicious/noDocumentCookie: the page's only cookie
      document.cookie = cookie(locale());
    });

    return {
      locale,
      intl: () => INTL[locale()],
      locales: APP_LOCALES,
      label: (code: Locale) => t(`language.${code}`),
      t,
      setLocale: (code: string) => setStored("locale", normalizeLocale(code)),
    };
  },
});

/** Lets the kit's components speak the window's language. */
export function UiI18nBridge(props: ParentProps) {
  const language = useLanguage();
  return (
    <I18nProvider value={{ locale: language.intl, t: language.t }}>{props.children}</I18nProvider>
  );
}
