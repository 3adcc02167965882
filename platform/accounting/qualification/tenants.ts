import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";

/** Who pays rent. What nobody billed has no name. */
export interface Tenant {
  readonly name: string | null;
  /** His rent bears VAT, as that of a shop or of a garage let alone may. */
  readonly isTaxed: boolean;
}

export const loadTenants = (tx: Reader) =>
  tx.all<Tenant>(
    `SELECT DISTINCT party.name, EXISTS (SELECT FROM journal_entry_line tax
       WHERE tax.header_id = header.id AND tax.account_code LIKE '445%') AS "isTaxed"
     FROM journal_entry_line rent JOIN journal_entry_header header ON header.id = header_id
     LEFT JOIN document bill ON bill.id = source_doc_id AND nature = 'FACTURE_CLIENT'
     LEFT JOIN third_party party ON party.id = bill.third_party_id
     WHERE rent.account_code LIKE '752%' AND credit > 0 AND decision <> 'REJECTED'
       AND charges_vat(entry_date) AND NOT ${isReversed("header.id")}`,
  );

/** A first rent tells what the landlord's purchases are for. */
export const tenantTies: TiesOf = (changed) => [
  [
    changed
      .in("journal_entry_line")
      .values("account_code")
      .filter((code) => /^752/.test(String(code))),
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND ${inWork}
       AND nature IN ('FACTURE_FOURNISSEUR', 'AVOIR_FOURNISSEUR', 'ACOMPTE_FOURNISSEUR', 'FRAIS')`,
  ],
];
