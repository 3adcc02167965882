import type { Reader } from "../core/database";
import { uncountedStages } from "../records/stages";

/** Numbers of the deposits that a customer was billed; another's "12" may be any word of a line. */
export async function depositsOf(tx: Reader, buyer: string): Promise<readonly string[]> {
  const deposits = await tx.all<{ number: string }>(
    `SELECT extract_json->>'numero_facture' AS number
     FROM document JOIN source_file file ON file.id = source_file_id
     JOIN third_party party ON party.id = third_party_id
     WHERE nature = 'ACOMPTE_CLIENT' AND lower(party.name) = lower($1)
       AND extract_json->>'numero_facture' <> ''`,
    [buyer],
  );
  return deposits.map(({ number }) => number);
}

/** What its customer paid in advance and no invoice names or takes off: he pays what stands on the paper. */
export async function askToDeduct(tx: Reader, buyer: string): Promise<readonly string[]> {
  const deposits = await tx.all<{ number: string }>(
    `SELECT deposit.metadata->>'invoice_number' AS number
     FROM document deposit JOIN third_party party ON party.id = third_party_id
     WHERE nature = 'ACOMPTE_CLIENT' AND stage NOT IN ${uncountedStages}
       AND lower(party.name) = lower($1) AND deposit.metadata->>'invoice_number' <> ''
       AND NOT EXISTS (
         SELECT FROM document final JOIN source_file file ON file.id = final.source_file_id
         WHERE final.third_party_id = party.id AND final.nature = 'FACTURE_CLIENT'
           AND final.stage NOT IN ${uncountedStages}
           AND (strpos(extract_json->>'lignes_economiques', deposit.metadata->>'invoice_number') > 0
             OR final.metadata->'answers'->'advance_to_deduct'->'about' ? deposit.id))
     ORDER BY doc_date, deposit.id`,
    [buyer],
  );
  return deposits.map(
    ({ number }) =>
      `Acompte à déduire\u00a0? Ajoutez une ligne «\u00a0Acompte ${number}\u00a0», de son montant HT en négatif.`,
  );
}
