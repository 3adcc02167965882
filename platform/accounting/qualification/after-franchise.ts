/*
 * Compares the VAT of an invoice with what the company owed on the invoice's own date, and returns
 * a question where the two disagree. That date picks the path: within the franchise, a sale booked
 * with VAT may have to lose it; after it, an untaxed sale may owe VAT and a purchase may give some
 * back. Nothing is booked here, and the ties at the end select the pieces concerned when the
 * settings or a customer change.
 */
import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import type { TiesOf } from "../core/ties";
import { choices, type Raised, raise } from "../pieces/blocking";
import { type CompanyFacts, companyOn, vatSince } from "../pieces/company-facts";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { countedOf, recoverableVat } from "../pieces/qualification";
import { formatDay } from "../records/days";
import { add, formatAmount, negate, noCents, share, toEuros } from "../records/money";
import { exemptCustomers, lacksVat, vatWithin, waysToTax } from "./untaxed-sales";

/**
 * Whoever outgrows the franchise learns of it by the invoice that passes its limit: that one is booked already, as
 * are the purchases since. VAT is due from that day on, and comes back.
 */
export async function afterFranchise(
  tx: Reader,
  piece: Piece,
  today: CompanyFacts | undefined,
): Promise<Raised[]> {
  const { facts, qualification } = piece;
  const company = companyOn(today, facts.date);
  const since = today && vatSince(today, facts.date);
  if (!company || facts.kind !== "invoice") return [];
  if (!company.chargesVat) return taxedInFranchise(piece, facts);
  if (!since) return [];
  // Untaxed sales have to be caught before the next guard, which lets go of every other sale and
  // of credit notes.
  if (await lacksVat(tx, piece, facts)) {
    const { total = noCents } = facts;
    const vat = vatWithin(total, company.standardVat);
    return [
      raise(
        "booked_in_franchise",
        `Cette vente de ${formatAmount(total)} est comptabilisée sans TVA, alors que vous la devez depuis le ${formatDay(since)}. Qu’en est-il\u00a0?`,
        { details: { context: { vat: toEuros(vat) } }, ...waysToTax(company, true) },
      ),
    ];
  }
  if (facts.side === "sale" || facts.variant === "credit_note") return [];
  // Each line's VAT is cut twice: by the rate at which its category counts, then by the share that
  // can be recovered. For 200 of VAT, counted at 50 % and recoverable at 80 %, that gives 100,
  // then 80.
  const vat = add(
    ...facts.lines.map((line) =>
      share(
        share(line.vat, countedOf(qualification, line.category).rate),
        recoverableVat(facts, qualification, line.category, true),
      ),
    ),
  );
  // The journal is queried only if there is something to recover. A purchase with VAT in its
  // entries is left out, or the same VAT would be offered for deduction again.
  if (vat <= 0 || (await bearsVat(tx, piece.id))) return [];
  return [
    raise(
      "booked_in_franchise",
      `Cet achat est comptabilisé en franchise. Vous récupérez la TVA depuis le ${formatDay(since)}\u00a0: déduire ses ${formatAmount(vat)} de TVA\u00a0?`,
      {
        details: { context: { vat: toEuros(negate(vat)) } },
        ...choices(
          { value: "deduct", label: "Déduire cette TVA" },
          { value: "keep", label: "La laisser dans la dépense" },
        ),
      },
    ),
  ];
}

/** Its price was said to hold VAT while the franchise seemed to end sooner. */
function taxedInFranchise({ answers }: Piece, { lines }: InvoiceFacts): Raised[] {
  // Only VAT that rests on an answer such as "included_10" is questioned. Without one, nothing is
  // asked, whatever VAT the lines hold.
  const told = [answers.untaxed_sale, answers.booked_in_franchise];
  const vat = add(...lines.map((line) => line.vat));
  if (vat <= 0 || !told.some((one) => one?.answer.startsWith("included"))) return [];
  return [
    raise(
      "taxed_in_franchise",
      `Cette vente est comptabilisée avec ${formatAmount(vat)} de TVA, alors que vous étiez encore en franchise ce jour-là. La comptabiliser sans TVA\u00a0?`,
      {
        details: { context: { vat: toEuros(vat) } },
        ...choices(
          { value: "untax", label: "La comptabiliser sans TVA" },
          { value: "keep", label: "Garder cette TVA, facturée au client" },
        ),
      },
    ),
  ];
}

/**
 * Reversed entries don't count, so a purchase whose VAT was booked and then reversed passes for
 * one without VAT.
 */
const bearsVat = (tx: Reader, piece: string) =>
  tx.first(
    `SELECT 1 FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     WHERE source_doc_id = $1 AND account_code LIKE '445%' AND NOT ${isReversed("header.id")} LIMIT 1`,
    [piece],
  );

/** In SQL: pieces that may have been approved as in a franchise that had ended. */
export const sinceFranchise = `
  SELECT document.id FROM document, fiscal_settings
  WHERE stage IN ('posted', 'done') AND nature ~ '^(FACTURE|ACOMPTE|FRAIS)'
    AND assujetti_tva AND doc_date >= tva_depuis`;

/**
 * The settings aren't tied to single documents, hence the cardinality test: without changed
 * settings the first query finds nothing. Besides the pieces dated since the franchise ended, it
 * takes those already asked or answered, which a later end date would drop from that list.
 */
export const afterFranchiseTies: TiesOf = (changed) => [
  [
    changed.telling("fiscal_settings", "assujetti_tva", "tva_depuis").ids,
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND (id IN (${sinceFranchise})
       OR blocking_reasons @> '[{"code": "booked_in_franchise"}]'
       OR metadata->'answers' ?| '{untaxed_sale,booked_in_franchise}')`,
  ],
  [
    exemptCustomers(changed),
    `SELECT id FROM document WHERE third_party_id = ANY ($) AND id IN (${sinceFranchise})`,
  ],
];
