import { isUntouched } from "../core/came-along";
import { json, type Transaction } from "../core/database";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { regularInstalments } from "../records/instalments";
import { toEuros, total } from "../records/money";

const usualLabels = { LEASE: "Bail", LOAN: "Emprunt", GUARANTEE: "Garantie", OTHER: "Engagement" };

/** Condition in SQL on `commitment`: it says what was read, and nobody has made it his own. */
const isAsRead = `metadata ? 'automatic' AND ${isUntouched("commitment", "commitment.id")}`;

/**
 * A contract binds as soon as it was read: forecast and closing know what it makes due, by its printed list
 * or else by its terms. It follows what is corrected there, until someone changes it. One that someone deletes
 * does not come back.
 */
export async function recordContract(tx: Transaction, piece: Piece): Promise<void> {
  const { id, facts } = piece;
  if (facts.kind !== "commitment") return;
  const [known] = await tx.all<{ id: string; follows: boolean }>(
    `SELECT id, ${isAsRead} AS follows FROM commitment WHERE source_doc_id = $1 ORDER BY follows`,
    [id],
  );
  if (known && !known.follows) return;
  const contract = await contractOf(tx, piece);
  if (!contract) {
    if (known) await clearContracts(tx, [known.id]);
    return;
  }
  const { due, ...terms } = contract;
  if (known) {
    await tx.update("commitment", known.id, terms);
    return planInstalments(tx, known.id, due);
  }
  const first = await tx.run(
    `UPDATE document SET metadata = metadata || '{"contract_recorded": true}'
     WHERE id = $1 AND NOT metadata ? 'contract_recorded'`,
    [id],
  );
  if (first === 0) return;
  const metadata = { automatic: true };
  const commitment = await tx.insert("commitment", { ...terms, source_doc_id: id, metadata });
  await planInstalments(tx, commitment, due);
}

/** What they make due since the books begin: these may begin on another day than when the contracts were read. */
export async function recordContractsAnew(tx: Transaction): Promise<void> {
  const read = await tx.all<{ id: string }>(
    `SELECT source_doc_id AS id FROM commitment WHERE source_doc_id IS NOT NULL AND ${isAsRead}`,
  );
  const ids = read.map(({ id }) => id);
  for (const piece of await loadPieces(tx, ids)) await recordContract(tx, piece);
}

/** What was due before the books was paid elsewhere, and the leases of an SCI are paid to it. */
async function contractOf(tx: Transaction, { facts, thirdPartyId }: Piece) {
  if (facts.kind !== "commitment") return undefined;
  const { type, instalments, terms, label, partner } = facts;
  const listed = instalments.map(({ date, total }) => ({
    due_date: date,
    amount: toEuros(total),
  }));
  const days = listed.map(({ due_date }) => due_date).sort();
  const start_date = days[0] ?? facts.date;
  const isLandlord = "SELECT FROM fiscal_settings WHERE categorie_activite = 'SCI'";
  if (!start_date || (type === "LEASE" && (await tx.first(isLandlord)))) return undefined;
  const end_date = terms.end_date && terms.end_date >= start_date ? terms.end_date : null;
  const isListed = listed.length > 0;
  return {
    type,
    label: label ?? partner ?? usualLabels[type],
    third_party_id: thirdPartyId,
    start_date,
    ...(isListed
      ? { end_date: days.at(-1), frequency: null, period_amount: null }
      : { ...terms, end_date }),
    due: isListed ? listed : regularInstalments({ ...terms, start_date, end_date }),
  };
}

/** The bank tells anew which of them were paid. */
async function planInstalments(
  tx: Transaction,
  id: string,
  due: readonly { readonly due_date: string; readonly amount: number }[],
): Promise<void> {
  const wanted = `SELECT due_date, amount::numeric(14,2)
    FROM jsonb_to_recordset($2) AS due (due_date date, amount numeric)
    WHERE due_date >= (SELECT books_begin())`;
  const planned = "SELECT due_date, amount FROM commitment_schedule WHERE commitment_id = $1";
  const differs = await tx.first(
    `(${wanted} EXCEPT ALL ${planned}) UNION ALL (${planned} EXCEPT ALL ${wanted}) LIMIT 1`,
    [id, json(due)],
  );
  if (!differs) return;
  await tx.run("DELETE FROM commitment_schedule WHERE commitment_id = $1", [id]);
  const kept = await tx.all<{ amount: number }>(
    `INSERT INTO commitment_schedule (commitment_id, due_date, amount)
     SELECT $1, * FROM (${wanted}) due RETURNING amount`,
    [id, json(due)],
  );
  const sum = total(kept.map(({ amount }) => amount));
  await tx.update("commitment", id, { total_amount: toEuros(sum) });
}

/** Contracts whose paper is gone, put aside, or none after all: these, or those of these pieces. */
export async function clearContracts(
  tx: Transaction,
  ids: readonly unknown[],
  pieces: readonly unknown[] = [],
): Promise<number> {
  if (ids.length + pieces.length === 0) return 0;
  const cleared = await tx.all<{ piece: string | null }>(
    `DELETE FROM commitment WHERE ${isAsRead} AND (id = ANY ($1)
       OR source_doc_id IN (SELECT id FROM document
         WHERE id = ANY ($2) AND (nature <> 'ENGAGEMENT' OR NOT counts(document))))
     RETURNING source_doc_id AS piece`,
    [ids, pieces],
  );
  if (cleared.length === 0) return 0;
  // Whoever takes the paper for a contract again means it.
  await tx.run(
    "UPDATE document SET metadata = metadata - 'contract_recorded' WHERE id = ANY ($1)",
    [cleared.flatMap(({ piece }) => piece ?? [])],
  );
  return cleared.length;
}
