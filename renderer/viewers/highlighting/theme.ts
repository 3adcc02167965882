/*
 * Builds the theme that code is coloured with, in which each colour is a reference to a CSS
 * variable. The table of scopes and the one of semantic kinds hold bare variable names; both are
 * turned into `var(--…)` once, when the module loads. The highlighter registers the result, and
 * the page's tokenizer and the worker pools ask for it by name. In `coloured-code.ts` such a
 * reference ends up as the `color` style of a span, where the browser resolves it.
 */
import type { ThemeRegistration } from "shiki";

/** Its colours are the page's own variables: a change of theme recolours code without reading it again. */
const colour = (variable: string) => `var(--${variable})`;

/**
 * Scopes are split at a comma and a blank, so both are needed between two of them. A blank alone
 * belongs to the scope: "string variable" means a variable inside of a string. The variable goes
 * without its leading dashes, and `undefined` sets a font style but no colour. The order of rows
 * counts: `meta.export.default` stands in two of them and ends up with `syntax-unknown`, not
 * `syntax-type`.
 */
type Rule = readonly [scopes: string, variable: string | undefined, fontStyle?: string];

/** Scopes stand between commas; of two rules for one scope the later wins. */
const rules: readonly Rule[] = [
  ["comment, punctuation.definition.comment, string.comment", "syntax-comment"],
  ["entity.other.attribute-name", "syntax-property"],
  [
    "constant, entity.name.constant, variable.other.constant, variable.language, entity",
    "syntax-constant",
  ],
  ["entity.name, meta.export.default, meta.definition.variable", "syntax-type"],
  ["meta.object.member", "syntax-primitive"],
  [
    "variable.parameter.function, meta.jsx.children, meta.block, meta.tag.attributes, entity.name.constant, meta.embedded.expression, meta.template.expression, string.other.begin.yaml, string.other.end.yaml",
    "syntax-punctuation",
  ],
  ["entity.name.function, support.type.primitive", "syntax-primitive"],
  ["support.class.component", "syntax-type"],
  ["keyword", "syntax-keyword"],
  [
    "keyword.operator, storage.type.function.arrow, punctuation.separator.key-value.css, entity.name.tag.yaml, punctuation.separator.key-value.mapping.yaml",
    "syntax-operator",
  ],
  ["storage, storage.type", "syntax-keyword"],
  ["storage.modifier.package, storage.modifier.import, storage.type.java", "syntax-primitive"],
  [
    "string, punctuation.definition.string, string punctuation.section.embedded source, entity.name.tag",
    "syntax-string",
  ],
  ["support", "syntax-primitive"],
  [
    "support.type.object.module, variable.other.object, support.type.property-name.css",
    "syntax-object",
  ],
  ["meta.property-name", "syntax-property"],
  ["variable", "syntax-variable"],
  ["variable.other", "syntax-variable"],
  [
    "invalid.broken, invalid.illegal, invalid.unimplemented, invalid.deprecated, message.error, markup.deleted, meta.diff.header.from-file, punctuation.definition.deleted, brackethighlighter.unmatched, token.error-token",
    "syntax-critical",
  ],
  ["carriage-return", "syntax-keyword"],
  ["string source", "syntax-variable"],
  ["string variable", "syntax-constant"],
  [
    "source.regexp, string.regexp, string.regexp.character-class, string.regexp constant.character.escape, string.regexp source.ruby.embedded, string.regexp string.regexp.arbitrary-repitition",
    "syntax-regexp",
  ],
  ["support.constant", "syntax-primitive"],
  ["support.variable", "syntax-variable"],
  ["meta.module-reference", "syntax-info"],
  ["punctuation.definition.list.begin.markdown", "syntax-punctuation"],
  ["markup.heading, markup.heading entity.name", "syntax-info", "bold"],
  ["markup.quote", "syntax-info"],
  ["markup.italic", undefined, "italic"],
  ["markup.bold", "text-strong", "bold"],
  [
    "markup.raw, markup.inserted, meta.diff.header.to-file, punctuation.definition.inserted, markup.changed, punctuation.definition.changed, markup.ignored, markup.untracked",
    "text-base",
  ],
  ["meta.diff.range", "syntax-unknown", "bold"],
  ["meta.diff.header", "syntax-unknown"],
  ["meta.separator", "syntax-unknown", "bold"],
  ["meta.output", "syntax-unknown"],
  ["meta.export.default", "syntax-unknown"],
  [
    "brackethighlighter.tag, brackethighlighter.curly, brackethighlighter.round, brackethighlighter.square, brackethighlighter.angle, brackethighlighter.quote",
    "syntax-unknown",
  ],
  ["constant.other.reference.link, string.other.link", "syntax-unknown", "underline"],
  ["token.info-token", "syntax-info"],
  ["token.warn-token", "syntax-warning"],
  ["token.debug-token", "syntax-info"],
];

/**
 * Colours by kind of symbol instead of by scope; a dot adds a modifier to the kind. This table and
 * `rules` don't know of each other: to give comments another variable, change both.
 */
const semanticColours = {
  comment: "syntax-comment",
  string: "syntax-string",
  number: "syntax-constant",
  regexp: "syntax-regexp",
  keyword: "syntax-keyword",
  variable: "syntax-variable",
  parameter: "syntax-variable",
  property: "syntax-property",
  function: "syntax-primitive",
  method: "syntax-primitive",
  type: "syntax-type",
  class: "syntax-type",
  namespace: "syntax-type",
  enumMember: "syntax-primitive",
  "variable.constant": "syntax-constant",
  "variable.defaultLibrary": "syntax-unknown",
};

/**
 * The name is both the key the theme is registered under and its own `name`. Whoever asks for the
 * theme should use this constant, as a differing string would not find it.
 */
export const CODE_THEME = "Ferrolin";

/**
 * Settings that a row lacks are left out altogether. The row for `markup.italic` becomes `{ scope:
 * ["markup.italic"], settings: { fontStyle: "italic" } }`; without the check its colour would be
 * `var(--undefined)`. Text that no rule matches falls back to `editor.foreground`.
 */
export const codeTheme: ThemeRegistration = {
  name: CODE_THEME,
  colors: {
    "editor.background": colour("color-background-stronger"),
    "editor.foreground": colour("text-base"),
    "gitDecoration.addedResourceForeground": colour("syntax-diff-add"),
    "gitDecoration.deletedResourceForeground": colour("syntax-diff-delete"),
  },
  tokenColors: rules.map(([scopes, variable, fontStyle]) => ({
    scope: scopes.split(", "),
    settings: {
      ...(variable && { foreground: colour(variable) }),
      ...(fontStyle && { fontStyle }),
    },
  })),
  semanticTokenColors: Object.fromEntries(
    Object.entries(semanticColours).map(([kind, variable]) => [kind, colour(variable)]),
  ),
};
