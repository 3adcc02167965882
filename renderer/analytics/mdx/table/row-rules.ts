/*
 * Reads rules from one text, parted by ";", and finds the tone of a row with them. Their order is
 * their rank: with "solde>1000:red;solde>0:amber", a row of 1500 takes red and one of 200 amber. A
 * part without a column, operator or colour is dropped, and the others still count.
 */
import type { Tone } from "../../../kit/tone";
import { cellOf } from "../../../tables/row";
import { mdxBadgeColorToVariant } from "../../sources/badges";

/** "solde>0:amber" tints the rows that it holds for. */
interface TableRule {
  readonly column: string;
  readonly operator: string;
  readonly value: string | number;
  readonly color: string;
}

/** Columns of a chart have French names, and the table beside it has the same. */
const expression = /^([\p{L}_][\p{L}\p{N}_-]*)\s*(>=|<=|!=|=|>|<)\s*(.*)$/su;

export const parseTableRules = (spec = ""): readonly TableRule[] =>
  spec.split(";").flatMap((part) => {
    const [written = "", color = ""] = part.split(":").map((text) => text.trim());
    const [, column, operator, given = ""] = expression.exec(written) ?? [];
    if (!column || !operator || !color) return [];
    // A blank value stays text, because Number("") is 0 and "solde=" would then match zeros.
    const value = given.trim() === "" || Number.isNaN(Number(given)) ? given : Number(given);
    return [{ column, operator, value, color }];
  });

const comparisons: Readonly<Record<string, (a: number, b: number) => boolean>> = {
  ">=": (a, b) => a >= b,
  "<=": (a, b) => a <= b,
  ">": (a, b) => a > b,
  "<": (a, b) => a < b,
};

function matchesTableRule(row: object, { column, operator, value }: TableRule): boolean {
  const cell = cellOf(row, column);
  // A missing cell matches no rule, not even "!=".
  if (cell === undefined || cell === null) return false;
  // The rule's value decides the type: a cell "12.50" is compared as 12.5 with 0, but as text with
  // a word.
  const own = typeof value === "number" ? Number(cell) : String(cell);
  if (Number.isNaN(own)) return false;
  if (operator === "=") return own === value;
  if (operator === "!=") return own !== value;
  // Order is for numbers alone: "nom>a" never holds.
  return (
    typeof own === "number" &&
    typeof value === "number" &&
    Boolean(comparisons[operator]?.(own, value))
  );
}

/** The tone of the first rule that holds for a row. */
export const toneOfRow = (row: object, rules: readonly TableRule[]): Tone | undefined => {
  const rule = rules.find((one) => matchesTableRule(row, one));
  return rule && mdxBadgeColorToVariant(rule.color);
};
