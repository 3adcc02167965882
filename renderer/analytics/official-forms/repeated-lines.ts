/*
 * Prints repeated form lines as often as their cell links ask for. The rows are walked once: a
 * line that repeats is gathered with the adjacent lines of its group, and the whole block is then
 * copied with new labels. Headings, column rows and plain lines pass through unchanged, in their
 * order.
 */
import type { ByColumn, FormCell, FormLine, FormRow } from "./rows";

interface Repeat {
  readonly count: number;
  readonly start: number;
  readonly labels: string;
  readonly group: string | undefined;
}

function repeatOf(line: FormLine): Repeat | undefined {
  const cells = [...Object.values(line.cells), ...(line.textField ? [line.textField] : [])];
  // The first cell with a count of at least 2 decides for the whole line; the text field is looked
  // at last. A count of "3.7" becomes 3, and one that isn't a number is skipped.
  for (const { links } of cells) {
    const count = Math.floor(Number(links?.repeatable_count ?? 0));
    if (!links || !Number.isFinite(count) || count < 2) continue;
    const start = Math.floor(Number(links.repeatable_start ?? 1));
    const group = links.repeatable_group || undefined;
    return {
      count,
      start: Number.isFinite(start) ? start : 1,
      labels: links.repeatable_label_mode ?? (group ? "preserve" : "suffix"),
      group,
    };
  }
  return undefined;
}

const blank = <Cell extends FormCell>(cell: Cell): Cell => ({
  ...cell,
  amount: 0,
  text: null,
  isComputed: false,
});

const blankAll = (cells: ByColumn<FormCell>): ByColumn<FormCell> =>
  Object.fromEntries(Object.entries(cells).map(([column, cell]) => [column, blank(cell)]));

function copyOf(line: FormLine, repeat: Repeat, place: number, isBlank: boolean): FormLine {
  // With a start of 1, the copy at place 1 has the number 2: "Nom" becomes "Nom 2", or just "2" in
  // index mode.
  const number = repeat.start + place;
  const label =
    repeat.labels === "preserve"
      ? line.label
      : repeat.labels === "index"
        ? `${number}`
        : `${line.label} ${number}`;
  const copy = { ...line, label, isRepeated: true };
  if (!isBlank) return copy;
  return {
    ...copy,
    cells: blankAll(line.cells),
    parts: line.parts.map(blank),
    checkbox: line.checkbox && blank(line.checkbox),
    textField: line.textField && blank(line.textField),
  };
}

/**
 * Lines that the paper form prints several times, alone or as a block. The books know one set of
 * values: it fills the first copy.
 */
export function repeatLines(rows: readonly FormRow[], hasAmounts: boolean): FormRow[] {
  const repeated: FormRow[] = [];
  for (let index = 0; index < rows.length; ) {
    const row = rows[index] as FormRow;
    const repeat = row.kind === "line" ? repeatOf(row) : undefined;
    if (row.kind !== "line" || !repeat) {
      repeated.push(row);
      index++;
      continue;
    }
    const block = [row];
    // Only lines directly below join the block; a heading or a line of another group ends it. The
    // count, start and label mode of the first line then hold for them all.
    for (const next of repeat.group ? rows.slice(index + 1) : []) {
      if (next.kind !== "line" || repeatOf(next)?.group !== repeat.group) break;
      block.push(next);
    }
    // Lines A and B with a count of 2 give A, B, A, B, not A, A, B, B.
    for (let place = 0; place < repeat.count; place++) {
      repeated.push(...block.map((line) => copyOf(line, repeat, place, hasAmounts && place > 0)));
    }
    // Steps over the whole block, or its later lines would be repeated once more.
    index += block.length;
  }
  return repeated;
}
