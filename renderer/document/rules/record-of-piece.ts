import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { toldContract } from "../../../platform/accounting/records/told-contract";
import { numberOrNull } from "../../forms/document-values";
import { type Fields, listOf, recordOf } from "../../foundation/values";
import { amountCents } from "../../ledger/records/amounts";
import type { RecordsLeaf } from "../new-records";

/** What a piece tells of the contract or the equipment that is written down beside it. */
export function recordOfPiece(
  { document, source_file }: DocumentDetail,
  leaf: RecordsLeaf,
): Fields {
  const data = recordOf(source_file?.extract_json);
  if (leaf === "annotation-engagements") {
    const { nature, third_party_id } = document;
    return toldContract({ nature, third_party_id, data });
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
