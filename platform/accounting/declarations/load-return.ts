import type { Reader } from "../core/database";
import { type FormCell, loadCells } from "./cells";
import type { Filing } from "./filing";
import { publishedAccounts } from "./formalities";
import { type ReturnSummary, summarize } from "./return";

/** A form as the books stand, with the figures that it is compared by once they change. */
export async function loadReturn(
  tx: Reader,
  filing: Filing,
): Promise<{ readonly cells: readonly FormCell[]; readonly summary: ReturnSummary }> {
  const cells = await loadCells(tx, filing.period_id, filing.members);
  const summary = summarize(filing, filing.members, cells);
  if (filing.code !== "DEPOT_COMPTES") return { cells, summary };
  const accounts = await publishedAccounts(tx, filing.period_id);
  const { payload } = summarize(filing, accounts.forms, accounts.cells);
  // Under names of their own: a form's own name stands for the annual return that was filed.
  const published = Object.entries(payload).map(([form, values]) => [`accounts ${form}`, values]);
  return {
    cells,
    summary: { ...summary, payload: { ...summary.payload, ...Object.fromEntries(published) } },
  };
}
