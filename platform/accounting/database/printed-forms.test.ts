import { afterAll, beforeAll, expect, test } from "vitest";
import { toFormBlocks } from "../../../renderer/analytics/official-forms/blocks";
import { groupFormRows } from "../../../renderer/analytics/official-forms/form-rows";
import { wholeCompany } from "../periods/scope";
import { savedViews } from "../views";
import { type Ledger, openLedger } from "./testing/ledger";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

test("each box of each form is drawn once, with its amount", async () => {
  const view = savedViews.find(({ name }) => name === "formulaire");
  const forms = await ledger.rows<{ code: string }>(
    "SELECT DISTINCT form_code AS code FROM ref_fiscal_form_cell",
  );
  expect(forms.length).toBeGreaterThan(18);
  for (const { code } of forms) {
    const statement = view?.prepare({ form_code: code })(wholeCompany);
    const cells = await ledger.rows<Record<string, unknown>>(
      `${statement?.sql} ORDER BY ${statement?.order}`,
      statement?.values,
    );
    const columns = Object.keys(cells[0] ?? {});
    const given = cells.map((cell, index) => ({ ...cell, amount: index + 1 }));
    const { rows } = groupFormRows(
      columns,
      given.map((cell) => columns.map((column) => (cell as Record<string, unknown>)[column])),
    );
    const drawn = toFormBlocks(rows)
      .flatMap((block) => {
        if (block.kind === "section") return [];
        return block.kind === "table" ? block.rows : block.lines;
      })
      .flatMap((line) =>
        line.kind === "line"
          ? [...Object.values(line.cells), ...line.parts, line.checkbox, line.textField]
          : [],
      )
      .flatMap((cell) => (cell?.ref ? [`${cell.ref} ${cell.amount}`] : []));
    const boxes = given.filter(
      (cell: Record<string, unknown>) => !["SECTION", "EDI_ONLY"].includes(`${cell.row_type}`),
    );
    expect({ code, boxes: drawn.toSorted() }).toEqual({
      code,
      boxes: boxes
        .map((cell: Record<string, unknown>) => `${cell.cell_ref} ${cell.amount}`)
        .toSorted(),
    });
  }
});
