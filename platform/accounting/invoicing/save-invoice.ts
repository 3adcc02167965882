/*
 * Completes the order for a customer's invoice from the company's records, checks the result, then
 * writes its paper and saves both, for a new invoice as for one that exists. What the order leaves
 * out comes from the earlier version, the customer's record or what is usual for him. The steps
 * run in a fixed order: a booked invoice is refused before a number or the customer's record is
 * touched, and the record is brought up to date before it is asked for a VAT number. Paper and
 * stored data are made from the same invoice object, so they tell the same.
 */
import { z } from "zod";
import { goods } from "../core/accounts";
import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { refuseClosed } from "../periods/locks";
import { checkedData, findPiece } from "../pieces/data";
import { invoiceNumber, keptInSeries, nextInSeries } from "../pieces/invoice-series";
import { loadSeller } from "../pieces/seller";
import { letterhead, saveWrittenPiece } from "../pieces/written-piece";
import { isToldOwedByCustomer } from "../qualification/untaxed-sales";
import { addDays, type Day } from "../records/days";
import type { InvoiceLine } from "../records/invoice-lines";
import {
  isForBuilder,
  isRent,
  REPLACES,
  rentMention,
  usualPrefix,
} from "../records/invoice-mentions";
import { sirenIn, vatNumberIn } from "../records/names";
import { countryOf } from "../records/third-parties";
import { depositsOf } from "./deposits";
import { checkInvoice, exemptionOf, type SalesInvoice, vatNumberOf } from "./invoice";
import { dataOf } from "./invoice-data";
import { type ChosenBuyer, rememberBuyer } from "./remember-buyer";
import { lackingOn, otherNumbers, unprintableOn } from "./to-check";
import { lastRentRate, usualCategory, usualVatRate } from "./usual-sale";
import { writeInvoice } from "./write-invoice";

interface InvoiceOrder {
  /** Left out, an invoice stays what it is. */
  readonly is_deposit?: boolean | undefined;
  /**
   * Left out, an invoice that was paid stays so, provided that it doesn't change between deposit
   * and ordinary invoice.
   */
  readonly is_paid?: boolean | undefined;
  readonly issue_date: Day;
  /**
   * Left out, it is counted anew from the issue date, also for an invoice that exists.
   */
  readonly due_date?: Day | undefined;
  readonly buyer: ChosenBuyer;
  readonly lines: readonly (Omit<InvoiceLine, "vat_rate"> & {
    /**
     * Only a rate that is left out gets the usual one; 0 is a choice and stays.
     */
    readonly vat_rate?: number | undefined;
  })[];
  /** An invoice that exists keeps its own. */
  readonly prefix?: string | undefined;
  /**
   * Left out, the invoice has no notes, whatever an earlier version said.
   */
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
  // An explicit false turns a deposit into an ordinary invoice; only a missing value falls back to
  // the earlier nature.
  const is_deposit = order.is_deposit ?? before?.nature === "ACOMPTE_CLIENT";
  const nature = is_deposit ? "ACOMPTE_CLIENT" : "FACTURE_CLIENT";
  // The paid state is carried over within the same nature only: a paid deposit that becomes an
  // ordinary invoice starts unpaid unless the order says otherwise.
  const wasPaid = before?.nature === nature && paid.safeParse(before.extract_json).success;
  const is_paid = order.is_paid ?? wasPaid;
  if (known) await refuseBooked(tx, known);
  // An existing invoice goes through its own series with its issue date and prefix; a new one
  // takes the next number, under the usual prefix if none is told.
  const sequence = known
    ? await keptInSeries(tx, known, order.issue_date, order.prefix)
    : await nextInSeries(tx, order.prefix ?? usualPrefix, order.issue_date);
  const category = order.category ?? (await usualCategory(tx, order.buyer.name, known));
  // First, as a number that was cleared on the invoice goes from his record too.
  const thirdPartyId = await rememberBuyer(call, order.buyer, known);
  // Only null or undefined leads to the record; an empty text in the order is kept as it is.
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
  // Asked before saving, so a new invoice can't count itself as the earlier rent. It decides below
  // whether the mention on rent is to be checked.
  const isFirstRent = ofRent && (await lastRentRate(tx, thirdPartyId)) === undefined;
  // A seller who charges no VAT gets 0 without a look at earlier sales.
  const usualRate = seller.charges_vat
    ? await usualVatRate(tx, known, { buyer: thirdPartyId, isRent: ofRent })
    : 0;
  // With a usual rate of 20, a line without a rate gets 20, while one that says 0 stays at 0.
  const lines = order.lines.map(({ vat_rate = usualRate, ...line }) => ({ ...line, vat_rate }));
  // Beside others, a line without VAT is something else than the work: what was paid for the customer, say.
  const isUntaxed = lines.every(({ vat_rate }) => vat_rate === 0);
  // The history is searched only when no line bears VAT.
  const subcontracted = isUntaxed && (await isSubcontracted(tx, buyer, category));
  // The order comes first, so that the completed values replace its optional ones. Without a due
  // date, an invoice of 2024-01-15 falls due on 2024-02-14. For subcontracted work the buyer's VAT
  // number is derived from his SIREN, but the exemption is worked out from the buyer as he was
  // before that.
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
  // This check and the one for closed periods come before the paper is made and saved, so a
  // refusal leaves no file behind.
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
  // Numbers used elsewhere are only looked for when a new invoice is the first of its sequence;
  // later ones and rewritten ones skip the question.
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

/** What was issued and booked stays as its customer has it. */
async function refuseBooked(tx: Reader, id: string): Promise<void> {
  // A row comes back only when an approved journal entry has this document as its source; entries
  // with another decision don't block a change.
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

/**
 * Takes the number from the oldest record with this name, whatever its case, skipping those
 * without one. What vatNumberIn finds nothing in becomes null.
 */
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
  // Without a SIREN the buyer doesn't count as a company, and his earlier invoices aren't
  // searched.
  if (!sirenIn(siret)) return false;
  if (isForBuilder(category, siret)) return true;
  // One earlier ordinary invoice under the same name is enough; deposits don't count.
  const before = await tx.first(
    `SELECT 1 FROM document JOIN third_party party ON party.id = third_party_id
     JOIN source_file file ON file.id = source_file_id
     WHERE lower(name) = lower($1) AND nature = 'FACTURE_CLIENT'
       AND (extract_json->>'reverse_charge' = 'true' OR ${isToldOwedByCustomer}) LIMIT 1`,
    [name],
  );
  return before !== undefined;
}

/**
 * Undefined, unlike false, means that the category isn't known. The counter account decides where
 * there is one, else the account itself.
 */
async function sellsGoods(tx: Reader, category: string | undefined): Promise<boolean | undefined> {
  const sold = await tx.first<{ account: string }>(
    `SELECT coalesce(counter_account_code, account_code) AS account FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND code = $1`,
    [category],
  );
  return sold && goods.test(sold.account);
}
