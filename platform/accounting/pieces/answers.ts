import type { Transaction } from "../core/database";
import { wasTakenBack } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";
import type { PieceBlockingCode, SkippedBlocking } from "../records/blockings";
import { toEuros } from "../records/money";
import { plainName, sirenIn } from "../records/names";
import { chargesFrenchVat, countryOf } from "../records/third-parties";
import { amountOf } from "./columns";
import type { Answer, AnswerCode, Answers, Data, Facts, InvoiceFacts, Party, Piece } from "./facts";

/** As the metadata of a piece keep them; former versions kept the bare answer. */
export type StoredAnswers = Readonly<Partial<Record<AnswerCode, Answer | string>>>;

/** Questions that had the code of another one once, with the answers from then. */
const oldCodes: Readonly<Partial<Record<AnswerCode, PieceBlockingCode>>> = {
  bills_listed: "duplicate_suspect",
  list_booked: "duplicate_suspect",
  payment_counted: "duplicate_suspect",
  duplicate_movements: "duplicate_suspect",
  loan_interest_missing: "supporting_document_missing",
  charge_counted_twice: "supporting_document_missing",
  untaxed_takings: "tva_treatment_undetermined",
  rate_misfit: "partial_payment",
};

type Subject = Readonly<Record<string, string | number | undefined>>;

const ofInvoice =
  (tell: (facts: InvoiceFacts) => Subject) =>
  (facts: Facts): Subject =>
    facts.kind === "invoice" ? tell(facts) : {};

const nameOf = (party: Party | undefined) =>
  party && (sirenIn(party.registrationNumber) ?? party.vatNumber ?? plainName(party.name));

const priced = (facts: Facts): Subject => {
  const amount = amountOf(facts);
  return { amount: amount === undefined ? undefined : toEuros(amount) };
};

const dated = ({ date }: Facts): Subject => ({ date });

const identified = (facts: Facts): Subject => ({
  ...priced(facts),
  ...dated(facts),
  number: facts.kind === "invoice" ? facts.number : undefined,
});

const listed = ofInvoice(({ lines }) => ({
  lines: lines
    .map(({ category, net, vatRate }) => `${category} ${toEuros(net)} ${vatRate}`)
    .join(", "),
}));

type Tell = (facts: Facts) => Subject;

/** Its answer isn’t kept, or goes with the nature of the piece or with other records, which the question names. */
const nothing: Tell = () => ({});

/** What a question rests on in its own piece: once that is otherwise, it is asked anew. */
const subjects: Readonly<Partial<Record<AnswerCode, Tell>>> = {
  orientation_undetermined: ofInvoice(({ sender, receiver }) => ({
    sender: nameOf(sender),
    receiver: nameOf(receiver),
  })),
  classification_needs_review: (facts) =>
    facts.kind === "payslip" ? { employer: facts.employer } : {},
  duplicate_suspect: identified,
  called_double: identified,
  number_used_twice: identified,
  bills_listed: priced,
  fees_withheld: priced,
  list_booked: priced,
  bill_expected: ofInvoice(priced),
  delivery_unbilled: nothing,
  part_changed: nothing,
  payment_counted: priced,
  sold_at_till: priced,
  invoices_counted: nothing,
  deposits_counted: nothing,
  sales_told_twice: nothing,
  takings_awaited: nothing,
  payout_billed: priced,
  fuel_in_mileage: nothing,
  iban_missing: (facts) =>
    facts.kind === "statement" ? { iban: facts.iban, bank: facts.bank } : {},
  date_future: dated,
  period_mismatch: dated,
  counted_later: dated,
  bank_rate: ofInvoice(({ foreign, date }) => ({
    total: foreign && toEuros(foreign.total),
    currency: foreign?.currency,
    date,
  })),
  bought_before: ofInvoice((facts) => ({ ...dated(facts), ...priced(facts) })),
  tva_treatment_undetermined: ofInvoice(({ side, sender, receiver, lines }) => {
    const other = side === "sale" ? receiver : sender;
    return {
      country: other && countryOf(other),
      billed: lines.some(({ vat }) => vat !== 0) ? "with VAT" : "without VAT",
      registered: chargesFrenchVat(other) ? "here" : "elsewhere",
      categories: [...new Set(lines.map(({ category }) => category))].sort().join(", "),
    };
  }),
  untaxed_takings: listed,
  untaxed_sale: listed,
  second_hand_cost: nothing,
  booked_in_franchise: listed,
  taxed_in_franchise: listed,
  immobilisation_pending: listed,
  asset_outdated: (facts) => ({ ...dated(facts), ...listed(facts) }),
  asset_sold_pending: listed,
  asset_credited: listed,
  no_match: priced,
  ambiguous_match: priced,
  partial_payment: priced,
  debits_sent_back: priced,
  rate_misfit: priced,
  extraction_failed: nothing,
  tva_mismatch: nothing,
  balance_mismatch: nothing,
  statement_incomplete: nothing,
  duplicate_movements: nothing,
  bank_statement_duplicate: nothing,
  desequilibre_comptable: nothing,
  classification_autre: nothing,
  draft_pending_confirmation: nothing,
  tiers_missing: nothing,
  counterparty_ambiguous: nothing,
  qualification_pending: nothing,
  advance_to_deduct: nothing,
  deposit_included: listed,
  deposit_invoiced: listed,
  deposit_changed: priced,
  deposit_credited: priced,
  payment_method_undetermined: ofInvoice(({ settlementChannel }) => ({ settlementChannel })),
  unreconciled_inflow: nothing,
  unreconciled_outflow: nothing,
  supporting_document_missing: nothing,
  loan_interest_missing: nothing,
  charge_counted_twice: nothing,
  statements_unjoined: nothing,
  transfer_uneven: nothing,
  vat_penalty: nothing,
  posting_error: nothing,
  accounting_blocked: nothing,
  accounting_validation_rejected: nothing,
  accounting_validation_pending: nothing,
  equipment_added: nothing,
  partly_told: priced,
} satisfies Record<AnswerCode, Tell>;

