/*
 * Finds invoices whose standing entry treats VAT otherwise than the regime of their day does, and
 * asks what to do with them. `ofFormerRegime` reads the VAT actually booked and compares it with
 * the company's state on the invoice date. From there it goes one of three ways: sales that lack
 * VAT, purchases that left it undeducted, and pieces that hold VAT though their day lies in the
 * franchise. The SQL at the end is a wider net that picks pieces to look at again when settings or
 * customers change; whether one is asked about is decided by `ofFormerRegime`.
 */
import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import type { TiesOf } from "../core/ties";
import { choices, type Raised, raise } from "../pieces/blocking";
import { type CompanyFacts, companyOn, vatSince } from "../pieces/company-facts";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { countedOf, recoverableVat } from "../pieces/qualification";
import { formatDay } from "../records/days";
import {
  abs,
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  share,
  toCents,
  toEuros,
} from "../records/money";
import type { Qualification } from "../records/qualification";
import { kindsByVat } from "./qualify";
import { qualifyPiece } from "./qualify-piece";
import type { RulesOn } from "./rules";
import { lacksVat, untaxedCustomers, waysToTax } from "./untaxed-sales";
import { vatWithin } from "./vat-inside";

/**
 * Approved under another VAT regime than that of its day. Whoever outgrows the franchise learns of it by the invoice
 * that passes its limit, and a regime that was chosen by mistake may have counted for months.
 */
export async function ofFormerRegime(
  tx: Reader,
  piece: Piece,
  today: CompanyFacts | undefined,
  rulesOn: RulesOn,
): Promise<Raised[]> {
  const { facts } = piece;
  // Without a change of regime in the company's past no entry can stem from another one, which
  // spares the query below.
  if (!today?.changedVat || facts.kind !== "invoice") return [];
  // The state on the invoice's own date decides, not today's.
  const company = companyOn(today, facts.date);
  const booked = await vatBooked(tx, piece.id);
  // A piece without a standing entry isn't asked about here, since nothing has been booked that
  // could be wrong.
  if (!booked) return [];
  if (!company.chargesVat) return taxedInFranchise(piece, facts, booked);
  const since = vatSince(today, facts.date);
  return facts.side === "sale"
    ? untaxedSale(tx, piece, facts, company, since)
    : undeducted(piece, facts, { booked, since, today, rulesOn });
}

/**
 * What the standing entry says about VAT, in signed cents. `deducted` is debit less credit, so it
 * falls below zero where a credit note gave VAT back.
 */
interface VatBooked {
  /** The entry: an answer counts for this one alone. */
  readonly entry: string;
  /**
   * Null for a piece that has no third party.
   */
  readonly supplier: string | null;
  readonly deducted: Cents;
  /** By the buyer himself, on what came from abroad. */
  readonly owed: Cents;
}

/**
 * Matches accounts that start with 44562, 44566 or 4458. The SQL for `maybeOfFormerRegime` uses it
 * too, so both agree on what counts as VAT on a purchase.
 */
const onPurchases = "^445(62|66|8)";

async function vatBooked(tx: Reader, piece: string): Promise<VatBooked | undefined> {
  // Sums without a grouping would give one row even where nothing was found. `HAVING count(*) > 0`
  // drops that row, so that a piece without an entry comes back as undefined and not as one with
  // zero VAT. The join repeats the header for each line, hence `min` for its identifier and the
  // supplier's name.
  const found = await tx.first<{
    entry: string;
    supplier: string | null;
    deducted: number;
    owed: number;
  }>(
    `SELECT min(header.id) AS entry, min(party.name) AS supplier,
       coalesce(sum(debit - credit) FILTER (WHERE account_code ~ '${onPurchases}'), 0) AS deducted,
       coalesce(sum(credit - debit) FILTER (WHERE account_code ~ '^445[27]'), 0) AS owed
     FROM standing_entries() header JOIN journal_entry_line ON header_id = header.id
     JOIN document ON document.id = source_doc_id LEFT JOIN third_party party ON party.id = document.third_party_id
     WHERE source_doc_id = $1 AND journal_code IN ('AC', 'VE') HAVING count(*) > 0`,
    [piece],
  );
  // The database sums euros, while everything after this counts in cents.
  return found && { ...found, deducted: toCents(found.deducted), owed: toCents(found.owed) };
}

