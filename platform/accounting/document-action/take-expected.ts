import { changedMeanwhile } from "../core/refusal";
import { isReversed } from "../core/reversed";
import type { ChangeCall } from "../core/tool";
import { reverseDocument } from "../entries/reverse";
import { awaitedAs, findAwaited } from "../evaluation/awaited-bills";
import { without } from "../manual-entries/expected-bills";
import { saveWithReversal } from "../manual-entries/save-entry";
import type { WrittenEntry } from "../manual-entries/written-entry";
import { remember } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { rejectPiece } from "./reject-piece";

/**
 * The bill that an entry expected is there: it counts alone. The entry goes, and with it the one by which the next
 * year takes it back; both come back when that bill turns out to be another one, or is deleted. Where the entry
 * expects other bills too, these stay.
 */
export async function takeExpected(call: ChangeCall, piece: Piece, answer: string): Promise<void> {
  const { tx } = call;
  const found = (await findAwaited(tx, piece)).find((one) => awaitedAs(one) === answer);
  if (!found) throw changedMeanwhile("Cette pièce a");
  const { entry, bill, expected } = found;
  const own = await tx.all<{ id: string; approved: boolean; mirrors: boolean }>(
    `SELECT id, metadata ? 'mirrors' AS mirrors, EXISTS (SELECT 1 FROM journal_entry_header header
       WHERE source_doc_id = document.id AND decision = 'APPROVED' AND NOT ${isReversed("header.id")}) AS approved
     FROM document WHERE counts(document)
       AND (id = $1 OR metadata->>'type_od' = 'extourne' AND metadata->>'mirrors' = $1)
     -- The approval of its reversal would end the other one for good.
     ORDER BY mirrors DESC`,
    [entry],
  );
  const [written] = await loadPieces(tx, [entry]);
  const data = written?.data as WrittenEntry | undefined;
  const rest = data ? without(data.lignes, expected) : [];
  const isApproved = own.some(({ id, approved }) => id === entry && approved);
  const isWhole = rest.length === 0;
  if (isWhole || isApproved) {
    for (const { id, approved } of own) {
      if (approved) await reverseDocument(call, id, undefined);
      else await rejectPiece(call, id, "Sa facture est arrivée");
      if (isWhole) await remember(tx, id, "bill_expected", { answer: "reject", about: [bill] });
    }
  }
  if (!data || isWhole) return;
  const isTakenBack = own.some(({ mirrors }) => mirrors);
  await saveWithReversal(
    call,
    { ...data, lignes: rest },
    isApproved ? undefined : entry,
    isTakenBack,
  );
}
