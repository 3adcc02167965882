/*
 * Holds the screen and the PDF of the official forms against each other. For each form the rows of
 * the saved view go through the screen's grouping, and the cells of loadCells go through
 * printForm. Both sides get the same made-up amounts, and both are flattened to texts of label,
 * code and amount. The sorted texts must be equal, so a box that is lost, doubled or put on
 * another line shows up.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { toFormBlocks } from "../../../renderer/analytics/official-forms/blocks";
import { groupFormRows } from "../../../renderer/analytics/official-forms/form-rows";
import { type FormCell, isRate } from "../../../renderer/analytics/official-forms/rows";
import { loadCells } from "../declarations/cells";
import { printForm } from "../declarations/printed-form";
import { wholeCompany } from "../periods/scope";
import { writtenAmount } from "../records/form-columns";
import { savedViews } from "../views";
import { type Ledger, openLedger } from "./testing/ledger";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
  // The forms are read for this period, which needs no entries since the test puts in the amounts
  // itself.
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date)
     VALUES ('per_2026', 'EXERCICE', '2026-01-01', '2026-12-31')`,
  );
});
afterAll(() => ledger.close());

/** A title may stand before the label of its only total. */
const ownLabel = (label: string) => label.split(" — ").at(-1);

/** Each box that the screen shows, with its line, its code and its amount. */
function drawnBoxes(rows: readonly Record<string, unknown>[]): string[] {
  // groupFormRows takes each row as a list in the order of the columns, so the names come from the
  // first row and each row is spread in that order.
  const columns = Object.keys(rows[0] ?? {});
  const form = groupFormRows(
    columns,
    rows.map((row) => columns.map((column) => row[column])),
  );
  // Writes a box as the PDF is expected to: rates have a format of their own, and a checkbox reads
  // "Oui" because no amount given here is zero.
  const written = (label: string, cell: FormCell, column: string) =>
    [
      ownLabel(label),
      cell.code ?? "",
      column === "CHECKBOX" ? "Oui" : writtenAmount(cell.amount, isRate(column, cell)),
    ].join(" | ");
  return toFormBlocks(form.rows)
    .flatMap((block) => {
      // A section is only a title and has no boxes. Tables keep their lines under rows, other
      // blocks under lines.
      if (block.kind === "section") return [];
      return block.kind === "table" ? block.rows : block.lines;
    })
    .flatMap((line) => {
      if (line.kind !== "line") return [];
      const { label, cells, parts, checkbox, textField } = line;
      // One line can hold boxes in several places: its columns, its parts, a checkbox and a text
      // field. Cells marked as not applicable aren't boxes and are left out.
      return [
        ...Object.entries(cells).flatMap(([column, cell]) =>
          cell.isNotApplicable ? [] : written(label, cell, column),
        ),
        ...parts.map((part) => written(part.label, part, part.column)),
        ...(checkbox ? [written(label, checkbox, "CHECKBOX")] : []),
        ...(textField ? [written(label, textField, "TEXT")] : []),
      ];
    });
}

/** The same from the tables of the PDF. */
const printedBoxes = (sections: ReturnType<typeof printForm>): string[] =>
  sections
    .flatMap((section) => (section.kind === "table" ? section.rows : []))
    .flatMap(({ cells: [label = "", ...boxes], style }) =>
      style === "heading"
        ? []
        : boxes.flatMap((amount, place) =>
            place % 2 === 1 && amount
              ? [ownLabel(label), boxes[place - 1], amount].join(" | ")
              : [],
          ),
    );

test("screen and PDF show each box of each form once, with the same line, code and amount", async () => {
  const view = savedViews.find(({ name }) => name === "formulaire");
  const forms = await ledger.rows<{ code: string }>(
    "SELECT DISTINCT form_code AS code FROM ref_fiscal_form_cell",
  );
  // Keeps the loop from passing on an empty or much shortened list of forms.
  expect(forms.length).toBeGreaterThan(18);
  for (const { code } of forms) {
    const statement = view?.prepare({ form_code: code })(wholeCompany);
    const rows = await ledger.rows<Record<string, unknown>>(
      `${statement?.sql} ORDER BY ${statement?.order}`,
      statement?.values,
    );
    // Each box gets its place in the list as its amount: the third row is worth 3. As the amounts
    // differ, two boxes that trade places are noticed, which zeros would hide.
    const amounts = new Map(rows.map(({ cell_ref }, index) => [cell_ref, index + 1]));
    const cells = await ledger.write((tx) => loadCells(tx, "per_2026", [code]));
    // The text is emptied so that the made-up amount is what gets printed. In the printed rows a
    // code and its amount follow the label in pairs, so the amounts stand at the odd places.
    const printed = printForm(
      code,
      cells.map((cell) => ({
        ...cell,
        amount: amounts.get(cell.cell_ref) ?? null,
        text_value: null,
      })),
    );
    const drawn = drawnBoxes(rows.map((row) => ({ ...row, amount: amounts.get(row.cell_ref) })));
    // Sorted, because screen and PDF may go through a form in different orders. The code is there
    // to name the form when a comparison fails.
    expect({ code, boxes: drawn.toSorted() }).toEqual({
      code,
      boxes: printedBoxes(printed).toSorted(),
    });
    // The two sides could agree and still both lack a box, so the number drawn is also held
    // against the rows themselves, without titles and those of type EDI_ONLY.
    const boxes = rows.filter(({ row_type }) => !["SECTION", "EDI_ONLY"].includes(`${row_type}`));
    expect({ code, drawn: drawn.length }).toEqual({ code, drawn: boxes.length });
  }
});
