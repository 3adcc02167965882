/*
 * Checks what replacementInvoice puts into the form of a new invoice, from two kinds of source:
 * invoices with a facture of their own, and those of other programs, known only by what was read
 * of them. The details hold just the fields a case needs, so they are cast to the full type.
 */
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
  // The same values under the names of the form: quantite becomes quantity, tva becomes vat_rate.
  const sold = { description: "Pose", quantity: 2, unit_price: 50, vat_rate: 10 };
  expect(replacementInvoice(detail)).toMatchObject({
    is_paid: true,
    notes: "Annule et remplace la facture FA-1",
    lines: [{ ...sold, accounting_category: "services" }, sold],
  });
});

test("it goes on with the former one's numbers, also where these only begin with their year", () => {
  const prefixAfter = (sequence: object) => {
    const source_file = { extract_json: { facture: { sequence } } };
    return replacementInvoice({ document: {}, source_file } as unknown as DocumentDetail)
      .numbering_prefix;
  };
  expect(prefixAfter({ prefix: "WEB", year: "2026", number: 3 })).toBe("WEB");
  // An empty prefix is falsy, so the year takes its place.
  expect(prefixAfter({ prefix: "", year: "2026", number: 3 })).toBe("2026");
});

test("one that was written in franchise leaves the rate to the company's usual one", () => {
  const rateAfter = (sender: object) => {
    const extract_json = { sender, facture: { lignes: [{ description: "Pose", tva: 0 }] } };
    const detail = { document: {}, source_file: { extract_json } } as unknown as DocumentDetail;
    return replacementInvoice(detail).lines;
  };
  // A rate of 0 without a tax_id of the sender is left undefined; with one, 0 is a real rate and
  // stays.
  expect(rateAfter({})).toMatchObject([{ vat_rate: undefined }]);
  expect(rateAfter({ tax_id: "FR32123456782" })).toMatchObject([{ vat_rate: 0 }]);
});

test("one from another program begins with what was read of it", () => {
  const extract_json = {
    numero_facture: "F-12",
    receiver: { nom: "Librairie", tax_id: "FR40123456824" },
    lignes_economiques: [
      { description: "Pose", quantite: 2, prix_unitaire: 50, montant_ht: 100, taux_tva: "0.00" },
      { description: "Port", montant_ttc: 12 },
    ],
  };
  const detail = { document: {}, source_file: { extract_json } } as unknown as DocumentDetail;
  // The first line keeps 2 at 50. The second has neither price nor quantity, so its whole amount
  // of 12 becomes the price of one. Both rates end undefined: "0.00" reads as 0 and the absent one
  // as NaN, and there is no facture that would keep a 0.
  expect(replacementInvoice(detail)).toMatchObject({
    buyer_name: "Librairie",
    buyer_vat_number: "FR40123456824",
    notes: "Annule et remplace la facture F-12",
    lines: [
      { description: "Pose", quantity: 2, unit_price: 50, vat_rate: undefined },
      { description: "Port", quantity: 1, unit_price: 12, vat_rate: undefined },
    ],
  });
});
