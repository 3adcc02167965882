import type { TextKey, ValuesOf } from "./dictionary";

export type TemplateValues = Readonly<Record<string, unknown>>;

/** Gives the text of a dictionary key, its placeholders filled. */
export type Translate = <Key extends TextKey>(key: Key, values?: ValuesOf<Key>) => string;

/** Fills `{{name}}` placeholders; without values a text stays as it is, for callers that fill it. */
export function resolveTemplate(text: string, values?: TemplateValues): string {
  if (!values) return text;
  return text.replace(/\{\{\s*([^}]+?)\s*\}\}/g, (_, name: string) => {
    const value = values[name];
    return value === undefined ? "" : String(value);
  });
}
