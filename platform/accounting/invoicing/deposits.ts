import type { Reader, Transaction } from "../core/database";
import { answerSql } from "../pieces/answers";

/** Numbers of the deposits that a customer was billed; another's "12" may be any word of a line. */
export async function depositsOf(tx: Reader, buyer: string): Promise<readonly string[]> {
  const deposits = await tx.all<{ number: string }>(
    `SELECT extract_json->>'numero_facture' AS number
     FROM document JOIN source_file file ON file.id = source_file_id
     JOIN third_party party ON party.id = third_party_id
     WHERE nature = 'ACOMPTE_CLIENT' AND counts(document) AND lower(party.name) = lower($1)
       AND extract_json->>'numero_facture' <> ''`,
    [buyer],
  );
  return deposits.map(({ number }) => number);
}

/** "Non" by mistake would stay for good: whoever changes the invoice is asked once more. */
export async function askAgain(tx: Transaction, id: string): Promise<void> {
  await tx.run(
    `UPDATE document SET metadata = metadata #- '{answers,advance_to_deduct}'
     WHERE id = $1 AND ${answerSql("document", "advance_to_deduct")} = 'keep'`,
    [id],
  );
}

/** What an invoice asks about deposits is best answered before its customer has the paper. */
export async function depositQuestion(tx: Reader, id: string): Promise<readonly string[]> {
  const asked = await tx.all<{ text: string }>(
    `SELECT question->>'description' AS text
     FROM document CROSS JOIN jsonb_array_elements(blocking_reasons) question
     WHERE document.id = $1 AND question->>'code' = 'advance_to_deduct'`,
    [id],
  );
  return asked.map(({ text }) => `${text} Répondez sur la pièce avant de l’envoyer.`);
}