/** `read` are the facts as the paper tells them, without what answers add. */
export function subjectOf(code: AnswerCode, read: Facts): readonly string[] {
  return Object.entries(subjects[code]?.(read) ?? {}).map(
    ([name, value]) => `${name}: ${value ?? ""}`,
  );
}

/** The other pieces that an answer is about: what it says of its own one has spaces. */
export const piecesIn = ({ about = [] }: Pick<Answer, "about">): readonly string[] =>
  about.filter((one) => !one.includes(" "));

/** Whether an answer, or a skip, is about all that is asked now. */
export function covers(
  { about, others = [] }: Pick<Answer, "about" | "others">,
  asked: readonly string[] | undefined,
): boolean {
  return !about || (asked ?? []).every((one) => about.includes(one) || others.includes(one));
}

/** What somebody was asked about by this question, and said to be none of it, or only a part. */
export function toldApart(
  { answers }: Pick<Piece, "answers">,
  code: AnswerCode,
): readonly string[] {
  const { answer, about = [], others = [] } = answers[code] ?? {};
  return answer === "keep" || answer === "same" ? [...others, ...about] : others;
}

const ofLine = "line: ";

/** Questions that are asked of one line after the other name each, from 0. */
export const aboutLine = (place: number) => `${ofLine}${place}`;

/** Whether an answer was given of a line; those of former versions are of the whole piece. */
export function isToldOf({ about = [] }: Pick<Answer, "about">, place: number): boolean {
  return about.includes(aboutLine(place)) || !about.some((one) => one.startsWith(ofLine));
}

/** The answers of a piece that still count. */
export function answersOf(stored: StoredAnswers, read: Facts): Answers {
  const given = Object.entries(stored) as [AnswerCode, Answer | string][];
  const old = Object.entries(oldCodes).flatMap(([code, once]) => {
    const answer = stored[once];
    return typeof answer === "string" ? [[code, answer] as const] : [];
  });
  return Object.fromEntries(
    [...old, ...given]
      .map(([code, one]) => [code, typeof one === "string" ? { answer: one } : one] as const)
      .filter(([code, answer]) => covers(answer, subjectOf(code as AnswerCode, read))),
  );
}

/** The question by which a piece was put aside: it comes back when that is no longer so. */
export function putAsideFor(stored: StoredAnswers): PieceBlockingCode | undefined {
  const given = Object.entries(stored) as [PieceBlockingCode, Answer | string][];
  return given.find(([, one]) => Object(one).answer === "reject")?.[0];
}

/** The questions put aside that still are what they were. */
export function skipsOf(
  stored: readonly SkippedBlocking[],
  read: Facts,
): readonly SkippedBlocking[] {
  return stored.filter((one) => covers(one, subjectOf(one.code as AnswerCode, read)));
}

