/*
 * Ends what is still open on a paid invoice with an entry labelled "Escompte". The terms depend on
 * whether the invoice is a sale, suggestEnding proposes the lines, and a query adds the party, the
 * number and the last payment day. These come together in one entry for saveEntry, and the label
 * also goes into the detail of the call.
 */
import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { saveEntry } from "../manual-entries/save-entry";
import { suggestEnding } from "../manual-entries/written-off";
import { firstOpenDay, isVatOver } from "../periods/locks";
import type { Piece } from "../pieces/facts";
import { type Day, todayIso } from "../records/days";
import { discountTerms } from "../records/given-up";

interface Paid {
  readonly party: string | null;
  readonly number: string | null;
  /** Of its last payment. */
  readonly day: Day | null;
}

/** What is left of a paid invoice is a discount: an entry ends it, with the VAT in it. */
export async function takeDiscount(call: ChangeCall, { id, facts }: Piece): Promise<void> {
  const { tx } = call;
  const { type_od, result, justification } = discountTerms(
    facts.kind === "invoice" && facts.side === "sale",
  );
  const lines = await suggestEnding(tx, id, { result, part: undefined });
  const paid = await tx.first<Paid>(
    `SELECT party.name AS party, document.metadata->>'invoice_number' AS number, (
       SELECT max(value_date) FROM reconciliation_item
       JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
       WHERE doc_id = document.id) AS day
     FROM document LEFT JOIN third_party party ON party.id = third_party_id WHERE document.id = $1`,
    [id],
  );
  // Without lines to propose, or without the document itself, the call is refused before anything
  // is written.
  if (!lines || !paid) throw changedMeanwhile("Cette pièce a");
  // max() over no rows gives null, so a piece without a matched bank payment takes today's date.
  const day = paid.day ?? todayIso();
  // A missing party or number drops out without leaving a double space.
  const libelle = ["Escompte", paid.party, paid.number].filter(Boolean).join(" ");
  // The entry bears the day of the payment unless VAT is over for that day and an open day is
  // found. Where none is found, the payment day stays.
  const entry = {
    type_od,
    date_piece: ((await isVatOver(tx, day)) && (await firstOpenDay(tx))) || day,
    libelle,
    justification,
    lignes: lines.map((line) => ({
      ...line,
      libelle,
      tiers_name: "document_id" in line ? paid.party : null,
    })),
  };
  await saveEntry(call, entry, {});
  call.detail(libelle);
}
