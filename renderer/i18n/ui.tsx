import { type Accessor, createContext, type ParentProps, useContext } from "solid-js";
import { resolveTemplate, type Translate } from "./template";
import { uiDictEn } from "./ui-en";

/** What the kit's components take their words from. */
export interface UiI18n {
  readonly locale: Accessor<string>;
  readonly t: Translate;
}

const texts: Readonly<Record<string, string>> = uiDictEn;

/** The kit speaks English where no window gave it a language. */
const fallback: UiI18n = {
  locale: () => "en",
  t: (key, values) => resolveTemplate(texts[key] ?? key, values),
};

const I18nContext = createContext<UiI18n>(fallback);

export function I18nProvider(props: ParentProps<{ value: UiI18n }>) {
  return <I18nContext.Provider value={props.value}>{props.children}</I18nContext.Provider>;
}

export const useI18n = () => useContext(I18nContext);
