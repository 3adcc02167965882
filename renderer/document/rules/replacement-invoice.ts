import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { REPLACES } from "../../../platform/accounting/records/invoice-mentions";
import { type Fields, listOf, recordOf } from "../../foundation/values";

/** What the form of a new invoice begins with when it stands for one that was taken back. */
export function replacementInvoice({
  document,
  source_file,
}: Pick<DocumentDetail, "document" | "source_file">): Fields {
  const { numero_facture, accounting_category, facture, sender } = recordOf(
    source_file?.extract_json,
  );
  // Written in franchise, it tells no rate for a time with VAT.
  const hadVat = Boolean(recordOf(sender).tax_id);
  const { client, lignes, metadata, sequence } = recordOf(facture);
  const buyer = recordOf(client);
  const address = recordOf(buyer.address);
  const replaces = `${REPLACES} ${numero_facture}`;
  return {
    buyer_name: buyer.nom,
    buyer_siret: buyer.registration_number,
    buyer_vat_number: buyer.vat_number,
    buyer_email: buyer.email,
    buyer_address: address.line1,
    buyer_postal_code: address.postal_code,
    buyer_city: address.city,
    buyer_country_code: buyer.country_code,
    accounting_category,
    is_deposit: document.nature === "ACOMPTE_CLIENT",
    is_paid: recordOf(facture).is_paid,
    numbering_prefix: recordOf(sequence).prefix,
    notes: [replaces, recordOf(metadata).notes].filter(Boolean).join("\n"),
    lines: listOf(lignes)
      .map(recordOf)
      .map(({ description, quantite, prix_unitaire, tva, accounting_category }) => ({
        description,
        quantity: quantite,
        unit_price: prix_unitaire,
        vat_rate: tva || hadVat ? tva : undefined,
        accounting_category,
      })),
  };
}
