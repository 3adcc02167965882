/*
 * Holds the token rows for code, markdown and avatars. The first two are functions of the compact
 * flag: a palette gets colours computed from its own seeds, while plain seeds get mostly fixed
 * pairs of a light and a dark value. Nothing is resolved here; readCell later picks the cell for
 * the mode and looks it up or calls it. Both forms of a table must have the same names in the same
 * order, since the resolver's test compares them.
 */
import { rowsFor, type Table } from "./table";

/**
 * Cells of the form var(--text-weak) leave the lookup to the browser, so they follow an override
 * of that token without any work in the resolver. Entries such as "success.10" are read from a
 * scale and differ by theme even without a palette. For example, "syntax-string" with seeds is
 * #006656 in light mode and #00ceb9 in dark mode, while a palette computes it from its success
 * colour.
 */
export const syntax = (compact: boolean): Table => ({
  "syntax-comment": "var(--text-weak)",
  "syntax-regexp": "var(--text-base)",
  "syntax-string": compact ? (t) => t.content("success") : ["#006656", "#00ceb9"],
  "syntax-keyword": compact ? (t) => t.content("accent") : "var(--text-weak)",
  "syntax-primitive": compact ? (t) => t.content("primary") : ["#fb4804", "#ffba92"],
  "syntax-operator": ["var(--text-base)", "var(--text-weak)"],
  "syntax-variable": "var(--text-strong)",
  "syntax-property": compact ? (t) => t.content("info") : ["#ed6dc8", "#ff9ae2"],
  "syntax-type": compact ? (t) => t.content("warning") : ["#596600", "#ecf58c"],
  "syntax-constant": compact ? (t) => t.content("accent") : ["#007b80", "#93e9f6"],
  "syntax-punctuation": ["var(--text-base)", "var(--text-weak)"],
  "syntax-object": "var(--text-strong)",
  "syntax-success": "success.10",
  "syntax-warning": "amber.10",
  "syntax-critical": "error.10",
  "syntax-info": compact ? (t) => t.content("info") : ["#0092a8", "#93e9f6"],
  "syntax-diff-add": "diffAdd.10",
  "syntax-diff-delete": "diffDelete.10",
  "syntax-diff-unknown": "#ff0000",
});

/** The texts of a palette follow its final body text; the resolver sets them. */
export const markdown = (compact: boolean): Table =>
  compact
    ? {
        "markdown-heading": (t) => t.content("primary"),
        "markdown-text": (t) => t.body,
        "markdown-link": (t) => t.content("interactive"),
        "markdown-link-text": (t) => t.content("info"),
        "markdown-code": (t) => t.content("success"),
        "markdown-block-quote": (t) => t.content("warning"),
        "markdown-emph": (t) => t.content("warning"),
        "markdown-strong": (t) => t.content("accent"),
        "markdown-horizontal-rule": (t) => t.borderTone(0.22, 0.16),
        "markdown-list-item": (t) => t.content("interactive"),
        "markdown-list-enumeration": (t) => t.content("info"),
        "markdown-image": (t) => t.content("interactive"),
        "markdown-image-text": (t) => t.content("info"),
        "markdown-code-block": (t) => t.body,
      }
    : {
        "markdown-heading": ["#d68c27", "#9d7cd8"],
        "markdown-text": ["#1a1a1a", "#eeeeee"],
        "markdown-link": ["#3b7dd8", "#fab283"],
        "markdown-link-text": ["#318795", "#56b6c2"],
        "markdown-code": ["#3d9a57", "#7fd88f"],
        "markdown-block-quote": ["#b0851f", "#e5c07b"],
        "markdown-emph": ["#b0851f", "#e5c07b"],
        "markdown-strong": ["#d68c27", "#f5a742"],
        "markdown-horizontal-rule": ["#8a8a8a", "#808080"],
        "markdown-list-item": ["#3b7dd8", "#fab283"],
        "markdown-list-enumeration": ["#318795", "#56b6c2"],
        "markdown-image": ["#3b7dd8", "#fab283"],
        "markdown-image-text": ["#318795", "#56b6c2"],
        "markdown-code-block": ["#1a1a1a", "#eeeeee"],
      };

/**
 * Each entry holds a key, the background pair and the text pair, with light before dark. The const
 * assertion keeps the literal types; widened to string, the values would not fit a table cell.
 */
const avatarColours = [
  ["pink", ["#feeef8", "#501b3f"], ["#cd1d8d", "#e34ba9"]],
  ["mint", ["#e1fbf4", "#033a34"], ["#147d6f", "#95f3d9"]],
  ["orange", ["#fff1e7", "#5f2a06"], ["#ed5f00", "#ff802b"]],
  ["purple", ["#f9f1fe", "#432155"], ["#8445bc", "#9d5bd2"]],
  ["cyan", ["#e7f9fb", "#0f3058"], ["#0894b3", "#369eff"]],
  ["lime", ["#eefadc", "#2b3711"], ["#5d770d", "#c4f042"]],
] as const;

/**
 * All backgrounds come before all texts, and this order carries over to the resolved tokens. The
 * pink entry gives "avatar-background-pink" and "avatar-text-pink".
 */
export const avatars: Table = {
  ...rowsFor(avatarColours, ([key, background]) => ({ [`avatar-background-${key}`]: background })),
  ...rowsFor(avatarColours, ([key, , text]) => ({ [`avatar-text-${key}`]: text })),
};
