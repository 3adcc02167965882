import { isDeepStrictEqual } from "node:util";
import { cameAlong, isUntouched } from "../core/came-along";
import { asStored, type Transaction } from "../core/database";
import { plainName } from "../records/names";
import type { CompanyFacts } from "./company-facts";
import type { Correction, Removal } from "./corrections";
import type { Piece } from "./facts";
import { loadPiecesOf } from "./load";
import {
  type Counterparty,
  counterpartyKey,
  counterpartyOf,
  findFitting,
  matching,
  type PartyRecord,
  recordOf,
} from "./third-parties";

/** A third party that came with a piece says what its pieces say, also once one was corrected, or is gone. */
export async function followParties(
  tx: Transaction,
  corrections: readonly Correction[],
  removals: readonly Removal[],
  company: CompanyFacts | undefined,
): Promise<void> {
  for (const removal of removals) {
    const before = counterpartyOf(removal.readBefore, company);
    if (before) await renewParty(tx, removal, { before }, company);
  }
  for (const { piece, readBefore } of corrections) {
    const before = counterpartyOf(readBefore, company);
    const now = counterpartyOf(piece.facts, company);
    if (before && now) await renewParty(tx, piece, { before, now }, company);
    if (!before || (now && !(await wasChosenFor(tx, piece, before, now)))) continue;
    await tx.run(
      "UPDATE document SET third_party_id = NULL, metadata = metadata - 'counterparty' WHERE id = $1",
      [piece.id],
    );
  }
}

/** Whose bill it is was answered for the name that was read beside a number, and the name was another one. */
async function wasChosenFor(
  tx: Transaction,
  { thirdPartyId }: Piece,
  before: Counterparty,
  now: Counterparty,
): Promise<boolean> {
  const isNumbered = counterpartyKey(before) === counterpartyKey(now);
  if (!isNumbered || plainName(before.party.name) === plainName(now.party.name)) return false;
  const chosen = await tx.all<PartyRecord>(
    "SELECT name, registration_number, vat_number FROM third_party WHERE id = $1",
    [thirdPartyId],
  );
  return chosen.length > 0 && matching(chosen, now.party).length === 0;
}

/**
 * The record says what any of the pieces says that name it; what someone typed otherwise stays. Where another
 * record fits a piece that has this one for itself, it goes there.
 */
async function renewParty(
  tx: Transaction,
  piece: Pick<Removal, "id" | "thirdPartyId">,
  { before, now }: { readonly before: Counterparty; readonly now?: Counterparty },
  company: CompanyFacts | undefined,
): Promise<void> {
  const [former, next] = [recordOf(before), now && recordOf(now)];
  if (next && isSame(former, next)) return;
  const party = await tx.first<PartyRecord & { readonly id: string; readonly was_booked: boolean }>(
    `SELECT id, name, role, registration_number, vat_number, address, country_code, EXISTS (
         SELECT FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
         WHERE line.third_party_id = party.id AND source_doc_id = $2 AND decision = 'APPROVED')
         AS was_booked
     FROM third_party party WHERE id = $1 AND ${cameAlong("third_party", "party.id")}
       AND NOT EXISTS (SELECT FROM journal_entry_line line
         JOIN journal_entry_header header ON header.id = header_id
         LEFT JOIN document written ON written.id = source_doc_id
         WHERE line.third_party_id = party.id AND source_txn_id IS NULL
           AND reversal_of_header_id IS NULL
           AND (source_doc_id IS NULL OR written.nature IN ('OD', 'OPENING_BALANCES')))`,
    [piece.thirdPartyId, piece.id],
  );
  if (!party) return;
  const others = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE third_party_id = $1 AND id <> $2",
    [party.id, piece.id],
  );
  const pieces = (await loadPiecesOf(tx, others)).flatMap(({ id, facts }) => {
    const other = counterpartyOf(facts, company);
    return other ? [{ id, other }] : [];
  });
  const told = pieces.map(({ other }) => recordOf(other));
  if (others.length > told.length && told.length === 0) return;
  // What was booked, and taken back since, bears the former name.
  const isOther = party.was_booked && former.name !== next?.name;
  if (now && next && !isOther) {
    const stays =
      told.length > 0
        ? matching(told, now.party).length > 0
        : (await findFitting(tx, now, party.id)).length === 0;
    if (stays) told.push(next);
  }
  const news = (Object.keys(former) as (keyof PartyRecord)[]).flatMap((key) => {
    const isTyped = !isSame(party[key], former[key]);
    if (isTyped || told.some((record) => isSame(record[key], party[key]))) return [];
    const found = told.find((record) => record[key] && !isSame(record[key], {})) ?? told[0];
    return found ? [[key, found[key]]] : [];
  });
  const changes = Object.fromEntries(news);
  await tx.update("third_party", party.id, changes);
  // Who came here by a number that was misread goes to his own record.
  const strangers = pieces.filter(
    ({ other }) =>
      matching([party], other.party).length > 0 &&
      matching([{ ...party, ...changes }], other.party).length === 0,
  );
  await tx.run(
    `UPDATE document SET third_party_id = NULL, metadata = metadata - 'counterparty'
     WHERE id = ANY ($1) AND NOT EXISTS (
       SELECT FROM journal_entry_header WHERE source_doc_id = document.id AND decision = 'APPROVED')`,
    [strangers.map(({ id }) => id)],
  );
}

const isSame = (one: unknown, other: unknown) =>
  isDeepStrictEqual(asStored({ one }), asStored({ one: other }));

/** In SQL, of a third `party`: nothing in the books names it. */
export const isUnnamed = `NOT EXISTS (SELECT FROM document WHERE third_party_id = party.id)
  AND NOT EXISTS (SELECT FROM commitment WHERE third_party_id = party.id)
  AND NOT EXISTS (SELECT FROM journal_entry_line WHERE third_party_id = party.id)
  AND NOT EXISTS (SELECT FROM lettering_group WHERE third_party_id = party.id)`;

/** Those whom a misread piece has brought go with its correction. */
export async function clearParties(tx: Transaction, ids: readonly unknown[]): Promise<number> {
  if (ids.length === 0) return 0;
  return tx.run(
    `DELETE FROM third_party party WHERE id = ANY ($1) AND ${isUntouched("third_party", "party.id")} AND ${isUnnamed}`,
    [ids],
  );
}

/** Whom a misread piece made a client too is none once it was put right. */
export async function narrowRoles(tx: Transaction, ids: readonly unknown[]): Promise<number> {
  if (ids.length === 0) return 0;
  return tx.run(
    `UPDATE third_party party SET role = told.role
     FROM (SELECT third_party_id AS id, min(side) AS role
       FROM document, LATERAL (
         SELECT CASE WHEN nature LIKE '%_CLIENT' THEN 'CLIENT' ELSE 'SUPPLIER' END AS side) AS told
       WHERE third_party_id = ANY ($1) GROUP BY third_party_id HAVING min(side) = max(side)) AS told
     WHERE party.id = told.id AND party.role = 'BOTH' AND ${isUntouched("third_party", "party.id")}
       AND NOT EXISTS (SELECT FROM journal_entry_line WHERE third_party_id = party.id
         AND account_code LIKE CASE told.role WHEN 'CLIENT' THEN '40%' ELSE '41%' END)`,
    [ids],
  );
}
