import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import type { Day } from "../records/days";
import { saveEntry } from "./save-entry";

interface TaxedYear {
  readonly end: Day;
  readonly label: string;
  readonly tax: number | null;
  readonly is_told: boolean;
}

/** Books the tax that an exercise owes, as its return will compute it. */
export async function bookCorporateTax(call: ChangeCall, periodId: string): Promise<string> {
  const year = await call.tx.first<TaxedYear>(
    `SELECT end_date AS "end", metadata->>'label' AS label,
       (SELECT amount FROM form_cell_values(id, '2572') WHERE cell_ref = '108') AS tax,
       EXISTS (SELECT 1 FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE exercise_id = period.id AND decision <> 'REJECTED' AND account_code LIKE '695%') AS is_told
     FROM period WHERE id = $1 AND type = 'EXERCICE'`,
    [periodId],
  );
  if (!year) throw notFound("Cet exercice n’existe pas.");
  if (year.is_told) throw new Refusal("L’impôt de cet exercice est déjà comptabilisé.");
  if (!year.tax) throw new Refusal("Cet exercice n’a pas de bénéfice imposable.");
  const libelle = `Impôt sur les sociétés, ${year.label}`;
  const line = { libelle, debit: null, credit: null, tiers_name: null };
  const entry = {
    type_od: "impot_societes",
    date_piece: year.end,
    libelle,
    justification: "Calculé d’après le résultat fiscal de l’exercice",
    lignes: [
      { ...line, compte: "695", debit: year.tax },
      { ...line, compte: "444", credit: year.tax },
    ],
  };
  return saveEntry(call, entry, {});
}
