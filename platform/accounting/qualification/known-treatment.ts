import { json, type Transaction } from "../core/database";
import { remember, subjectOf } from "../pieces/answers";
import type { Data, Piece } from "../pieces/facts";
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

/** Whoever told it of a subscription isn't asked again each month: the last answer goes on while all is as it was. */
export async function treatAsBefore(
  tx: Transaction,
  piece: Piece,
  chargesVat: boolean,
): Promise<boolean> {
  const { id, facts, read, data, thirdPartyId, answers } = piece;
  const isPurchase = facts.kind === "invoice" && facts.side === "purchase";
  if (!isPurchase || !thirdPartyId || answers.tva_treatment_undetermined) return false;
  if (vatQuestions(facts, chargesVat, undefined).length === 0) return false;
  const about = subjectOf("tva_treatment_undetermined", read);
  const last = await tx.first<{ answer: string }>(
    `SELECT told->>'answer' AS answer
     FROM document CROSS JOIN LATERAL (SELECT metadata #> '{answers,tva_treatment_undetermined}' AS told) AS given
     WHERE third_party_id = $1 AND id <> $2 AND told->'about' = $3::jsonb AND counts(document)
     ORDER BY doc_date DESC, created_at DESC LIMIT 1`,
    [thirdPartyId, id, json(about)],
  );
  if (last?.answer !== "usual" && last?.answer !== "exempt") return false;
  const { answer } = last;
  const told = answer === "usual" ? owedByBuyer : withOperation(data, untaxed);
  await remember(tx, id, "tva_treatment_undetermined", { answer, about, data: told });
  return true;
}
