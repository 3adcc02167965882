/*
 * Books the corporate tax of an ended exercise as the difference between what its return computes
 * and what is already on the tax accounts. bookCorporateTax saves the told deductions first, reads
 * tax, profit and booked amount together, and refuses when the year isn't ready or nothing has
 * changed. A difference becomes an entry between 695 and 444; without one, only the profit and the
 * tax are noted. That note, on the last tax document or else on the period, lets the next call
 * tell whether the profit has changed since.
 */
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { lossesPlace } from "../declarations/amounts-to-tell";
import { saveInputs } from "../declarations/inputs";
import { exemptDividendsPlace } from "../declarations/subsidiary-dividends";
import { type EndingPeriod, refuseIncomplete, refuseUnended } from "../periods/year-end";
import { formatAmount, subtract, toCents, toEuros } from "../records/money";
import type { TaxDeduction } from "../records/workflow-actions";
import { saveEntry } from "./save-entry";

interface TaxedYear extends EndingPeriod {
  /**
   * Null when the return gives no value, which is not the same as a tax of 0.
   */
  readonly tax: number | null;
  /** Profit before tax of approved entries: the return counts no others. */
  readonly profit: number;
  /**
   * Unlike the profit, this counts entries that still wait for approval, so a second call doesn't
   * book the same tax again.
   */
  readonly booked: number;
  /** The entry that was computed last, and on which profit. Without tax the exercise itself tells that. */
  readonly last_id: string | null;
  readonly taxed: number | null;
}

type Deductions = { readonly [name in TaxDeduction["name"]]?: number | undefined };

/**
 * Each function gets the name of the annual return and gives the form and cell to fill. A new
 * deduction without a place here fails to compile.
 */
const places = {
  former_losses: lossesPlace,
  exempt_dividends: exemptDividendsPlace,
} satisfies Record<TaxDeduction["name"], unknown>;

/** Books the tax that an exercise owes, as its return will compute it, or what has changed of it since. */
export async function bookCorporateTax(call: ChangeCall, periodId: string, deductions: Deductions) {
  const { tx } = call;
  // Must come before the query, which reads the tax that the return computes.
  await tellDeductions(call, periodId, deductions);
  const year = await tx.first<TaxedYear>(
    `SELECT period.id, type, start_date, end_date, managed_externally,
       period.metadata->>'label' AS label,
       -- Reductions are told for the return of the tax, whose period is its own.
       (SELECT amount FROM period declared, form_cell_values(declared.id, '2572')
        WHERE declared.type = 'IS_SOLDE' AND declared.end_date = period.end_date
          AND cell_ref = '119') AS tax,
       coalesce(profit, 0) AS profit,
       coalesce(booked, 0) AS booked, last.id AS last_id,
       coalesce(last.metadata->>'taxed', period.metadata->>'taxed')::numeric AS taxed
     FROM period
     CROSS JOIN LATERAL (
       SELECT sum(credit - debit) FILTER (
           WHERE account_code !~ '^69[59]' AND decision = 'APPROVED') AS profit,
         sum(debit - credit) FILTER (WHERE account_code ~ '^69[59]') AS booked
       FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE exercise_id = period.id AND decision <> 'REJECTED' AND account_code ~ '^[67]'
     ) AS told
     LEFT JOIN LATERAL (
       SELECT id, metadata FROM document
       WHERE metadata->>'type_od' = 'impot_societes' AND doc_date = end_date
         AND counts(document)
       ORDER BY created_at DESC, id DESC LIMIT 1
     ) AS last ON true
     WHERE period.id = $1 AND type = 'EXERCICE'`,
    [periodId],
  );
  if (!year) throw notFound("Cet exercice n’existe pas.");
  await refuseUnended(tx, year, "tax");
  const { end_date, label, profit, booked, last_id, taxed } = year;
  // What waits of the tax itself is corrected by the next entry.
  const ofTax = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'type_od' = 'impot_societes'",
  );
  await refuseIncomplete(
    tx,
    year,
    "tax",
    ({ document_id }) => !ofTax.some(({ id }) => id === document_id),
  );
  const isCorrected = booked !== 0;
  // Subtracted in cents, so that no rounding rest passes for a difference. A tax of 5000 with 4200
  // booked leaves 800 due; a tax of 4000 leaves -200.
  const due = toEuros(subtract(toCents(year.tax ?? 0), toCents(booked)));
  // Whoever booked another tax by hand knows why.
  if (isCorrected && (taxed === null || (taxed === profit && due === 0))) {
    // Reached when the tax was booked without a noted profit, or when both profit and tax are as
    // they were. A changed profit goes on even if the tax stays equal, to be noted below.
    throw new Refusal("L’impôt de cet exercice est déjà comptabilisé.");
  }
  const amount = year.tax ?? 0;
  const told = {
    amount,
    profit,
    message: `${amount > 0 ? `Impôt de ${formatAmount(toCents(amount))}` : "Aucun impôt n’est dû"}, pour un résultat de ${formatAmount(toCents(profit))} avant impôt.`,
  };
  if (due === 0) {
    // A profit whose tax comes to 0, say after former losses, is let through and noted. A loss
    // with nothing booked is refused.
    if (year.tax === null || (profit <= 0 && !isCorrected)) {
      throw new Refusal("Cet exercice n’a pas de bénéfice imposable.");
    }
    // The query looks in the same two places, the document first.
    const table = last_id ? "document" : "period";
    await tx.run(
      `UPDATE ${table} SET metadata = metadata
         || jsonb_build_object('taxed', $2::numeric, 'tax', $3::numeric) WHERE id = $1`,
      [last_id ?? year.id, profit, amount],
    );
    return { ...told, id: last_id };
  }
  const libelle = `${isCorrected ? "Correction de l’impôt" : "Impôt"} sur les sociétés, ${label}`;
  const line = { libelle, debit: null, credit: null, tiers_name: null };
  // A tax that fell is booked the other way round, so the amounts below are never negative.
  const [debited, credited] = due > 0 ? ["695", "444"] : ["444", "695"];
  const entry = {
    type_od: "impot_societes",
    date_piece: end_date,
    libelle,
    justification: "Calculé d’après le résultat fiscal de l’exercice",
    lignes: [
      { ...line, compte: debited, debit: Math.abs(due) },
      { ...line, compte: credited, credit: Math.abs(due) },
    ],
  };
  // The next call finds this document by its type and date, and compares the profit with the one
  // noted here.
  return {
    ...told,
    id: await saveEntry(call, entry, { metadata: { taxed: profit, tax: amount } }),
  };
}

/** Its return deducts them before the tax is computed. */
async function tellDeductions(call: ChangeCall, periodId: string, told: Deductions): Promise<void> {
  const year = await call.tx.first<{ regime: string | null }>(
    "SELECT regime_fiscal AS regime FROM period, settings_on(end_date) WHERE period.id = $1",
    [periodId],
  );
  const annualReturn = `LIASSE_${year?.regime ?? "RSI"}`;
  for (const [name, placeIn] of Object.entries(places)) {
    const amount = told[name as TaxDeduction["name"]];
    const { form_code, cell_ref } = placeIn(annualReturn);
    // A deduction that isn't mentioned keeps what was saved before; a 0 is passed on, and so can
    // replace an earlier amount.
    if (amount !== undefined) await saveInputs(call, periodId, form_code, [{ cell_ref, amount }]);
  }
}
