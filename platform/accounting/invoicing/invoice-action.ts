/*
 * Defines the tool that creates and changes customer invoices, and fills in what a call leaves
 * out. Both actions end in the same save function: it reads the former invoice and the customer's
 * record, merges them with the given fields, checks the buyer's numbers, and hands a complete
 * order to saveInvoice. Fields that can be cleared tell a missing value from null, the first
 * meaning that the known value stays and the second that it goes.
 */
import { z } from "zod";
import { fiscalCategories } from "../annotation/categories";
import {
  boolean,
  clearable,
  day,
  email,
  number,
  optional,
  percentage,
  stays,
  text,
} from "../core/fields";
import { type ActionTool, type ChangeCall, changes } from "../core/tool";
import { countryCode } from "../records/country";
import { todayIso } from "../records/days";
import { buyerNumbers } from "./buyer-numbers";
import { askAgain, depositQuestion } from "./deposits";
import { knownBuyer, lineBefore, orderBefore } from "./left-out";
import { bringInvoicesBack } from "./lost-invoices";
import { saveInvoice } from "./save-invoice";

/** Of a thousand copies each may cost 3.5 cents. */
const price = number.transform((value) => Number(value.toFixed(4))).describe("Euros without VAT");

/**
 * The known rates are compared as numbers, so "20.00" in the list accepts 20. A rate that isn't in
 * the list is refused before anything runs.
 */
const vatRate = percentage.pipe(
  z.number().refine((rate) => fiscalCategories.taux_tva.some((known) => Number(known) === rate), {
    message: "Ce taux de TVA n’existe pas en France",
  }),
);

/**
 * Only buyer_name and lines are required, the latter with at least one line. Fields marked
 * clearable may be null; the optional ones can be left out but not taken away.
 */
const order = z.object({
  buyer_name: text,
  buyer_siret: clearable(text),
  buyer_vat_number: clearable(text),
  buyer_address: clearable(text),
  buyer_postal_code: clearable(text),
  buyer_city: clearable(text),
  buyer_country_code: clearable(
    text.transform(countryCode).pipe(z.string().regex(/^[A-Z]{2}$/, "Pays inconnu")),
  ),
  buyer_email: clearable(email),
  issue_date: optional(day),
  due_date: clearable(day),
  numbering_prefix: optional(
    text.pipe(z.string().regex(/^[\p{L}\p{N}_-]{1,12}$/u, "Lettres et chiffres attendus")),
  ).describe("Of a new one: « F » makes F-2026-032 after F2026-031"),
  notes: clearable(text),
  accounting_category: optional(text).describe(
    "What is sold; the first invoice needs it: vente_produits_finis, vente_marchandises, prestation_services or travaux.",
  ),
  is_deposit: optional(boolean),
  is_paid: optional(boolean).describe("Its money has come: it says so, instead of where to pay."),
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
    "Writes the company's invoices to its customers, numbered, as a PDF that programs can read too. What is left out stays as the invoice has it, or as the customer's record does; null takes it away. Lines are given in full. What a card service or a platform pays out is no customer's payment: the closing of the till, or the service's own statement, counts those sales. There are no credit notes: once approved, an invoice that changes is reversed, and written anew with the note « Annule et remplace la facture … ».",
  domain: "documents",
  actions: {
    CREATE: changes({
      label: "Facture client créée",
      params: order.extend({ id: optional(text) }),
      run: ({ id, ...given }, call) => save(call, given, id),
    }),
    UPDATE: changes({
      label: "Facture client modifiée",
      params: order.partial({ buyer_name: true, lines: true }).extend({ id: text }),
      // Just the two required fields are relaxed, as the former invoice can supply them; the id
      // becomes required instead.
      run: ({ id, ...given }, call) => save(call, given, id),
    }),
  },
} as const satisfies ActionTool;

type Given = Partial<z.output<typeof order>>;

async function save(call: ChangeCall, given: Given, id: string | undefined) {
  const { tx, caller } = call;
  const before = id ? await orderBefore(tx, id) : undefined;
  // Only the assistant's calls keep a former due date, notes and line details that were left out.
  // For anyone else these count as not given, although the name, the issue date and the lines as a
  // whole still fall back on the former invoice.
  const kept = caller.actor === "LLM" ? before : undefined;
  const name = given.buyer_name ?? before?.buyer.name ?? "";
  const known = await knownBuyer(tx, caller, name, kept);
  const country_code = stays(given.buyer_country_code, known.country_code);
  // Checked after merging, so that a number already on record is also tested against a newly given
  // country. A refusal comes here, before invoices are brought back or the new one is saved.
  const numbers = buyerNumbers({
    buyer_siret: stays(given.buyer_siret, known.siret),
    buyer_vat_number: stays(given.buyer_vat_number, known.vat_number),
    buyer_country_code: country_code,
  });
  // In restored books the next number may be one that a customer has.
  await bringInvoicesBack(call);
  // An earlier "keep" about deposits is cleared before saving, so that the changed invoice can
  // raise the question again.
  if (id) await askAgain(tx, id);
  const saved = await saveInvoice(
    call,
    {
      issue_date: given.issue_date ?? before?.issue_date ?? todayIso(),
      due_date: stays(given.due_date, kept?.due_date),
      notes: stays(given.notes, kept?.notes),
      is_deposit: given.is_deposit,
      is_paid: given.is_paid,
      category: given.accounting_category,
      prefix: given.numbering_prefix,
      buyer: {
        name,
        ...numbers,
        street: stays(given.buyer_address, known.street) ?? null,
        postal_code: stays(given.buyer_postal_code, known.postal_code) ?? null,
        city: stays(given.buyer_city, known.city) ?? null,
        country_code,
        email: stays(given.buyer_email, known.email) ?? null,
      },
      lines:
        given.lines?.map((line) => {
          // A line without a quantity takes that of the former line it matches, and otherwise 1.
          // The VAT rate has no such default and may reach saveInvoice undefined.
          const former = lineBefore(caller, kept, line);
          return {
            description: line.description,
            unit_price: line.unit_price,
            quantity: line.quantity ?? former?.quantity ?? 1,
            vat_rate: line.vat_rate ?? former?.vat_rate,
            category: line.accounting_category ?? former?.category,
          };
        }) ??
        before?.lines ??
        [],
    },
    id,
  );
  // The deposit question is read from the document when this callback runs, not now, and is put
  // ahead of what saving itself found to check.
  call.tellAtEnd(async () => ({
    to_check: [...(await depositQuestion(tx, saved.id)), ...saved.to_check],
  }));
  return saved;
}
