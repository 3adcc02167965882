import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { numberOrNull } from "../../forms/document-values";
import { type Fields, listOf, recordOf } from "../../foundation/values";
import { amountCents } from "../../ledger/records/amounts";
import type { RecordsLeaf } from "../new-records";

const types: Fields = { bail: "LEASE", emprunt: "LOAN", garantie: "GUARANTEE", autre: "OTHER" };
const frequencies: Fields = {
  mensuelle: "MONTHLY",
  trimestrielle: "QUARTERLY",
  semestrielle: "SEMIANNUAL",
  annuelle: "ANNUAL",
  ponctuelle: "ONE_TIME",
};

/** What a piece tells of the contract or the equipment that is written down beside it. */
export function recordOfPiece(
  { document, source_file }: DocumentDetail,
  leaf: RecordsLeaf,
): Fields {
  const data = recordOf(source_file?.extract_json);
  if (leaf === "annotation-engagements") {
    const hint = document.nature === "ENGAGEMENT" ? data : recordOf(data.engagement_hint);
    return {
      type: types[String(hint.type_engagement)],
      label: data.objet ?? data.description,
      third_party_id: document.third_party_id,
      start_date: hint.date_debut ?? hint.date_debut_estimee,
      end_date: hint.date_fin ?? hint.date_fin_estimee,
      frequency: frequencies[String(hint.frequence)],
      period_amount: hint.montant_periode,
    };
  }
  const { detail_ht, has_taxes } = recordOf(data.montants);
  const net = listOf(detail_ht)
    .map((line) => amountCents(numberOrNull(recordOf(line).montant_ht) ?? 0))
    .reduce((sum, cents) => sum + cents, 0);
  // VAT that doesn't come back is a part of the price, and the books are in euros.
  const isWhole = has_taxes === false || document.metadata.qualification?.tva_deductible === false;
  const price = isWhole
    ? amountCents(document.amount ?? 0)
    : Math.round(net * (document.booking_rate ?? 1));
  return {
    label: data.description,
    acquisition_date: document.doc_date?.slice(0, 10),
    ...(price > 0 && { acquisition_amount: price / 100 }),
  };
}