async function untaxedSale(
  tx: Reader,
  piece: Piece,
  facts: InvoiceFacts,
  company: CompanyFacts,
  since: string | undefined,
): Promise<Raised[]> {
  if (!(await lacksVat(tx, piece, facts, company))) return [];
  const { total = noCents } = facts;
  // Takes the price as holding VAT at the standard rate, to show what is at stake: at 20 %, 6 000
  // holds 1 000. How much is really due depends on the answer.
  const vat = vatWithin(total, company.standardVat);
  const due = since ? ` depuis le ${formatDay(since)}` : "";
  return [
    raise(
      "booked_in_franchise",
      `Cette vente de ${formatAmount(total)} est comptabilisée sans TVA, alors que vous la devez${due}. Qu’en est-il\u00a0?`,
      {
        details: { context: { vat: toEuros(vat) } },
        ...(await waysToTax(tx, company, facts, true)),
      },
    ),
  ];
}

/** In a franchise nobody was asked what decides on the VAT alone, as the kind of a vehicle. */
const isDecided = ({ source, applicable_rules, parts }: Qualification) =>
  !parts &&
  (source !== "auto_rule" || applicable_rules.filter((key) => kindsByVat[key]).length < 2);

/** Older answers only tell the piece's data ("name: value"): they count for the entry that stands. */
const namesNoEntry = (answer: Piece["answers"]["booked_in_franchise"]) =>
  answer?.about?.every((one) => one.includes(": ")) ?? false;

/**
 * Works out how much VAT the purchase would give back under the regime of its day, and asks if
 * that is more than nothing. A piece that already deducted some is left alone.
 */
function undeducted(
  piece: Piece,
  facts: InvoiceFacts,
  known: {
    readonly booked: VatBooked;
    readonly since: string | undefined;
    readonly today: CompanyFacts;
    readonly rulesOn: RulesOn;
  },
): Raised[] {
  const { booked, since, today, rulesOn } = known;
  // Whoever answered `without_vat` for `counted_later` has already settled the matter.
  if (booked.deducted !== 0 || piece.answers.counted_later?.answer === "without_vat") return [];
  const stored = piece.qualification;
  // A stored qualification is reused if it left nothing open. Otherwise the piece is judged again
  // by the rules of its own date, because under the franchise nobody had to decide what changes
  // the VAT alone.
  const rule =
    stored && isDecided(stored)
      ? stored
      : qualifyPiece(piece, booked.supplier, today, rulesOn(facts.date));
  // A rule that still waits for an answer counts as none, so the shares below don't rest on a
  // guess.
  const qualification = rule?.needs_qualification ? undefined : rule;
  // Two shares apply in turn: first the part of the purchase that counts for the company, then the
  // part of that VAT which comes back. Of 20 of VAT on a purchase that counts by half and is fully
  // recoverable, 10 is left.
  const deductible = (vat: Cents, category: string | undefined) =>
    share(
      share(vat, countedOf(qualification, category).rate),
      recoverableVat(facts, qualification, category, true),
    );
  // VAT that the buyer owes himself isn't on the invoice's lines, so it is taken from the entry.
  // `abs` lets that of a credit note, booked the other way round, add to the sum too.
  const vat = add(
    ...facts.lines.map((line) => deductible(line.vat, line.category)),
    deductible(abs(booked.owed), facts.category),
  );
  // Nothing comes back, as with an expense whose VAT can't be recovered, so there is nothing to
  // ask.
  if (vat <= 0) return [];
  const isCredit = facts.variant === "credit_note";
  const told = since
    ? `en franchise. Vous récupérez la TVA depuis le ${formatDay(since)}`
    : "en franchise, alors que vous récupérez la TVA";
  const what = isCredit ? "rendre" : "déduire";
  return [
    raise(
      "booked_in_franchise",
      `${isCredit ? "Cet avoir" : "Cet achat"} est comptabilisé ${told}\u00a0: ${what} ses ${formatAmount(vat)} de TVA\u00a0?`,
      {
        about: namesNoEntry(piece.answers.booked_in_franchise) ? [] : [booked.entry],
        details: { context: { vat: toEuros(negate(vat)) } },
        ...choices(
          { value: "deduct", label: isCredit ? "Rendre cette TVA" : "Déduire cette TVA" },
          { value: "keep", label: "La laisser dans la dépense" },
        ),
      },
    ),
  ];
}

