/*
 * Turns the stored data of an own invoice back into the shape of an order, renaming its French
 * fields on the way. The schema comes first: parse throws on null, undefined or data of another
 * shape, so the mapping after it can rely on the fields it reads.
 */
import { z } from "zod";
import type { Data } from "../pieces/facts";

/**
 * Absent and null both end up as null, which leaves one case to handle.
 */
const told = z.string().nullish().default(null);

/** What an invoice keeps of its form (`dataOf`). */
const written = z.object({
  date_facture: z.string(),
  facture: z.object({
    client: z.object({
      nom: z.string(),
      registration_number: told,
      vat_number: told,
      email: told,
      country_code: z.string(),
      address: z.object({ line1: told, postal_code: told, city: told }),
    }),
    date_echeance: z.string(),
    is_paid: z.boolean().optional(),
    metadata: z.object({ notes: told }),
    lignes: z.array(
      z.object({
        description: z.string(),
        quantite: z.number(),
        prix_unitaire: z.number(),
        tva: z.number(),
        accounting_category: z.string().optional(),
      }),
    ),
  }),
});

/** What was ordered when an own invoice was written, to write it anew. */
export function writtenOrder(data: Data | null | undefined) {
  const { date_facture, facture } = written.parse(data);
  const { client, lignes, metadata, date_echeance, is_paid } = facture;
  // What remains in buyer is vat_number, email and country_code. The address is flattened beside
  // them, its line1 also under the name street.
  const { nom: name, registration_number: siret, address, ...buyer } = client;
  return {
    issue_date: date_facture,
    due_date: date_echeance,
    notes: metadata.notes ?? undefined,
    is_paid,
    buyer: { ...buyer, name, siret, ...address, street: address.line1 },
    lines: lignes.map(({ description, quantite, prix_unitaire, tva, accounting_category }) => ({
      description,
      quantity: quantite,
      unit_price: prix_unitaire,
      vat_rate: tva,
      category: accounting_category,
    })),
  };
}
