/*
 * Feeds withReceiptKeys three receipts that carry invoice keys and compares the whole result, so
 * an invoice key left over with a value fails too.
 */
import { expect, test } from "vitest";
import { withReceiptKeys } from "./receipt-keys";

/**
 * PIXELWERK has to count as this seller despite its case and the missing GmbH, and so keeps the
 * tax_id that Lichtwerk loses.
 */
const seller = { nom: "Pixelwerk GmbH", country_code: "DE", tax_id: "DE123456789" };

test.each([
  [
    "fill what the receipt doesn't tell",
    { date_facture: "2026-12-01", numero_facture: "T-1", sender: seller },
    { date_frais: "2026-12-01", numero_ticket: "T-1", emetteur: seller.nom, sender: seller },
  ],
  [
    "give way to what it tells, but for the seller's own details",
    { date_facture: "2026-12-01", date_frais: "2026-12-20", emetteur: "PIXELWERK", sender: seller },
    { date_frais: "2026-12-20", emetteur: "PIXELWERK", sender: { ...seller, nom: "PIXELWERK" } },
  ],
  [
    "leave another seller his country alone",
    { emetteur: "Lichtwerk", sender: seller },
    { emetteur: "Lichtwerk", sender: { nom: "Lichtwerk", country_code: "DE" } },
  ],
])("keys of an invoice %s", (_, read, own) => {
  expect(withReceiptKeys(read)).toEqual(own);
});