/** Purchases whose VAT doesn't come back, and sales of which somebody said that their price holds some. */
function taxedInFranchise(
  { answers }: Piece,
  { lines, side, variant }: InvoiceFacts,
  { entry, deducted }: VatBooked,
): Raised[] {
  // Ties the answer to the entry that stands, so that `keep` doesn't silence the question for a
  // later one.
  const about = [entry];
  if (side === "purchase") {
    // An entry that deducted nothing already suits the franchise.
    if (deducted === 0) return [];
    const told =
      variant === "credit_note"
        ? "Cet avoir est comptabilisé en rendant"
        : "Cet achat est comptabilisé en déduisant";
    return [
      raise(
        "taxed_in_franchise",
        `${told} ${formatAmount(abs(deducted))} de TVA, que vous ne récupérez pas en franchise. La compter dans la dépense\u00a0?`,
        {
          about,
          // Below zero it is of a purchase, also where a credit note gave it back.
          details: { context: { vat: toEuros(negate(abs(deducted))) } },
          ...choices({ value: "untax", label: "La compter dans la dépense" }),
        },
      ),
    ];
  }
  // Either question may have led to the VAT: `untaxed_sale` before an approval,
  // `booked_in_franchise` after one.
  const told = [answers.untaxed_sale, answers.booked_in_franchise];
  const vat = add(...lines.map((line) => line.vat));
  // A sale that was billed with VAT from the start has neither answer and isn't questioned. A
  // margin in the answer counts like one that starts with `included`, since both took VAT out of a
  // price that showed none.
  if (vat <= 0 || !told.some((one) => one?.margin ?? one?.answer.startsWith("included"))) return [];
  return [
    raise(
      "taxed_in_franchise",
      `Cette vente est comptabilisée avec ${formatAmount(vat)} de TVA, alors que vous étiez encore en franchise ce jour-là. La comptabiliser sans TVA\u00a0?`,
      {
        about,
        details: { context: { vat: toEuros(vat) } },
        ...choices(
          { value: "untax", label: "La comptabiliser sans TVA" },
          { value: "keep", label: "Garder cette TVA, facturée au client" },
        ),
      },
    ),
  ];
}

/** In SQL: pieces that may have been approved under the other regime. */
export const maybeOfFormerRegime = `
  SELECT document.id FROM document
  WHERE stage IN ('posted', 'done') AND nature ~ '^(FACTURE|ACOMPTE|AVOIR|FRAIS)'
    AND charges_vat(doc_date) <> EXISTS (
      SELECT FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
      WHERE source_doc_id = document.id AND NOT ${isReversed("header.id")}
        AND account_code ~ CASE WHEN nature LIKE '%\\_CLIENT' THEN '^445' ELSE '${onPurchases}' END)`;

/**
 * The first pair answers to changed VAT settings; with no such change the array is empty and the
 * condition on its length keeps the query from picking anything. Besides the likely pieces it
 * takes those that carry one of the two questions, so that an outdated one can go, and those with
 * an earlier answer about VAT. The second pair looks again at the pieces of customers for whom
 * `untaxedCustomers` reports a change.
 */
export const formerRegimeTies: TiesOf = (changed) => [
  [
    changed.telling("fiscal_settings", "assujetti_tva", "tva_depuis", "ventes_exonerees").ids,
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND (id IN (${maybeOfFormerRegime})
       OR blocking_reasons @? '$[*].code ? (@ == "booked_in_franchise" || @ == "taxed_in_franchise")'
       OR metadata->'answers' ?| '{untaxed_sale,booked_in_franchise}')`,
  ],
  [
    untaxedCustomers(changed),
    `SELECT id FROM document WHERE third_party_id = ANY ($) AND id IN (${maybeOfFormerRegime})`,
  ],
];
