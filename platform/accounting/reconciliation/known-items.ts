import { z } from "zod";
import type { Reader } from "../core/database";
import { optional, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { formatAmount, toCents } from "../records/money";
import type { MoneySource } from "../records/reconciliation";

/** For forms, which stay open while others work. Whoever leaves it out is held back by nothing. */
export const knownItems = optional(z.array(text)).describe(
  "Ids of all reconciliation items of these pieces and movements, as they were read. Leave it out unless you know them all.",
);

interface Item {
  readonly amount: number;
  readonly source_kind: MoneySource;
  readonly movement: string | null;
  /** Or what it was recorded as, without one. */
  readonly piece: string | null;
}

interface Concerned {
  readonly pieces?: readonly string[];
  readonly group?: string | undefined;
  readonly movements?: readonly string[];
}

/**
 * Two windows may note the same payment in one instant, and a call may come again because its answer was
 * lost: what was decided on other grounds than the books' own isn't carried out, and says what has changed.
 */
export async function refuseOutdated(
  tx: Reader,
  known: readonly string[] | undefined,
  { pieces = [], group, movements = [] }: Concerned,
): Promise<void> {
  if (!known) return;
  const added = await tx.all<Item>(
    `SELECT item.amount, source_kind, txn.label AS movement,
       coalesce(party.name, document.label, filename, category.label,
         CASE recon.metadata->>'mode' WHEN 'LOST_DOC' THEN 'une pièce perdue' END) AS piece
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     LEFT JOIN bank_transaction txn ON txn.id = txn_id
     LEFT JOIN document ON document.id = doc_id
     LEFT JOIN third_party party ON party.id = third_party_id
     LEFT JOIN source_file file ON file.id = source_file_id
     LEFT JOIN ref_fiscal_category category ON category_type = 'accounting_category'
       AND category.code = item.metadata->>'direct_category'
     WHERE (doc_id = ANY ($1) OR recon.id = $2 OR txn_id = ANY ($3)) AND item.id <> ALL ($4)
       AND (doc_id IS NOT NULL OR recon.metadata->>'mode' IS DISTINCT FROM 'WAITING_471')
     ORDER BY item.created_at, item.id`,
    [pieces, group, movements, known],
  );
  const kept = await tx.all("SELECT FROM reconciliation_item WHERE id = ANY ($1)", [known]);
  const isGone = kept.length < new Set(known).size;
  if (added.length === 0 && !isGone) return;
  const what = isGone ? "Modifié" : "Noté";
  const news =
    added.length > 0
      ? `${what} entre-temps\u00a0: ${added.map(told).join("\u00a0; ")}.`
      : "Ce rapprochement a été supprimé entre-temps.";
  throw new Refusal(`${news} Vérifiez avant de recommencer.`, { code: "outdated" });
}

function told({ amount, source_kind, movement, piece }: Item): string {
  const ways = {
    BANK: `par le mouvement «\u00a0${movement}\u00a0»`,
    CASH: "en espèces",
    CCA: "par le dirigeant",
    INSURER: "par un assureur",
  };
  return `${formatAmount(toCents(amount))} ${ways[source_kind]}${piece ? ` pour ${piece}` : ""}`;
}
