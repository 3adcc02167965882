/*
 * Works out which documents may need to be judged again after some rows have changed. Subject
 * modules supply functions that turn the changes into pairs: a list of values, and a query that
 * finds the pieces tied to them. The pairs that hold values are joined into one statement, so a
 * single round trip to the database answers for all of them. That statement then widens the result
 * by one step, to bank statements and linked pieces. The code only reads, and returns bare ids.
 */
import type { Reader } from "../core/database";
import type { RowChange } from "../core/recorded";
import { Changed, type TiesOf } from "../core/ties";
import { advanceTies } from "../deposits/advances";
import { invoicedDepositTies } from "../deposits/invoiced";
import { writtenOffTies } from "../entries/load-books";
import { employerTies } from "../entries/load-employer";
import { loanTies } from "../entries/loan-payments";
import { bankFeeTies, rentTies } from "../entries/payment-items";
import { replacedPaymentTies } from "../entries/renew-outside-bank";
import { progressTies } from "../entries/settlements";
import { formerDebtTies } from "../entries/work";
import { doubledTies } from "../made-records/doubled-movements";
import { accountTies } from "../made-records/statement-account";
import { beginningTies, lockTies } from "../periods/locks";
import { answerTies } from "../pieces/answers";
import { companyTies } from "../pieces/company-facts";
import { creditNoteTies } from "../pieces/load";
import { movementTies } from "../pieces/movements";
import { partyTies } from "../pieces/third-parties";
import { formerRegimeTies } from "../qualification/former-regime";
import { ruleTies } from "../qualification/rules";
import { saleTies } from "../qualification/sold-assets";
import { tipsTies } from "../qualification/tips";
import { untaxedSaleTies } from "../qualification/untaxed-sales";
import { bankRateTies } from "../reconciliation/bank-rates";
import { candidateTies } from "../reconciliation/candidates";
import { categoryPaymentTies } from "../reconciliation/category-payments";
import { creditTies } from "../reconciliation/credits";
import { transferTies } from "../reconciliation/transfers";
import { penaltyTies } from "../reconciliation/vat-penalties";
import { billedPayoutTies } from "../takings/billed-payouts";
import { countedTies } from "../takings/counted-by-source";
import { countedRatesTies } from "../takings/counted-rates";
import { creditedSaleTies } from "../takings/credited-sales";
import { customerPaymentTies } from "../takings/customer-payments";
import { hangingTies } from "../takings/hanging-sales";
import { keptFeeTies } from "../takings/kept-fees";
import { keptRepairTies } from "../takings/kept-repairs";
import { misplacedPayoutTies } from "../takings/misplaced-payouts";
import { netRefundTies } from "../takings/net-refunds";
import { restOfSalesTies } from "../takings/rest-of-sales";
import { sentBackTies } from "../takings/sent-back";
import { toldTwiceTies } from "../takings/told-twice";
import { awaitedTies } from "./awaited-bills";
import { deliveryTies } from "./deliveries";
import { formerBalanceTies } from "./former-balance";
import { fuelTies } from "./fuel-in-mileage";
import { paidApartTies } from "./paid-apart";
import { payAdvanceTies } from "./pay-advances";
import { twinTies } from "./twins";

/**
 * Columns through which a changed row names a piece. ownTies looks their values up in document
 * instead of taking them as they are, so the id of a piece that has been deleted finds nothing and
 * drops out.
 */
const pieceColumns = [
  "doc_id",
  "document_id",
  "source_doc_id",
  "settled_doc_id",
  "child_id",
  "parent_id",
];

/** The pieces that the rows themselves belong to. */
const ownTies: TiesOf = (changed) => [
  [
    [...changed.in("document").ids, ...changed.values(...pieceColumns)],
    "SELECT id FROM document WHERE id = ANY ($)",
  ],
  [changed.in("source_file").ids, "SELECT id FROM document WHERE source_file_id = ANY ($)"],
  [
    [...changed.in("reconciliation_group").ids, ...changed.values("group_id")],
    "SELECT doc_id FROM reconciliation_item WHERE group_id = ANY ($)",
  ],
  [
    changed.values("reversal_of_header_id"),
    // The correction of a movement stands with a piece of its own.
    `SELECT source_doc_id FROM journal_entry_header WHERE id = ANY ($)
     UNION SELECT document_id FROM bank_transaction txn JOIN journal_entry_header header
       ON source_txn_id = txn.id WHERE header.id = ANY ($)`,
  ],
];

