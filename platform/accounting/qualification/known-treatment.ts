import { goods } from "../core/accounts";
import { json, type Reader, type Transaction } from "../core/database";
import { advanceCategory } from "../pieces/amount-lines";
import { remember, subjectOf } from "../pieces/answers";
import type { Data, Facts, Piece } from "../pieces/facts";
import { isInUnion } from "../records/third-parties";
import { vatQuestions } from "./questions";

/** The supplier's country and the category of each line tell the rest. */
export const owedByBuyer: Data = { reverse_charge: true };
export const untaxed = "autres_non_imposables";
export const exported = "export_hors_ue";

export function withOperation(data: Data | null | undefined, value: string): Data {
  const others = data?.fiscal_categories;
  const operation = { category_type: "type_operation_tva", value };
  return { fiscal_categories: [...(Array.isArray(others) ? others : []), operation] };
}

/** Customs take the VAT on goods from outside the Union once they arrive: nobody owes any on their deposit. */
export async function isImport(tx: Reader, facts: Facts): Promise<boolean> {
  if (facts.kind !== "invoice" || facts.side === "sale" || isInUnion(facts.sender)) return false;
  const bought = facts.lines.filter(({ category }) => category !== advanceCategory);
  const other = await tx.first(
    `SELECT 1 FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND code = ANY ($1) AND account_code !~ $2`,
    [bought.map(({ category }) => category), goods.source],
  );
  return other === undefined;
}

/**
 * Whoever told it of a subscription, or of a customer overseas, isn't asked again each month: the last answer goes on
 * while all is as it was.
 */
export async function treatAsBefore(
  tx: Transaction,
  piece: Piece,
  chargesVat: boolean,
): Promise<boolean> {
  const { id, facts, read, data, thirdPartyId, answers } = piece;
  if (facts.kind !== "invoice" || !thirdPartyId || answers.tva_treatment_undetermined) return false;
  if (vatQuestions(facts, chargesVat, undefined).length === 0) return false;
  const about = subjectOf("tva_treatment_undetermined", read);
  if (facts.variant === "advance" && (await isImport(tx, facts))) {
    // No invoice for these goods is treated as their deposit was.
    const ofDeposit = [...about, "deposit"];
    const told = { answer: "exempt", about: ofDeposit, data: withOperation(data, untaxed) };
    await remember(tx, id, "tva_treatment_undetermined", told);
    return true;
  }
  const last = await tx.first<{ answer: string; operation: string | null }>(
    `SELECT told->>'answer' AS answer, jsonb_path_query_first(told,
       '$.data.fiscal_categories[*] ? (@.category_type == "type_operation_tva").value') #>> '{}' AS operation
     FROM document CROSS JOIN LATERAL (SELECT metadata #> '{answers,tva_treatment_undetermined}' AS told) AS given
     WHERE third_party_id = $1 AND id <> $2 AND told->'about' = $3::jsonb AND counts(document)
     ORDER BY doc_date DESC, created_at DESC LIMIT 1`,
    [thirdPartyId, id, json(about)],
  );
  if (last?.answer !== "usual" && last?.answer !== "exempt") return false;
  const { answer, operation } = last;
  const told = operation ? withOperation(data, operation) : owedByBuyer;
  await remember(tx, id, "tva_treatment_undetermined", { answer, about, data: told });
  return true;
}
