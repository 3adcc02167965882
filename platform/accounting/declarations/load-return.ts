import type { Reader } from "../core/database";
import { loadLaw } from "../core/law";
import { type FormCell, loadCells } from "./cells";
import type { Filing } from "./filing";
import { formalitySections, publishedAccounts } from "./formalities";
import { type Payload, type ReturnSummary, summarize } from "./return";

/** A form as the books stand, with the figures that it is compared by once they change. */
export async function loadReturn(
  tx: Reader,
  filing: Filing,
): Promise<{ readonly cells: readonly FormCell[]; readonly summary: ReturnSummary }> {
  const cells = await loadCells(tx, filing.period_id, filing.members);
  const summary = summarize(filing, filing.members, cells, await loadLaw(tx));
  if (filing.form_type !== "FORMALITE") return { cells, summary };
  const payload =
    filing.code === "DEPOT_COMPTES"
      ? await accountsPayload(tx, filing)
      : await proofPayload(tx, filing);
  return { cells, summary: { ...summary, payload: { ...summary.payload, ...payload } } };
}

async function accountsPayload(tx: Reader, filing: Filing): Promise<Payload> {
  const accounts = await publishedAccounts(tx, filing.period_id);
  const { payload } = summarize(filing, accounts.forms, accounts.cells, await loadLaw(tx));
  // Under names of their own: a form's own name stands for the annual return that was filed.
  return Object.fromEntries(
    Object.entries(payload).map(([form, values]) => [`accounts ${form}`, values]),
  );
}

/** A proof has no form: it is known by the rows that it prints. */
async function proofPayload(tx: Reader, filing: Filing): Promise<Payload> {
  const rows = (await formalitySections(tx, filing))
    .flat()
    .flatMap((section) => (section.kind === "table" ? section.rows : []));
  const text_value = rows.map(({ cells }) => cells.join("\t")).join("\n");
  return { proof: { rows: { amount: null, text_value } } };
}
