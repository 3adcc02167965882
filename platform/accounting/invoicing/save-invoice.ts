import { z } from "zod";
import { goods } from "../core/accounts";
import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { refuseClosed } from "../periods/locks";
import { checkedData, findPiece } from "../pieces/data";
import type { Data } from "../pieces/facts";
import { invoiceNumber, keptInSeries, nextInSeries, type Sequence } from "../pieces/invoice-series";
import { loadSeller } from "../pieces/seller";
import { letterhead, saveWrittenPiece } from "../pieces/written-piece";
import { unprintableIn } from "../printing/print";
import { addDays, type Day } from "../records/days";
import { type InvoiceLine, lineNet, totalsOf } from "../records/invoice-lines";
import {
  formsWithoutShares,
  isForBuilder,
  isRent,
  missingMentions,
  REPLACES,
  rentMention,
  taxedAbroadMention,
  untaxedMention,
  usualPrefix,
} from "../records/invoice-mentions";
import { toEuros } from "../records/money";
import { sirenIn, vatNumberIn } from "../records/names";
import { buysWithoutVat, countryOf } from "../records/third-parties";
import { depositsOf } from "./deposits";
import {
  checkInvoice,
  exemptionOf,
  type SalesInvoice,
  untoldExemption,
  vatNumberOf,
} from "./invoice";
import { type ChosenBuyer, rememberBuyer } from "./remember-buyer";
import { lastRentRate, usualCategory, usualVatRate } from "./usual-sale";
import { writeInvoice } from "./write-invoice";

interface InvoiceOrder {
  /** Left out, an invoice stays what it is. */
  readonly is_deposit?: boolean | undefined;
  readonly is_paid?: boolean | undefined;
  readonly issue_date: Day;
  readonly due_date?: Day | undefined;
  readonly buyer: ChosenBuyer;
  readonly lines: readonly (Omit<InvoiceLine, "vat_rate"> & {
    readonly vat_rate?: number | undefined;
  })[];
  /** An invoice that exists keeps its own. */
  readonly prefix?: string | undefined;
  readonly notes?: string | undefined;
  readonly category?: string | undefined;
}

const usualDays = 30;

/** What `dataOf` keeps of an invoice that was paid before it was written. */
const paid = z.object({ facture: z.object({ is_paid: z.literal(true) }) });

/** Writes a customer's invoice; one that exists keeps its number. */
export async function saveInvoice(call: ChangeCall, order: InvoiceOrder, known?: string) {
  const { tx } = call;
  const seller = await loadSeller(tx, order.issue_date);
  const before = known ? await findPiece(tx, known) : undefined;
  const is_deposit = order.is_deposit ?? before?.nature === "ACOMPTE_CLIENT";
  const nature = is_deposit ? "ACOMPTE_CLIENT" : "FACTURE_CLIENT";
  const wasPaid = before?.nature === nature && paid.safeParse(before.extract_json).success;
  const is_paid = order.is_paid ?? wasPaid;
  if (known) await refuseBooked(tx, known);
  const sequence = known
    ? await keptInSeries(tx, known, order.issue_date, order.prefix)
    : await nextInSeries(tx, order.prefix ?? usualPrefix, order.issue_date);
  const category = order.category ?? (await usualCategory(tx, order.buyer.name, known));
  // First, as a number that was cleared on the invoice goes from his record too.
  const thirdPartyId = await rememberBuyer(call, order.buyer, known);
  const vat_number = order.buyer.vat_number ?? (await knownVatNumber(tx, order.buyer.name));
  const buyer = {
    ...order.buyer,
    vat_number,
    country_code: countryOf({
      country: order.buyer.country_code,
      vatNumber: vat_number ?? undefined,
    }),
  };
  const ofRent = isRent(category);
  const isFirstRent = ofRent && (await lastRentRate(tx, thirdPartyId)) === undefined;
  const usualRate = seller.charges_vat
    ? await usualVatRate(tx, known, { buyer: thirdPartyId, isRent: ofRent })
    : 0;
  const lines = order.lines.map(({ vat_rate = usualRate, ...line }) => ({ ...line, vat_rate }));
  // Beside others, a line without VAT is something else than the work: what was paid for the customer, say.
  const isUntaxed = lines.every(({ vat_rate }) => vat_rate === 0);
  const subcontracted = isUntaxed && (await isSubcontracted(tx, buyer, category));
  const invoice: SalesInvoice = {
    ...order,
    is_deposit,
    is_paid,
    number: invoiceNumber(sequence),
    due_date: order.due_date ?? addDays(order.issue_date, usualDays),
    seller,
    buyer: subcontracted
      ? { ...buyer, vat_number: vatNumberOf({ ...buyer, siren: sirenIn(buyer.siret) ?? "" }) }
      : buyer,
    notes: order.notes ?? null,
    exemption: exemptionOf(seller, buyer, {
      goods: await sellsGoods(tx, category),
      subcontracted,
      isRent: isRent(category),
    }),
    lines,
  };
  checkInvoice(invoice);
  await refuseClosed(tx, order.issue_date, seller.charges_vat);
  const data = checkedData(
    nature,
    dataOf(invoice, sequence, category, await depositsOf(tx, order.buyer.name)),
  );
  const saved = await saveWrittenPiece(
    call,
    {
      nature,
      date: order.issue_date,
      label: `${order.buyer.name} ${invoice.number}`,
      data,
      metadata: { sequence },
      thirdPartyId,
      filename: `${invoice.number}.pdf`,
      paper: await writeInvoice(invoice, await letterhead(tx, order.issue_date)),
    },
    known,
  );
  call.detail(`${invoice.number} pour ${order.buyer.name}`);
  return {
    id: saved.id,
    invoice_number: invoice.number,
    relative_path: saved.relative_path,
    to_check: [
      ...lackingOn(invoice),
      ...(await unprintableOn(invoice)),
      ...(isFirstRent && lines.some(({ vat_rate }) => vat_rate !== 0) ? [rentMention] : []),
      ...(known || sequence.number > 1 ? [] : await otherNumbers(tx, sequence, saved.id)),
    ],
  };
}

