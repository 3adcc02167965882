import type { ChangeCall } from "../core/tool";
import { type Item, toldApart } from "../reconciliation/items";
import { isInTakings } from "../reconciliation/on-account";

/** Whoever said that his till counts all invoices learns from a payment that it doesn't: others are left out too. */
export async function tellWhatTillLacks(
  { tx, tellAtEnd }: ChangeCall,
  items: readonly Pick<Item, "doc_id" | "metadata">[],
): Promise<void> {
  const [invoice] = await tx.all<{ readonly name: string }>(
    `SELECT piece_name(document) AS name FROM document WHERE id = ANY ($1) AND ${isInTakings}
       AND EXISTS (SELECT FROM sales_source WHERE answers @> '[{"about": "invoices", "answer": "all"}]')`,
    [toldApart(items)],
  );
  if (!invoice) return;
  const remark = `«\u00a0${invoice.name}\u00a0» n’est donc pas dans votre caisse. Si elle n’a que les ventes payées sur place, dites-le dans les paramètres, «\u00a0Informations\u00a0», «\u00a0Caisse et encaissements\u00a0»\u00a0: vos autres factures compteront aussi.`;
  tellAtEnd(async () => ({ to_check: [remark] }));
}
