import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { REPLACES } from "../../../platform/accounting/records/invoice-mentions";
import { type Fields, listOf, recordOf } from "../../foundation/values";

/** What another program's invoice sold, as it was read: whole amounts where it tells no price of one. */
function readLines({ description, lignes_economiques, montants }: Fields): readonly Fields[] {
  const lines = listOf(lignes_economiques).map(recordOf);
  if (lines.length === 0)
    return [{ description, quantite: 1, prix_unitaire: recordOf(montants).ttc }];
  return lines.map((line) => {
    const { prix_unitaire, montant_ht, montant_ttc } = line;
    const hasPrice = Boolean(prix_unitaire && line.quantite);
    return {
      description: line.description,
      quantite: hasPrice ? line.quantite : 1,
      prix_unitaire: hasPrice ? prix_unitaire : (montant_ht ?? montant_ttc),
      tva: Number(line.taux_tva),
      accounting_category: line.accounting_category,
    };
  });
}

/** What the form of a new invoice begins with when it stands for one that was taken back. */
export function replacementInvoice({
  document,
  source_file,
}: Pick<DocumentDetail, "document" | "source_file">): Fields {
  const read = recordOf(source_file?.extract_json);
  const { numero_facture, accounting_category, facture, sender, receiver } = read;
  // Written in franchise, it tells no rate for a time with VAT; other programs print a VAT number there too.
  const hadVat = facture !== undefined && Boolean(recordOf(sender).tax_id);
  const { client, lignes, metadata, sequence } = recordOf(facture);
  const buyer = recordOf(client ?? receiver);
  const address = recordOf(buyer.address);
  const { prefix, year } = recordOf(sequence);
  const replaces = `${REPLACES} ${numero_facture}`;
  return {
    buyer_name: buyer.nom,
    buyer_siret: buyer.registration_number,
    buyer_vat_number: buyer.vat_number ?? buyer.tax_id,
    buyer_email: buyer.email,
    buyer_address: address.line1,
    buyer_postal_code: address.postal_code,
    buyer_city: address.city,
    buyer_country_code: buyer.country_code,
    accounting_category,
    is_deposit: document.nature === "ACOMPTE_CLIENT",
    is_paid: recordOf(facture).is_paid,
    numbering_prefix: prefix || year,
    notes: [replaces, recordOf(metadata).notes].filter(Boolean).join("\n"),
    lines: (facture ? listOf(lignes).map(recordOf) : readLines(read)).map(
      ({ description, quantite, prix_unitaire, tva, accounting_category }) => ({
        description,
        quantity: quantite,
        unit_price: prix_unitaire,
        vat_rate: tva || hadVat ? tva : undefined,
        accounting_category,
      }),
    ),
  };
}
