import { isDeepStrictEqual } from "node:util";
import { cameAlong, isUntouched } from "../core/came-along";
import type { Transaction } from "../core/database";
import type { CompanyFacts } from "./company-facts";
import type { Correction } from "./corrections";
import { type Counterparty, counterpartyOf, findFitting, recordOf } from "./third-parties";

/** A third party that came with a piece says what the piece says, also once that was corrected. */
export async function followParties(
  tx: Transaction,
  corrections: readonly Correction[],
  company: CompanyFacts | undefined,
): Promise<void> {
  for (const { piece, former } of corrections) {
    const before = counterpartyOf(former, company);
    const now = counterpartyOf(piece.facts, company);
    if (before && now) await renewParty(tx, piece.id, before, now);
    if (!before || now) continue;
    await tx.run(
      "UPDATE document SET third_party_id = NULL, metadata = metadata - 'counterparty' WHERE id = $1",
      [piece.id],
    );
  }
}

/**
 * Only while nothing else names it, and nobody else is meant now: his own record counts then. What someone
 * typed otherwise stays.
 */
export async function renewParty(
  tx: Transaction,
  documentId: string,
  before: Counterparty,
  now: Counterparty,
): Promise<void> {
  const [former, next] = [recordOf(before), recordOf(now)];
  const party = await tx.first<typeof former & { readonly id: string }>(
    `SELECT party.id, party.name, role, registration_number, vat_number, address, country_code
     FROM third_party party JOIN document piece ON third_party_id = party.id
     WHERE piece.id = $1 AND (party.name = $2 OR $2 = $3) AND ${cameAlong("third_party", "party.id")}
       AND NOT EXISTS (SELECT FROM document WHERE third_party_id = party.id AND id <> $1)
       AND NOT EXISTS (SELECT FROM commitment
         WHERE third_party_id = party.id AND source_doc_id IS DISTINCT FROM $1)
       AND NOT EXISTS (SELECT FROM journal_entry_line line
         JOIN journal_entry_header header ON header.id = header_id
         LEFT JOIN document written ON written.id = source_doc_id
         WHERE line.third_party_id = party.id
           AND (decision = 'APPROVED' OR written.nature IN ('OD', 'OPENING_BALANCES')))`,
    [documentId, former.name, next.name],
  );
  if (!party || (await findFitting(tx, now, party.id)).length > 0) return;
  const keys = Object.keys(next) as (keyof typeof next)[];
  const followed = keys.filter((key) => isSame(party[key], former[key]));
  await tx.update(
    "third_party",
    party.id,
    Object.fromEntries(followed.map((key) => [key, next[key]])),
  );
}

/** As the database keeps it: without members that have no value. */
const isSame = (one: unknown, other: unknown) =>
  isDeepStrictEqual(JSON.parse(JSON.stringify(one)), JSON.parse(JSON.stringify(other)));

/** Those whom a misread piece has brought go with its correction. */
export const clearParties = (tx: Transaction, ids: readonly unknown[]): Promise<number> =>
  ids.length === 0
    ? Promise.resolve(0)
    : tx.run(
        `DELETE FROM third_party party WHERE id = ANY ($1) AND ${isUntouched("third_party", "party.id")}
       AND NOT EXISTS (SELECT FROM document WHERE third_party_id = party.id)
       AND NOT EXISTS (SELECT FROM commitment WHERE third_party_id = party.id)
       AND NOT EXISTS (SELECT FROM journal_entry_line WHERE third_party_id = party.id)
       AND NOT EXISTS (SELECT FROM lettering_group WHERE third_party_id = party.id)`,
        [ids],
      );