/**
 * Order has no effect on the result, since the queries are joined by UNION and sorted at the end.
 * Each query must select exactly one column of ids, and write its parameter as a bare `$`. A
 * caller can pass a shorter list as `among`.
 */
const allTies: readonly TiesOf[] = [
  ownTies,
  answerTies,
  movementTies,
  accountTies,
  twinTies,
  paidApartTies,
  keptFeeTies,
  keptRepairTies,
  fuelTies,
  awaitedTies,
  deliveryTies,
  doubledTies,
  formerBalanceTies,
  candidateTies,
  invoicedDepositTies,
  bankRateTies,
  creditTies,
  categoryPaymentTies,
  billedPayoutTies,
  misplacedPayoutTies,
  toldTwiceTies,
  sentBackTies,
  restOfSalesTies,
  countedTies,
  hangingTies,
  customerPaymentTies,
  netRefundTies,
  penaltyTies,
  transferTies,
  progressTies,
  replacedPaymentTies,
  writtenOffTies,
  lockTies,
  beginningTies,
  employerTies,
  payAdvanceTies,
  loanTies,
  formerDebtTies,
  advanceTies,
  creditNoteTies,
  saleTies,
  tipsTies,
  untaxedSaleTies,
  countedRatesTies,
  creditedSaleTies,
  formerRegimeTies,
  bankFeeTies,
  rentTies,
  ruleTies,
  partyTies,
  companyTies,
];

/**
 * The pieces whose state may follow from these changes, deleted ones left out, with the statements
 * that pay them and the corrections that follow from them.
 */
export async function touchedPieces(
  tx: Reader,
  changes: readonly RowChange[],
  among = allTies,
): Promise<string[]> {
  const changed = new Changed(changes);
  // Pairs without values are dropped before the numbering below, so the parameters have no gaps:
  // if only the third and the seventh pair hold values, they become $1 and $2.
  const ties = among.flatMap((tiesOf) => tiesOf(changed)).filter(([values]) => values.length > 0);
  // With no query left, the brackets of the statement below would be empty and the SQL invalid.
  if (ties.length === 0) return [];
  // A bare `$` before `:` or `)` gets the number of its pair, so `ANY ($)` in the third one
  // becomes `ANY ($3)`, and a query that writes `$` twice reads the same list twice. The pattern
  // captures nothing, which is why `$3` in the replacement stays literal; a capturing group would
  // turn `$1` into a back-reference.
  const touched = ties.map(([, pieces], index) => pieces.replace(/\$(?=[:)])/g, `$${index + 1}`));
  // If no piece is found, array_agg gives null, and each of the three branches then yields no row.
  // The second branch goes from a piece through its reconciliation group to the statement that
  // holds the movement, the third from a parent to its clearing or adjusting children. Both start
  // from the touched pieces alone, so what they add isn't followed further. UNION removes the
  // doubles.
  const found = await tx.all<{ id: string }>(
    // As an array: for so many ways to find them the server expects thousands, and reads whole tables.
    `WITH touched AS (
       SELECT array_agg(id) AS ids FROM (${touched.join(" UNION ")}) AS piece (id) WHERE id IS NOT NULL)
     SELECT unnest(ids) AS id FROM touched
     UNION SELECT document_id FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id
       WHERE doc_id = ANY ((SELECT ids FROM touched)::text[]) AND document_id IS NOT NULL
     UNION SELECT child_id FROM document_link
       WHERE parent_id = ANY ((SELECT ids FROM touched)::text[]) AND kind IN ('CLEARING', 'ADJUSTMENT')
     ORDER BY id`,
    ties.map(([values]) => values),
  );
  return found.map(({ id }) => id);
}
