import type { Reader } from "../core/database";
import { changedMeanwhile } from "../core/refusal";
import { isReversed } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";
import type { ChangeCall } from "../core/tool";
import { answerSql, remember, toldApart } from "../pieces/answers";
import type { Facts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { movementsTold } from "../pieces/movements";
import { PARTIES_SQL } from "../proposals/facts-sql";
import { isDirectDebit, namedBy } from "../records/bank-texts";
import { addDays, addMonths, type Day, endOfMonth, startOfMonth } from "../records/days";
import { isFine } from "../records/fines";
import { groupBy } from "../records/group";
import { type Cents, toCents, toEuros } from "../records/money";
import { isOfTill, isRepeated } from "../records/settling";
import { paysOutTakings, unknownPayer } from "../records/takings";
import { type KnownParty, partiesFor, whoseAmong } from "../records/whose-payment";
import { debtOf, findCandidates, othersPaid } from "./candidates";
import { findMovement, replaceItems } from "./groups";
import { type Debt, type FreeMovement, matchMovements } from "./matching";
import type { PaymentBeside } from "./open-movements";
import { amountDue } from "./settlement";

/** Money that counts already as what a piece says that comes later. */
export interface CategoryPayment extends Pick<FreeMovement, "id" | "date" | "amount"> {
  readonly label: string;
  /** The category that it was told by. */
  readonly toldAs: string;
  readonly statement: string;
}

interface ToldPayment extends CategoryPayment, FreeMovement {
  readonly code: string;
}

const levies = [
  "dividendes_verses",
  "gerant_securite_sociale",
  "impot_benefice",
  "pas_salaries",
  "prelevement_obligatoire",
  "taxe_sejour",
  "tva_paiement",
  "urssaf",
];

const privateSpending = "depense_personnelle_associe";

/** How money is told whose piece nobody had: for any purchase, then, but for its whole price alone. */
const withoutPiece: readonly string[] = ["LOST_DOC", privateSpending];

/** What any money passes for while its paper is missing: a garage's cheque was the usual rent's. */
const guessed: readonly string[] = [
  "assurance",
  "charges_exceptionnelles",
  "loyer",
  "produit_exceptionnel",
  "revenus_immeubles",
];

/** Nobody pays banks and card services in parts: the fee of each month is another one. */
const paidAtOnce: readonly string[] = [...withoutPiece, "services_bancaires"];

/** In SQL: natures of the pieces that such payments may be for. */
const payable =
  "'FACTURE_FOURNISSEUR', 'FRAIS', 'AVIS_FISCAL', 'BULLETIN_PAIE', 'AVOIR_FOURNISSEUR', 'FACTURE_CLIENT'";

/** Categories that stand in for such a piece. */
function standIns(facts: Facts): readonly string[] {
  switch (facts.kind) {
    case "tax_notice":
      return isFine(facts.tax) ? ["amende"] : levies;
    case "payslip":
      return ["remuneration_gerant", "gratification_stagiaire"];
    case "invoice":
      if (!["bank", "unknown"].includes(facts.settlementChannel)) return [];
      return [...(facts.category ? [facts.category] : []), ...withoutPiece];
    default:
      return [];
  }
}

/** Whether money may be a piece's by its category, or was told by a guess where the bank names its party or nobody. */
function standsIn(
  facts: Facts,
  { code, label, payee }: Pick<ToldPayment, "code" | "label" | "payee">,
  thirdParty: string | null | undefined,
): boolean {
  const own = standIns(facts);
  if (own.includes(code)) return true;
  const isGuess = own.length > 0 && facts.kind === "invoice" && guessed.includes(code);
  // No bank names the customers whose cards and cheques it pays out.
  const isOfSales = isOfTill(thirdParty) && paysOutTakings(label, unknownPayer);
  return isGuess && (payee === null || isOfSales || namedBy(label, { thirdParty }) !== undefined);
}

/** In SQL: the whole of what is due, or one of up to twelve equal parts, but for cents that don't divide. */
const isPart = (due: string, paid: string) =>
  `${paid} BETWEEN ${due} / parts - 0.01 * (parts - 1) AND ${due} / parts + 0.01 * (parts - 1)`;
const partsOf = "generate_series(1, 12) AS parts";

/** In SQL: what an item says of a movement that has no piece. */
export const joinToldAs = `CROSS JOIN LATERAL coalesce(item.metadata->>'direct_category',
    recon.metadata->>'direct_category', recon.metadata->>'mode') AS told_as
  LEFT JOIN ref_fiscal_category category ON category_type = 'accounting_category' AND category.code = told_as`;
export const toldAsLabel = "coalesce(category.label, 'Pièce perdue')";

/**
 * Who tells payments by their category alone has booked what they paid. Their piece would count it once more,
 * unless a payment that nobody has told yet is there for it.
 */
export async function findCategoryPayments(
  tx: Reader,
  piece: Pick<Piece, "id" | "facts" | "data" | "answers">,
): Promise<readonly CategoryPayment[]> {
  const { id, facts } = piece;
  const categories = standIns(facts);
  const due = amountDue(facts);
  if (categories.length === 0 || due === 0) return [];
  const told = await tx.all<Omit<ToldPayment, "text" | "amount"> & { readonly amount: number }>(
    `SELECT DISTINCT ON (date, txn.id) txn.id, txn.label, payer_words(txn.label) AS payee, txn.amount,
       value_date AS date, statement.id AS statement, told_as AS code,
       ${toldAsLabel} AS "toldAs"
     FROM ${partsOf} JOIN bank_transaction txn ON ${isPart("$1::numeric", "txn.amount")}
     JOIN document statement ON statement.id = document_id
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id AND item.amount = abs(txn.amount)
     ${joinToldAs}
     WHERE told_as = ANY ($2) AND (parts = 1 OR told_as <> ALL ($3))
       AND doc_id IS NULL AND counts(statement)
       AND value_date IS NOT NULL AND txn.id <> ALL ($4)
     ORDER BY date, txn.id`,
    [
      toEuros(due),
      [...categories, ...guessed],
      [...paidAtOnce, ...guessed.filter((code) => !categories.includes(code))],
      toldApart(piece, "payment_counted"),
    ],
  );
  if (told.length === 0) return [];
  const payment = await tx.first<{ paid: number; name: string | null }>(
    `SELECT coalesce((SELECT sum(amount) FROM v_doc_payment WHERE doc_id = document.id), 0) AS paid, name
     FROM document LEFT JOIN third_party ON third_party.id = third_party_id WHERE document.id = $1`,
    [id],
  );
  const paid = toCents(payment?.paid ?? 0);
  const debt = debtOf(piece, due, payment?.name);
  const movements = told
    .filter((one) => standsIn(facts, one, debt.thirdParty))
    .map((one) => ({ ...one, text: one.label, amount: toCents(one.amount) }));
  const near = movements.filter((one) => !isForLastMonths(facts, one));
  const others = await othersPaid(tx, debt);
  const [whole] = paid === 0 ? matchMovements(debt, near, others).filter(({ exact }) => exact) : [];
  const found = whole ? [whole.movement] : instalmentsOf(facts, debt, paid, movements);
  const isFree =
    found.length > 0 && paid === 0 && (await findCandidates(tx, debt, "sum")).length > 0;
  return isFree ? [] : found;
}

/** In days: how long before its bill a purchase of another month is paid, and how long before one is debited. */
const PAID_AHEAD = 15;
const DEBITED_AHEAD = 7;

/** Rents, phones and subscriptions cost the same each month: what paid May's is none of June's bill. */
function isForLastMonths(
  facts: Facts,
  { date, label }: Pick<ToldPayment, "date" | "label">,
): boolean {
  if (facts.kind !== "invoice" || facts.side === "sale" || !facts.date) return false;
  const ahead = isDirectDebit(label) ? DEBITED_AHEAD : PAID_AHEAD;
  return date < startOfMonth(facts.date) && date < addDays(facts.date, -ahead);
}

/** Wages are paid until then in the next month. */
const lastPayday = 10;

/** A tax tells of its calendar year, a payslip of its month, a bill or fine of the twelve that follow. */
function isPaidIn(facts: Facts, day: Day): boolean {
  const { kind, date } = facts;
  if (!date) return false;
  if (kind === "invoice" || (kind === "tax_notice" && isFine(facts.tax)))
    return day >= addDays(date, -15) && day < addMonths(date, 12);
  if (kind !== "payslip") return day.startsWith(date.slice(0, 4));
  return day >= startOfMonth(date) && day <= addDays(endOfMonth(date), lastPayday);
}

/** Payments that the bank tells in the same words, up to what is left of the piece. */
function instalmentsOf(
  facts: Facts,
  debt: Debt,
  paid: Cents,
  movements: readonly ToldPayment[],
): readonly CategoryPayment[] {
  const parts = movements.filter(
    ({ amount, date }) => amount !== debt.open && isPaidIn(facts, date),
  );
  const series = groupBy(parts, ({ label, payee }) =>
    namedBy(label, debt) ? "" : (payee ?? label),
  );
  const [longest = []] = [...series.values()].sort((one, other) => other.length - one.length);
  // One alone may be anything, unless the bank names who got it, or as much was paid before.
  const [first] = longest;
  if (longest.length < 2 && !series.has("") && !(first && isRepeated(first.amount, paid)))
    return [];
  let left = Math.abs(debt.open) - paid;
  return (series.get("") ?? longest).filter(({ amount }) => {
    left -= Math.abs(amount);
    return left >= 0;
  });
}

interface MaybeBeside extends PaymentBeside {
  readonly day: Day;
  readonly code: string;
  readonly payee: string | null;
  readonly party: string | null;
}

/**
 * The other way round: a piece was approved unpaid, and what pays it is told without it. Approved pieces ask
 * nothing, so that the statement does.
 */
export async function paymentsBesidePieces(
  tx: Reader,
  statementId: string,
): Promise<readonly PaymentBeside[]> {
  const found = await tx.all<MaybeBeside>(
    // Most statements have no such movement, and spare the look at all pieces.
    `WITH told AS MATERIALIZED (
       SELECT txn.id, recon.id AS group_id, txn.label, payer_words(txn.label) AS payee, extract_index, value_date AS day,
         abs(txn.amount) AS size, sign(txn.amount) AS way, told_as AS code, ${toldAsLabel} AS "toldAs"
       FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
       JOIN reconciliation_item item ON group_id = recon.id AND item.amount = abs(txn.amount)
       ${joinToldAs}
       JOIN period ON period.type = 'EXERCICE' AND period.stage = 'open'
         AND value_date BETWEEN start_date AND end_date
       -- Whoever calls it private while its bill lies here means it.
       WHERE document_id = $1 AND doc_id IS NULL AND told_as <> $3)
     SELECT told.id, group_id, told.label, payee, day, size, code, "toldAs", piece.id AS piece_id, party.name AS party,
       piece_name(piece) AS piece
     FROM told JOIN document piece ON piece.id = ANY (ARRAY(
         -- By their amounts: a statement would be compared with all pieces of the books.
         SELECT near.id FROM ${partsOf} JOIN document near
         ON near.amount BETWEEN (size - 0.01 * parts) * parts AND (size + 0.01 * parts) * parts))
       AND piece.nature IN (${payable}) AND payment_sign(piece) = way AND CASE
         WHEN code = ANY ($2) THEN piece.amount = size
         ELSE piece.amount = size AND code = ANY ($4)
           OR (piece.nature IN ('AVIS_FISCAL', 'BULLETIN_PAIE')
             OR piece.metadata->>'accounting_category' = code)
           AND EXISTS (SELECT FROM ${partsOf} WHERE ${isPart("piece.amount", "size")}) END
     JOIN v_open_doc_balance balance ON balance.id = piece.id AND left_to_pay >= size
     LEFT JOIN third_party party ON party.id = third_party_id
     -- Whoever has told once that others pay something else isn't asked each month.
     WHERE ${answerSql("piece", "payment_counted")} IS NULL AND EXISTS (
       SELECT 1 FROM journal_entry_header header
       WHERE source_doc_id = piece.id AND decision = 'APPROVED' AND NOT ${isReversed("header.id")})
     -- Whoever pays wages in the next month pays those of before first.
     ORDER BY extract_index, told.id, piece.amount, CASE piece.nature WHEN 'BULLETIN_PAIE' THEN doc_date END, doc_date DESC`,
    [statementId, paidAtOnce, privateSpending, guessed],
  );
  if (found.length === 0) return [];
  const pieces = await loadPieces(tx, [...new Set(found.map(({ piece_id }) => piece_id))]);
  const factsOf = new Map(pieces.map(({ id, facts }) => [id, facts]));
  const parties = await tx.all<KnownParty>(PARTIES_SQL);
  const paying = found.filter((one) => {
    const facts = factsOf.get(one.piece_id);
    if (!facts || !standsIn(facts, one, one.party) || !isPaidIn(facts, one.day)) return false;
    // One tax office has many names.
    if (facts.kind === "tax_notice") return true;
    const whose = whoseAmong({ ...one, text: one.label }, partiesFor(amountDue(facts), parties));
    return whose({ thirdParty: one.party }) !== "other";
  });
  return [...groupBy(paying, ({ id }) => id).values()].flatMap(([likeliest]) => likeliest ?? []);
}

/** What a statement asked about its first such movement. */
export async function answerBesidePiece(
  call: ChangeCall,
  statementId: string,
  answer: "paid" | "keep",
): Promise<void> {
  const [first] = await paymentsBesidePieces(call.tx, statementId);
  if (!first) throw changedMeanwhile("Ce mouvement a");
  const { id, group_id, size, piece_id } = first;
  if (answer === "keep") {
    return remember(call.tx, piece_id, "payment_counted", { answer, about: [id] });
  }
  await replaceItems(call, group_id, [{ role: "PAYMENT", amount: size, doc_id: piece_id }], {});
}

/** The payments go to the piece. What was approved of them gets a correction, as with any piece that comes later. */
export async function takeCategoryPayments(call: ChangeCall, piece: Piece): Promise<void> {
  const { tx } = call;
  const told = await findCategoryPayments(tx, piece);
  if (told.length === 0) throw changedMeanwhile("Ce mouvement a");
  for (const { id } of told) {
    const { group_id, amount } = await findMovement(tx, id);
    const payment = { role: "PAYMENT", amount: Math.abs(amount), doc_id: piece.id } as const;
    if (group_id) await replaceItems(call, group_id, [payment], {});
  }
}

/**
 * Whoever tells an instalment, or takes that back, may answer for a piece that asks for several. Statements ask
 * about pieces that were approved, as far as these are unpaid.
 */
export const categoryPaymentTies: TiesOf = (changed) => [
  [
    [
      ...changed.in("reconciliation_item").values("group_id"),
      ...changed.in("reconciliation_group").values("txn_id"),
    ],
    `SELECT document.id FROM bank_transaction txn CROSS JOIN ${partsOf}
     JOIN document ON ${isPart("document.amount", "abs(txn.amount)")}
       AND document.nature IN (${payable}) AND ${inWork}
     WHERE txn.id IN ${movementsTold}`,
  ],
  [
    [
      ...changed.in("journal_entry_header").values("source_doc_id"),
      ...changed.in("reconciliation_item").values("doc_id"),
    ],
    `SELECT document.id FROM document JOIN bank_transaction txn ON document_id = document.id
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id AND item.doc_id IS NULL
     JOIN document piece ON piece.nature IN (${payable}) AND (piece.amount = abs(txn.amount)
       OR recon.metadata ? 'direct_category' AND (piece.nature IN ('AVIS_FISCAL', 'BULLETIN_PAIE')
         OR piece.metadata->>'accounting_category' = recon.metadata->>'direct_category')
       AND EXISTS (SELECT FROM ${partsOf} WHERE ${isPart("piece.amount", "abs(txn.amount)")}))
     WHERE piece.id = ANY ($)`,
  ],
  // That a piece is paid otherwise is answered once, and kept with it.
  [
    changed.telling("document", "metadata").ids,
    `SELECT id FROM document WHERE cardinality($::text[]) > 0
       AND blocking_reasons @> '[{"code": "charge_counted_twice"}]'`,
  ],
];
