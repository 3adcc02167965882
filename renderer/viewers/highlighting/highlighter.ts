import { getSharedHighlighter, registerCustomTheme } from "@pierre/diffs";
import { bundledLanguages } from "shiki/langs";
import { CODE_THEME, codeTheme } from "./theme";

registerCustomTheme(CODE_THEME, async () => codeTheme);

/** A page holds one kind at a time, so every viewer and worker asks for this one. */
export const HIGHLIGHTER = "shiki-wasm";

/** Whether there is a grammar for a language; all others are shown as "text". */
export const isKnownLanguage = (language: string) => Object.hasOwn(bundledLanguages, language);

/** The page's one highlighter, with the grammar of a known language. */
export const loadHighlighter = (language: string) =>
  getSharedHighlighter({
    themes: [CODE_THEME],
    langs: [language],
    preferredHighlighter: HIGHLIGHTER,
  });
