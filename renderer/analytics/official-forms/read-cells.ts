import { readJson, recordOf, textOf, textOrNull } from "../../foundation/values";
import type { CellLinks, FormCell } from "./rows";

/** A cell as the books give it, or a heading when it has no column. */
export interface SourceCell extends FormCell {
  readonly label: string;
  readonly type: string;
  readonly column: string | null;
  readonly order: number;
  readonly depth: number;
  readonly amountBefore: number | null;
}

const toNumber = (value: unknown) => {
  const number = Number(value ?? 0);
  return Number.isNaN(number) ? 0 : number;
};

function readLinks(value: unknown): CellLinks | null {
  if (typeof value !== "string") return value ? recordOf(value) : null;
  const links = readJson(value);
  return links === undefined ? null : recordOf(links);
}

/** Cells for a base and its tax are named after the box that they share. */
const boxOfRef = (ref: string) => /^([A-Z0-9]+)_(BASE_HT|TAXE)$/.exec(ref)?.[1] ?? null;

export function readCells(
  columns: readonly string[],
  rows: readonly (readonly unknown[])[],
): SourceCell[] {
  const places = new Map(columns.map((name, place) => [name, place]));
  return rows.map((row) => {
    const field = (name: string) => row[places.get(name) ?? -1] ?? null;
    const ref = textOrNull(field("cell_ref"));
    const code = textOf(field("pdf_code"));
    const type = textOf(field("row_type"));
    const before = field("amount_n1");
    const text = field("text_value");
    const isComputed = type === "CALCULATION" || Boolean(field("computed"));
    const links = readLinks(field("cross_refs"));
    const box = code.trim() ? code : boxOfRef(ref ?? "");
    return {
      ref,
      code: box,
      label: textOf(field("cell_label")),
      type,
      column: textOrNull(field("column_type")),
      parent: textOrNull(field("column_group")),
      order: toNumber(field("display_order")),
      depth: toNumber(field("depth")),
      isComputed,
      // A part without a box of its own is reported with its line.
      isToReport: type === "DECLARATIVE" && !isComputed && (box !== null || !links?.contained_in),
      isNotApplicable: Boolean(field("not_applicable")),
      links,
      amount: toNumber(field("amount")),
      amountBefore: before === null ? null : toNumber(before),
      text: text === null ? null : String(text),
    };
  });
}
