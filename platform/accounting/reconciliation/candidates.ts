import type { Reader } from "../core/database";
import type { RowChange } from "../core/recorded";
import { isInFormerBooks } from "../core/taken-over";
import { inWork, type TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { changesMovement } from "../pieces/movements";
import { PARTIES_SQL } from "../proposals/facts-sql";
import { signsOf } from "../records/bank-texts";
import type { Day } from "../records/days";
import { type Cents, toCents, toEuros } from "../records/money";
import { isStatement, mayBeTwin } from "../records/pieces";
import { type KnownParty, partiesFor } from "../records/whose-payment";
import { type Debt, type FreeMovement, type Match, matchMovements } from "./matching";

export interface Candidate extends FreeMovement {
  readonly label: string;
  /** Set while the movement waits for its piece on 471, the suspense account. */
  readonly waitingGroup: string | null;
}

interface MovementRow {
  readonly id: string;
  readonly label: string;
  readonly reference: string | null;
  readonly payee: string | null;
  readonly date: Day;
  readonly amount: number;
  readonly group_id: string | null;
}

/** In SQL: which movements are looked at for a debt of `$1`. */
const looked = {
  /** Those of just its sum. */
  sum: "txn.amount = $1",
  /** Those that were put on 471 until their piece comes. */
  waiting: "recon.metadata->>'mode' = 'WAITING_471' AND sign(txn.amount) = sign($1::numeric)",
  all: `sign(txn.amount) = sign($1::numeric) AND NOT ${mayBeTwin}`,
};

/** The movements that may settle a debt, those that wait for a piece included. */
export async function findCandidates(
  tx: Reader,
  debt: Debt,
  among: keyof typeof looked = "all",
): Promise<Match<Candidate>[]> {
  const rows = await tx.all<MovementRow>(
    `SELECT txn.id, txn.label, reference, payer_words(txn.label) AS payee, value_date AS date, txn.amount,
       recon.id AS group_id
     FROM bank_transaction txn LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN document statement ON statement.id = document_id
     WHERE ${looked[among]} AND counts(statement) AND NOT ${isInFormerBooks("txn")}
       AND value_date IS NOT NULL
       AND (recon.id IS NULL OR (recon.metadata @> '{"mode": "WAITING_471"}' AND NOT EXISTS (
         SELECT 1 FROM reconciliation_item WHERE group_id = recon.id AND doc_id IS NOT NULL)))
     ORDER BY date, txn.id`,
    [toEuros(debt.open)],
  );
  const movements = rows.map(({ id, label, reference, payee, date, amount, group_id }) => ({
    id,
    label,
    date,
    text: `${label} ${reference ?? ""}`,
    payee,
    amount: toCents(amount),
    waits: group_id !== null,
    waitingGroup: group_id,
  }));
  return rows.length === 0 ? [] : matchMovements(debt, movements, await othersPaid(tx, debt));
}

/** Who else the money for a debt may be from, or for. One tax office has many names. */
export const othersPaid = async (tx: Reader, { open, isTax }: Debt): Promise<readonly string[]> =>
  isTax ? [] : partiesFor(open, await tx.all<KnownParty>(PARTIES_SQL));

/** What is open of a piece, with all that tells its payment from those of others. */
export function debtOf(
  { facts, data }: Pick<Piece, "facts" | "data">,
  open: Cents,
  thirdParty: string | null | undefined,
): Debt {
  const invoice = facts.kind === "invoice" ? facts : undefined;
  const paidBy = invoice?.variant === "expense" ? data?.beneficiaire : undefined;
  return {
    open,
    date: facts.date,
    thirdParty: thirdParty ?? undefined,
    number: invoice?.number,
    isDeposit: invoice?.variant === "advance",
    isTax: facts.kind === "tax_notice",
    paidBy: typeof paidBy === "string" ? paidBy : undefined,
  };
}

function dropsStatement(change: RowChange): boolean {
  return (
    change.table === "document" &&
    change.op === "update" &&
    isStatement(change.after.nature) &&
    (change.before.stage === "reversed") !== (change.after.stage === "reversed")
  );
}

/** Pieces wait for a payment: it may come, go, be told without them, or be given to another piece. */
export const candidateTies: TiesOf = (changed) => [
  [
    changed.where(changesMovement).rows.map(({ amount }) => Math.abs(Number(amount))),
    `SELECT id FROM document WHERE ${inWork} AND amount = ANY ($)`,
  ],
  [
    changed.in("reconciliation_group").values("txn_id"),
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = abs(txn.amount)
     WHERE txn.id = ANY ($) AND ${inWork}`,
  ],
  [
    changed.in("reconciliation_item").values("group_id"),
    `SELECT document.id FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document ON document.amount = abs(txn.amount) WHERE recon.id = ANY ($) AND ${inWork}`,
  ],
  [
    changed.where(dropsStatement).ids,
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = abs(txn.amount)
     WHERE txn.document_id = ANY ($) AND ${inWork}`,
  ],
  // A deposit that waits is told with its supplier's bills.
  [
    changed
      .in("reconciliation_group")
      .rows.flatMap(({ txn_id, metadata }) =>
        Object(metadata).mode === "WAITING_471" ? (txn_id ?? []) : [],
      ),
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount > -txn.amount
       AND doc_date BETWEEN value_date - 120 AND value_date + 366
     JOIN third_party party ON party.id = third_party_id
     WHERE txn.id = ANY ($) AND ${inWork} AND string_to_array(payer_words(txn.label), ' ')
       && string_to_array(translate(payer_words(party.name), 'àâçéèêëîïôùûü', 'aaceeeeiiouuu'), ' ')`,
  ],
  // Whom the books know is no other name of somebody else.
  [
    changed
      .telling("third_party", "name", "role")
      .rows.flatMap(({ name }) => signsOf(String(name)).map((sign) => `%${sign}%`)),
    `SELECT document.id FROM document
     JOIN bank_transaction txn ON txn.amount IN (document.amount, -document.amount)
     LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     WHERE ${inWork} AND lower(txn.label) LIKE ANY ($)
       AND (recon.id IS NULL OR recon.metadata->>'mode' = 'WAITING_471')`,
  ],
];