/** Whether somebody left this question aside; former versions knew several by one code. */
export function isSkipped(
  skipped: readonly SkippedBlocking[],
  code: PieceBlockingCode,
  about: readonly string[] | undefined,
): boolean {
  return skipped.some((one) =>
    one.code === code ? covers(one, about) : !one.about && one.code === oldCodes[code],
  );
}

/** The data of a piece with what was answered about them; deposits come off whatever else was told. */
export function withAnswers(
  data: Data,
  { partly_told, deposit_invoiced, advance_to_deduct, invoices_counted, ...others }: Answers,
): Data {
  const last = [deposit_invoiced, advance_to_deduct, invoices_counted];
  // What was told of its VAT since is about what this left.
  const told = [partly_told, ...Object.values(others), ...last].flatMap((one) => one?.data ?? []);
  return told.length > 0 ? Object.assign({}, data, ...told) : data;
}

/** In SQL: what somebody answered on a piece, NULL without an answer. */
export function answerSql(piece: string, code: PieceBlockingCode): string {
  const bare = `${piece}.metadata #> '{answers,${oldCodes[code] ?? code}}'`;
  return `coalesce(${piece}.metadata #>> '{answers,${code},answer}',
    CASE jsonb_typeof(${bare}) WHEN 'string' THEN ${bare} #>> '{}' END)`;
}

/** Remembers an answer with what its question was about, so that this alone isn't asked again. */
export async function remember(
  tx: Transaction,
  id: string,
  code: AnswerCode,
  answer: Answer,
): Promise<void> {
  await tx.run(
    `UPDATE document SET metadata = metadata || jsonb_build_object('answers',
       coalesce(metadata->'answers', '{}') || jsonb_build_object($2::text, $3::jsonb))
     WHERE id = $1`,
    [id, code, answer],
  );
}

export async function forget(tx: Transaction, id: string, code: AnswerCode): Promise<void> {
  await tx.run(
    `UPDATE document SET metadata = metadata #- ARRAY['answers', $2::text]
     WHERE id = $1 AND metadata->'answers' ? $2`,
    [id, code],
  );
}

/** In SQL: the pieces `$1` lose the answers of which this is true. */
function forgetWhere(condition: string): string {
  return `UPDATE document SET metadata = jsonb_set(metadata, '{answers}', (
      SELECT coalesce(jsonb_object_agg(code, answer), '{}')
      FROM jsonb_each(metadata->'answers') AS given (code, answer)
      WHERE NOT coalesce(${condition}, false)))
    WHERE id = ANY ($1) AND EXISTS (
      SELECT FROM jsonb_each(metadata->'answers') AS given (code, answer) WHERE ${condition})`;
}

/** Who types a field that an answer had filled in has answered anew. */
export async function typeOverAnswers(
  tx: Transaction,
  id: string,
  fields: readonly string[],
): Promise<void> {
  await tx.run(forgetWhere("answer->'data' ?| $2"), [[id], fields]);
}

/** Pieces that are to count again after all are asked anew about what tells the same. */
export async function forgetTakenBack(tx: Transaction, ids: readonly string[]): Promise<void> {
  const isKept = `code = 'payment_counted' AND answer->>'answer' = 'keep' AND ${wasTakenBack("document")}`;
  const isAside = "answer->>'answer' = 'reject'";
  await tx.run(forgetWhere(`stage = 'reversed' AND (${isAside} OR ${isKept})`), [ids]);
}

/**
 * Pieces with answers about others are judged again when these change, also those that were put aside for one, or
 * taken back as entries are for the bill that they expected.
 */
export const answeredAbout = (ids: string) => `SELECT id FROM document
  WHERE (${inWork} OR document.stage = 'rejected' OR document.stage = 'reversed' AND nature = 'OD') AND metadata ? 'answers'
    AND jsonb_path_query_array(metadata, '$.answers.*.about[*]') ?| ${ids}`;

export const answerTies: TiesOf = (changed) => [
  [changed.in("document").ids, answeredAbout("$::text[]")],
  // What is asked about another piece may be no question any more.
  [
    changed.in("document").ids,
    `SELECT id FROM document
     WHERE ${inWork} AND jsonb_path_query_array(blocking_reasons, '$[*].about[*]') ?| $::text[]`,
  ],
  [
    changed.in("source_file").ids,
    answeredAbout("ARRAY(SELECT id FROM document WHERE source_file_id = ANY ($))"),
  ],
];
