import remend, { type RemendOptions } from "remend";

/** Signs at the end of a text of which only the next characters tell what they mean. */
const loneSign = /(?:^|\n)[ \t>]*(?:[-+>$]|\d{1,3}[.)]?|#{1,6}|`{3}|=+|-+)$/;
const openSign = /(?<![\p{L}\p{N}])(?:[*_~]{1,3}|`{1,2}|!?\[)$/u;
const loneFence = /(?:^|\n)[ \t]*(?:`{1,3}|~{1,3})$/;
/** A link's text, whose address comes next; a box to check is none. */
const linkText = /\[(?![ x]\])([^[\]]*)\]$/;

/** A dollar beside a figure is money, and what stays open for long is no formula. */
const openFormula =
  /\$\$[^$]*$|(?<!\d\s?)\$(?![\s\d])(?:[^$\n]{0,60}|(?=[^$\n]*[\\^_{])[^$\n]{1,1000})$/;
const closedFormula = /\$\$[^$]+\$\$|\$[^\s$][^$\n]*\$/g;

/** A formula is shown once it is whole. */
function withoutOpenFormula(text: string): string {
  if (!text.includes("$")) return text;
  const start = text
    .replace(closedFormula, (formula) => "x".repeat(formula.length))
    .search(openFormula);
  return start < 0 ? text : text.slice(0, start);
}

/** Head, marks and a first row. */
const TABLE_ROWS = 3;

/** Tables come row by row, the first with its head: columns that take shape under the eyes can't be read. */
function withoutOpenRows(text: string): string {
  const lines = text.split("\n");
  const open = lines.pop() ?? "";
  const start = lines.findLastIndex((line) => !line.startsWith("|")) + 1;
  if (!open.startsWith("|") && (open || start === lines.length)) return text;
  return lines.slice(0, lines.length - start < TABLE_ROWS ? start : undefined).join("\n");
}

/** What is left out would make a text look otherwise than it does once it is finished. */
const emphasis: RemendOptions = {
  linkMode: "text-only",
  katex: false,
  comparisonOperators: false,
  singleTilde: false,
};

/** Markdown that breaks off, in the form that it will have when it goes on. */
export function complete(text: string): string {
  const known = withoutOpenFormula(withoutOpenRows(text).trimEnd())
    .replace(loneSign, "")
    .replace(openSign, "")
    .replace(linkText, "$1");
  return remend(known.trimEnd(), emphasis);
}

/** Code that breaks off: the beginning of its end isn't part of it. */
export const completeCode = (text: string) => text.replace(loneFence, "");
