import { json, type Transaction } from "../core/database";
import { findFiling } from "./filing";
import { loadFacts } from "./load-facts";
import { loadReturn } from "./load-return";
import { namedIn } from "./named";
import { remarksOn } from "./remarks";

interface Prepared {
  readonly id: string;
  readonly period_id: string;
  readonly form_code: string;
}

/** What is to be checked of a prepared return may change while its figures stay. */
export async function renewRemarks(
  tx: Transaction,
  { id, period_id, form_code }: Prepared,
): Promise<void> {
  const filing = await findFiling(tx, period_id, form_code);
  const { cells } = await loadReturn(tx, filing);
  const { facts } = await loadFacts(tx, filing, cells);
  const to_check = remarksOn(facts);
  await tx.update("fiscal_declaration", id, { to_check, named: json(namedIn(facts, to_check)) });
}

/** An update may remark on more than the version that prepared these returns. */
export async function renewAllRemarks(tx: Transaction): Promise<void> {
  const prepared = await tx.all<Prepared>(
    `SELECT declaration.id, period_id, form_code FROM fiscal_declaration declaration
     JOIN fiscal_obligation USING (period_id, form_code)
     WHERE state = 'PREPARED' AND submitted_at IS NULL`,
  );
  for (const one of prepared) await renewRemarks(tx, one);
}