/** What its customer or the law will ask for, before it is sent. */
function lackingOn({ seller, buyer, lines, exemption, notes, is_paid }: SalesInvoice): string[] {
  const hasShares =
    seller.legal_form && !formsWithoutShares.some((form) => seller.legal_form?.endsWith(form));
  const gaps = {
    address: !seller.street,
    capital: Boolean(hasShares) && seller.capital === null,
    registered_in: Boolean(hasShares) && !seller.registered_in,
  };
  const hasUntaxed = lines.some(({ vat_rate }) => vat_rate === 0);
  const isUnnumbered = hasUntaxed && /^(K|AE)$/.test(exemption.category) && !buyer.vat_number;
  const mentions = missingMentions(gaps, !buyer.street && !buyer.city, isUnnumbered).join(", ");
  return [
    ...(mentions ? [`Une facture doit aussi porter ${mentions}.`] : []),
    ...(exemption.reason === untoldExemption && !notes && hasUntaxed ? [untaxedMention] : []),
    ...(buysWithoutVat({ country: buyer.country_code, vatNumber: buyer.vat_number ?? undefined }) &&
    lines.some(({ vat_rate }) => vat_rate !== 0)
      ? [taxedAbroadMention]
      : []),
    ...(seller.iban || is_paid
      ? []
      : ["Elle ne dit pas où payer\u00a0: aucun compte bancaire n’a d’IBAN."]),
  ];
}

/** Names in letters that the paper lacks. */
async function unprintableOn({ buyer, lines, notes }: SalesInvoice): Promise<string[]> {
  const texts = [
    buyer.name,
    buyer.street,
    buyer.city,
    notes,
    ...lines.map((one) => one.description),
  ];
  const letters = await unprintableIn(texts.join(""));
  if (letters.length === 0) return [];
  return [
    `La facture imprime «\u00a0?\u00a0» à la place de ${letters.slice(0, 10).join(" ")}\u00a0: écrivez ces mots en lettres latines.`,
  ];
}

/** Invoices of another program may bear numbers of their own: "F2026-002". Tills have theirs. */
async function otherNumbers(tx: Reader, { year }: Sequence, own: string): Promise<string[]> {
  const last = await tx.first<{ number: string }>(
    `SELECT extract_json->>'numero_facture' AS number
     FROM document JOIN source_file file ON file.id = source_file_id
     LEFT JOIN third_party party ON party.id = third_party_id
     WHERE document.id <> $1 AND nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT')
       AND NOT is_of_till(party.name) AND NOT document.metadata ? 'sequence' AND extract_json->>'numero_facture' <> ''
       AND to_char(doc_date, 'YYYY') = $2 ORDER BY doc_date DESC, document.created_at DESC LIMIT 1`,
    [own, year],
  );
  if (!last) return [];
  const series = new RegExp(
    `^((?:\\p{L}[\\p{L}\\p{N}_-]{0,11}?)?)[-/. ]?${year}[-/. ]?\\d{1,9}$`,
    "u",
  );
  const [isAlike, beginning] = series.exec(last.number) ?? [];
  const prefix = isAlike && (beginning || year);
  const apart = `Vos factures de ${year} se suivaient autrement («\u00a0${last.number}\u00a0»)\u00a0: celle-ci commence une série à part.`;
  return [
    prefix ? `${apart} Avec le préfixe «\u00a0${prefix}\u00a0», elle prendrait leur suite.` : apart,
  ];
}

