import { z } from "zod";
import type { ChangeCall } from "../core/tool";
import { loadPieces } from "../pieces/load";
import { depositsToPrint } from "../qualification/advances";
import { negate, toEuros } from "../records/money";
import { saveInvoice } from "./save-invoice";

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

/**
 * Writes an own invoice anew, less the deposits that its customer paid: he pays what his paper says. Tells
 * whether there was one to write.
 */
export async function deductOnPaper(
  call: ChangeCall,
  id: string,
  answer: string,
): Promise<boolean> {
  const { tx } = call;
  const [piece] = await loadPieces(tx, [id]);
  const open = piece ? await depositsToPrint(tx, piece) : [];
  const chosen = open.filter((one) => answer === "deduct" || answer === one.id);
  if (chosen.length === 0) return false;
  const deposits = await loadPieces(
    tx,
    chosen.map((one) => one.id),
  );
  const { date_facture, facture } = written.parse(piece?.data);
  const { client, lignes, metadata, date_echeance, is_paid } = facture;
  const taken = deposits.flatMap(({ id, facts }) =>
    facts.kind === "invoice"
      ? facts.lines.map(({ net, vatRate }) => ({
          description: chosen.find((one) => one.id === id)?.name ?? "",
          quantity: 1,
          unit_price: toEuros(negate(net)),
          vat_rate: vatRate,
        }))
      : [],
  );
  const { nom: name, registration_number: siret, address, ...buyer } = client;
  await saveInvoice(
    call,
    {
      issue_date: date_facture,
      due_date: date_echeance,
      // It keeps its number.
      prefix: "",
      notes: metadata.notes ?? undefined,
      is_paid,
      buyer: { ...buyer, name, siret, ...address, street: address.line1 },
      lines: [
        ...lignes.map(({ description, quantite, prix_unitaire, tva, accounting_category }) => ({
          description,
          quantity: quantite,
          unit_price: prix_unitaire,
          vat_rate: tva,
          category: accounting_category,
        })),
        ...taken,
      ],
    },
    id,
  );
  return true;
}
