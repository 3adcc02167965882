import type { appDictEn } from "./en";
import type { uiDictEn } from "./ui-en";

/** A key that screens may show: a misspelt one doesn't compile. */
export type TextKey = keyof typeof appDictEn | keyof typeof uiDictEn;

type Texts = typeof appDictEn & typeof uiDictEn;

/** What the placeholders of a text may be filled with; a misspelt name doesn't compile either. */
export type ValuesOf<Key extends TextKey> = {
  readonly [Name in Placeholder<Texts[Key]>]?: unknown;
};

/** Texts by key, in one language laid over English. */
export type Dictionary = Readonly<Record<string, string>>;

type Placeholder<Text> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Name | Placeholder<Rest>
  : never;

/** The text itself when it fills the English placeholders and no others, else a type that it can't have. */
type Faithful<Text, English> = [Placeholder<Text>, Placeholder<English>] extends [
  Placeholder<English>,
  Placeholder<Text>,
]
  ? Text
  : `needs {{${Placeholder<English>}}}`;

type Checked<Texts, English> = {
  [Key in keyof Texts]: Key extends keyof English ? Faithful<Texts[Key], English[Key]> : never;
};

/** Checks a language's texts against the English ones while compiling. */
export function translation<English extends Dictionary>() {
  return <const Texts extends Dictionary>(texts: Texts & Checked<Texts, English>): Texts => texts;
}
