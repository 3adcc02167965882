import { expect, test } from "vitest";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { replacementInvoice } from "./replacement-invoice";

test("an invoice made anew sells each line as before, and stays paid", () => {
  const line = { description: "Pose", quantite: 2, prix_unitaire: 50, tva: 10 };
  const detail = {
    document: { nature: "ACOMPTE_CLIENT" },
    source_file: {
      extract_json: {
        numero_facture: "FA-1",
        facture: { is_paid: true, lignes: [{ ...line, accounting_category: "services" }, line] },
      },
    },
  } as unknown as DocumentDetail;
  const sold = { description: "Pose", quantity: 2, unit_price: 50, vat_rate: 10 };
  expect(replacementInvoice(detail)).toMatchObject({
    is_paid: true,
    notes: "Annule et remplace la facture FA-1",
    lines: [{ ...sold, accounting_category: "services" }, sold],
  });
});