/** What was issued and booked stays as its customer has it. */
async function refuseBooked(tx: Reader, id: string): Promise<void> {
  const booked = await tx.first<{ number: string }>(
    `SELECT metadata->>'invoice_number' AS number FROM document WHERE id = $1 AND EXISTS (
       SELECT FROM journal_entry_header WHERE source_doc_id = $1 AND decision = 'APPROVED')`,
    [id],
  );
  if (!booked) return;
  throw new Refusal(
    `Cette facture a été comptabilisée\u00a0: elle ne se modifie plus. Contrepassez-la, puis faites-en une autre avec la note «\u00a0${REPLACES} ${booked.number}\u00a0».`,
  );
}

async function knownVatNumber(tx: Reader, buyer: string): Promise<string | null> {
  const party = await tx.first<{ vat_number: string }>(
    `SELECT vat_number FROM third_party WHERE lower(name) = lower($1) AND vat_number <> ''
     ORDER BY created_at, id LIMIT 1`,
    [buyer],
  );
  return vatNumberIn(party?.vat_number) ?? null;
}

/** Another company that buys building work without VAT, or did so before, is the builder for whom it is done. */
async function isSubcontracted(
  tx: Reader,
  { name, siret }: SalesInvoice["buyer"],
  category: string | undefined,
): Promise<boolean> {
  if (!sirenIn(siret)) return false;
  if (isForBuilder(category, siret)) return true;
  const before = await tx.first(
    `SELECT 1 FROM document JOIN third_party party ON party.id = third_party_id
     JOIN source_file file ON file.id = source_file_id
     WHERE lower(name) = lower($1) AND nature = 'FACTURE_CLIENT'
       AND extract_json->>'reverse_charge' = 'true' LIMIT 1`,
    [name],
  );
  return before !== undefined;
}

async function sellsGoods(tx: Reader, category: string | undefined): Promise<boolean | undefined> {
  const sold = await tx.first<{ account: string }>(
    `SELECT coalesce(counter_account_code, account_code) AS account FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND code = $1`,
    [category],
  );
  return sold && goods.test(sold.account);
}

/** "Acompte versé le 12 mars", typed without its number. */
const saysDeposit = (text: string) => /\b(acomptes?|arrhes)\b/i.test(text);

/** As if it had been read from a file, with what the form asks for again when it is edited. */
export function dataOf(
  invoice: Omit<SalesInvoice, "exemption">,
  sequence: Sequence,
  category: string | undefined,
  deposits: readonly string[],
): Data {
  const { number, issue_date, due_date, seller, buyer, lines, notes } = invoice;
  const { gross, vat, rates } = totalsOf(lines);
  const address = {
    line1: buyer.street,
    postal_code: buyer.postal_code,
    city: buyer.city,
  };
  // What takes a deposit off is no discount: the deposit becomes turnover now.
  const isDeposit = (line: InvoiceLine) =>
    lineNet(line) < 0 &&
    deposits.some((number) => line.description.includes(number) || saysDeposit(line.description));
  const party = { nom: buyer.name, registration_number: buyer.siret };
  return {
    description: lines.map(({ description }) => description).join(", "),
    numero_facture: number,
    date_facture: issue_date,
    date_echeance: due_date,
    settlement_channel: "bank",
    ...(category && { accounting_category: category }),
    montants: {
      ttc: toEuros(gross),
      has_taxes: vat !== 0,
      ...(vat !== 0 && {
        detail_ht: rates.map(({ rate, net }) => ({
          montant_ht: toEuros(net),
          taux_tva: rate.toFixed(2),
        })),
      }),
    },
    sender: {
      nom: seller.name,
      registration_number: seller.siren,
      ...(seller.charges_vat && { tax_id: vatNumberOf(seller) }),
      country_code: "FR",
    },
    receiver: {
      ...party,
      ...(buyer.vat_number && { tax_id: buyer.vat_number }),
      country_code: buyer.country_code,
      address,
    },
    lignes_economiques: lines.map((line, index) => ({
      line_id: String(index + 1),
      description: line.description,
      quantite: line.quantity,
      prix_unitaire: line.unit_price,
      montant_ht: toEuros(lineNet(line)),
      taux_tva: line.vat_rate.toFixed(2),
      ...(line.category && { accounting_category: line.category }),
      ...(isDeposit(line) && { accounting_category: "acompte_fournisseur" }),
    })),
    facture: {
      client: {
        ...party,
        vat_number: buyer.vat_number,
        email: buyer.email,
        country_code: buyer.country_code,
        address: { ...address, country_code: buyer.country_code },
      },
      date_echeance: due_date,
      sequence,
      metadata: { notes },
      ...(invoice.is_paid && { is_paid: true }),
      lignes: lines.map(({ description, quantity, unit_price, vat_rate, category }) => ({
        description,
        quantite: quantity,
        prix_unitaire: unit_price,
        tva: vat_rate,
        ...(category && { accounting_category: category }),
      })),
    },
  };
}
