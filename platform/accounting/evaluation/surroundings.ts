import { checkAnnotation } from "../annotation/check";
import { documentType } from "../annotation/documents";
import type { Reader } from "../core/database";
import { dayBeside } from "../core/reversed";
import { debitedWithin } from "../made-records/doubled-movements";
import { closedPeriod, isInClosedExercise, laterDeduction } from "../periods/locks";
import { answerSql } from "../pieces/answers";
import type { Facts, InvoiceFacts, Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import type { ValidationError } from "../records/refusals";
import { countryOf } from "../records/third-parties";
import { mayCountLater, maySlipLater, type Surroundings } from "./questions";
import type { TwinStatement } from "./statement-questions";

/** Required fields without value, also those that only this piece needs. */
export function missingFields(
  { nature, data, facts }: Piece,
  chargesVat: boolean,
): ValidationError[] {
  const type = documentType(nature);
  const missing = type && data ? [...checkAnnotation(type, data).missing] : [];
  const needs = (...loc: ValidationError["loc"]) =>
    missing.push({ loc, msg: "Valeur obligatoire" });
  if (facts.kind === "statement") {
    for (const { index, converted } of facts.operations) {
      if (!converted) needs("operations", index, "taux_change");
    }
  }
  // Without it nobody knows what of a payment is interest, and so a charge.
  const isLoan = data?.type_engagement === "emprunt" && Number(data.taux_interet ?? 1) !== 0;
  if (facts.kind === "commitment" && isLoan && facts.instalments.length === 0) {
    missing.push({ loc: ["echeances"], msg: "Tableau d’amortissement attendu" });
  }
  if (facts.kind === "payslip") {
    const { gross, net, advances, employeeContributions } = facts;
    if (data?.cotisations_patronales == null) needs("cotisations_patronales");
    // What is held back beside them is tax, which goes to the State and not to the funds.
    const isTold = gross - net - advances <= employeeContributions;
    if (data?.prelevement_source == null && !isTold) needs("prelevement_source");
  }
  if (facts.kind !== "invoice") return missing;
  if (facts.foreign && !facts.foreign.rate) needs("booking_rate");
  const categorised = facts.lines.length > 0 && facts.lines.every(({ category }) => category);
  if (!categorised && !facts.category) needs("accounting_category");
  for (const index of ratesToTell(facts, chargesVat)) {
    needs("montants", "detail_ht", index, "taux_tva");
  }
  if (chargesVat && dependsOnVehicle(facts, data)) needs("fuel_details", "vehicle_type");
  return missing;
}

/** Across a border VAT has questions of its own, and whoever charges none needs no rate. */
function ratesToTell(facts: InvoiceFacts, chargesVat: boolean): readonly number[] {
  const { side, sender, receiver, unrated, fiscalCategories } = facts;
  const other = side === "sale" ? receiver : sender;
  const isTold =
    (side === "sale" && !chargesVat) ||
    (other && countryOf(other) !== "FR") ||
    fiscalCategories.some(({ type }) => type === "type_operation_tva");
  return isTold ? [] : unrated;
}

/** VAT on petrol comes back in part for cars, on electricity and gas always as a whole. */
function dependsOnVehicle({ side, lines }: InvoiceFacts, data: Piece["data"]): boolean {
  const { fuel_type, vehicle_type } = Object(data?.fuel_details);
  return (
    side === "purchase" &&
    lines.some(({ category, vat }) => category === "carburant_vehicule" && vat !== 0) &&
    !vehicle_type &&
    fuel_type !== "electrique" &&
    fuel_type !== "gpl"
  );
}

export function classificationOf(data: Piece["data"]): Surroundings["classification"] {
  if (String(data?.type ?? "").toUpperCase() === "AUTRE") return "not_accounting";
  const confidence = Number(data?.confidence ?? 1);
  // Some readers count to 1, others to 100.
  return (confidence > 1 ? confidence / 100 : confidence) < 0.5 ? "unsure" : "sure";
}

export async function periodAt(
  tx: Reader,
  { id, facts, answers }: Pick<Piece, "id" | "facts" | "answers">,
  chargesVat: boolean,
): Promise<Surroundings["period"]> {
  if (!facts.date) return "open";
  const place = await tx.first<{ date: Day; is_older: boolean; is_kept: boolean | null }>(
    `SELECT date, date < papers_begin() AS is_older, NOT managed_externally AS is_kept
     -- A date long before the company was misread.
     FROM (SELECT CASE WHEN $1 >= founding_day() - interval '1 year'
       THEN greatest($1, founding_day()) ELSE $1 END AS date) AS booked
     LEFT JOIN period ON type = 'EXERCICE' AND date BETWEEN start_date AND end_date`,
    [facts.date],
  );
  if (!place) throw new Error("A day has its place, whatever exercises there are");
  const { date, is_older, is_kept } = place;
  if (is_older || is_kept === false) {
    if (answers.counted_later && mayCountLater(facts)) return "open";
    return is_kept === false ? "elsewhere" : "before";
  }
  if (is_kept === null) return "none";
  const day = await dayBeside(tx, date, "header.source_doc_id = $2", id);
  if (!(await closedPeriod(tx, day, chargesVat && bearsVat(facts)))) return "open";
  const isPurchase = facts.kind === "invoice" && facts.side === "purchase";
  if (isPurchase && (await laterDeduction(tx, day))) return "open";
  if (!(await isInClosedExercise(tx, day))) return "closed";
  if (answers.counted_later && mayCountLater(facts)) return "open";
  return maySlipLater(facts) ? "closed_year" : "closed";
}

function bearsVat(facts: Facts): boolean {
  return facts.kind === "invoice" && facts.lines.some(({ vat }) => vat !== 0);
}

/** In SQL: the account and the days of each statement's movements. */
const spans = `(
  SELECT document_id, bank_account_id, min(value_date) AS first, max(value_date) AS last,
    concat_ws(' ', document_id, bank_account_id, min(value_date), max(value_date)) AS told
  FROM bank_transaction GROUP BY document_id, bank_account_id)`;

/**
 * Another statement of the same account whose days overlap; a shared first or last day is usual.
 * `own` are the days of what this one alone tells: when they lie outside of the other's, it goes on
 * where that one ended, and only what both tell is in question.
 */
export function twinStatement(
  tx: Reader,
  documentId: string,
  accountId: string,
  own: readonly Day[],
): Promise<TwinStatement | undefined> {
  return tx.first(
    `WITH span AS (SELECT * FROM ${spans} AS told WHERE bank_account_id = $2)
     SELECT other.id, span.told AS span FROM document other JOIN span ON span.document_id = other.id
     JOIN span own ON own.document_id = $1 JOIN document mine ON mine.id = $1
     WHERE other.id <> mine.id AND counts(other)
       AND stands_before(other, mine)
       -- One that came later and left out what this one tells has its days from in between.
       AND ((other.created_at, other.id) < (mine.created_at, mine.id)
            OR ${answerSql("other", "duplicate_movements")} IS DISTINCT FROM 'drop')
       AND ((span.first < own.last AND own.first < span.last)
            OR (span.first = own.first AND span.last = own.last))
       AND ($3::date[] = '{}' OR EXISTS (
         SELECT 1 FROM unnest($3::date[]) AS day WHERE day > span.first AND day < span.last))
     ORDER BY other.created_at LIMIT 1`,
    [documentId, accountId, own],
  );
}

/** Another statement that tells all of this one in one sum: the debit of a card with purchases of a month. */
export function payingStatement(
  tx: Reader,
  documentId: string,
  accountId: string,
): Promise<TwinStatement | undefined> {
  return tx.first(
    `WITH span AS (SELECT * FROM ${spans} AS told WHERE bank_account_id = $2), own AS (
       SELECT bank_account_id, max(value_date) AS last, sum(amount) AS amount FROM bank_transaction
       WHERE document_id = $1 GROUP BY bank_account_id HAVING count(*) > 1)
     SELECT other.id, span.told AS span,
       jsonb_build_object('label', txn.label, 'day', value_date, 'amount', txn.amount) AS debit
     FROM own JOIN bank_transaction txn ON txn.bank_account_id = own.bank_account_id
       AND txn.amount = own.amount AND txn.amount < 0 AND value_date BETWEEN last AND last + ${debitedWithin}
     JOIN span USING (document_id) JOIN document other ON other.id = document_id
     JOIN document mine ON mine.id = $1
     WHERE other.id <> mine.id AND counts(other) AND stands_before(other, mine)
     ORDER BY value_date LIMIT 1`,
    [documentId, accountId],
  );
}

/** Whether one of these statements still counts, and tells the same days of the same account. */
export async function isStillTwin(tx: Reader, about: readonly string[]): Promise<boolean> {
  const other = await tx.first(
    `SELECT 1 FROM ${spans} AS span JOIN document other ON other.id = document_id
     WHERE document_id = ANY ($1) AND told = ANY ($1) AND counts(other)`,
    [about],
  );
  return other !== undefined;
}
