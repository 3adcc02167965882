import { z } from "zod";
import { fiscalCategories } from "../annotation/categories";
import { boolean, day, number, optional, percentage, text } from "../core/fields";
import { type ActionTool, type ChangeCall, changes } from "../core/tool";
import { countryCode } from "../records/country";
import { buyerNumbers } from "./buyer-numbers";
import { askAgain, depositQuestion } from "./deposits";
import { bringInvoicesBack } from "./lost-invoices";
import { saveInvoice } from "./save-invoice";

/** Of a thousand copies each may cost 3.5 cents. */
const price = number.transform((value) => Number(value.toFixed(4)));

const vatRate = percentage.pipe(
  z.number().refine((rate) => fiscalCategories.taux_tva.some((known) => Number(known) === rate), {
    message: "Ce taux de TVA n’existe pas en France",
  }),
);

const order = z.object({
  buyer_name: text,
  buyer_siret: optional(text),
  buyer_vat_number: optional(text),
  buyer_address: optional(text),
  buyer_postal_code: optional(text),
  buyer_city: optional(text),
  buyer_country_code: optional(
    text.transform(countryCode).pipe(z.string().regex(/^[A-Z]{2}$/, "Pays inconnu")),
  ),
  buyer_email: optional(text),
  issue_date: day,
  due_date: optional(day),
  numbering_prefix: optional(
    text.pipe(z.string().regex(/^[\p{L}\p{N}_-]{1,12}$/u, "Lettres et chiffres attendus")),
  ),
  notes: optional(text),
  accounting_category: optional(text),
  is_deposit: optional(boolean),
  is_paid: optional(boolean),
  lines: z
    .array(
      z.object({
        description: text,
        quantity: optional(number),
        unit_price: price,
        vat_rate: optional(vatRate),
        accounting_category: optional(text),
      }),
    )
    .min(1, "Au moins une ligne attendue"),
});

export const invoiceAction = {
  name: "invoice_action",
  description:
    "Writes the company's invoices to its customers, numbered, as a PDF that programs can read too.",
  domain: "documents",
  actions: {
    CREATE: changes({
      label: "Facture client créée",
      params: order.extend({ id: optional(text) }),
      run: ({ id, ...given }, call) => save(call, given, id),
    }),
    UPDATE: changes({
      label: "Facture client modifiée",
      params: order.extend({ id: text }),
      run: ({ id, ...given }, call) => save(call, given, id),
    }),
  },
} as const satisfies ActionTool;

async function save(call: ChangeCall, given: z.output<typeof order>, id: string | undefined) {
  const numbers = buyerNumbers(given);
  // In restored books the next number may be one that a customer has.
  await bringInvoicesBack(call);
  if (id) await askAgain(call.tx, id);
  const { issue_date, due_date, notes, lines } = given;
  const saved = await saveInvoice(
    call,
    {
      issue_date,
      due_date,
      notes,
      is_deposit: given.is_deposit,
      is_paid: given.is_paid,
      category: given.accounting_category,
      prefix: given.numbering_prefix ?? "FA",
      buyer: {
        name: given.buyer_name,
        ...numbers,
        street: given.buyer_address ?? null,
        postal_code: given.buyer_postal_code ?? null,
        city: given.buyer_city ?? null,
        country_code: given.buyer_country_code,
        email: given.buyer_email ?? null,
      },
      lines: lines.map(({ quantity = 1, accounting_category: category, ...line }) => ({
        ...line,
        quantity,
        category,
      })),
    },
    id,
  );
  call.tellAtEnd(async () => ({
    to_check: [...(await depositQuestion(call.tx, saved.id)), ...saved.to_check],
  }));
  return saved;
}
