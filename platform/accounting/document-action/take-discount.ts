import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { saveEntry } from "../manual-entries/save-entry";
import { suggestEnding } from "../manual-entries/written-off";
import { closedPeriod, firstOpenDay, isVatDeclared } from "../periods/locks";
import type { Piece } from "../pieces/facts";
import { type Day, todayIso } from "../records/days";

interface Paid {
  readonly party: string | null;
  readonly number: string | null;
  /** Of its last payment. */
  readonly day: Day | null;
}

/** What is left of a paid invoice is a discount: an entry ends it, with the VAT in it. */
export async function takeDiscount(call: ChangeCall, { id, facts }: Piece): Promise<void> {
  const { tx } = call;
  const isSale = facts.kind === "invoice" && facts.side === "sale";
  const result = isSale ? "665" : "765";
  const lines = await suggestEnding(tx, id, { result, part: undefined });
  const paid = await tx.first<Paid>(
    `SELECT party.name AS party, document.metadata->>'invoice_number' AS number, (
       SELECT max(value_date) FROM reconciliation_item
       JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
       WHERE doc_id = document.id) AS day
     FROM document LEFT JOIN third_party party ON party.id = third_party_id WHERE document.id = $1`,
    [id],
  );
  if (!lines || !paid) throw changedMeanwhile("Cette pièce a");
  const day = paid.day ?? todayIso();
  const isLate = (await isVatDeclared(tx, day)) || (await closedPeriod(tx, day, true));
  const libelle = ["Escompte", paid.party, paid.number].filter(Boolean).join(" ");
  const entry = {
    type_od: isSale ? "escompte_accorde" : "escompte_obtenu",
    date_piece: (isLate && (await firstOpenDay(tx))) || day,
    libelle,
    justification: "Retenu à son règlement",
    lignes: lines.map((line) => ({
      ...line,
      libelle,
      tiers_name: "document_id" in line ? paid.party : null,
    })),
  };
  await saveEntry(call, entry, {});
  call.detail(libelle);
}
