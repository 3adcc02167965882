/*
 * Turns what is unsettled on one bank statement into questions for its reader. One query counts
 * and collects the statement's movements; the loan payments and the pieces booked beside a
 * category come from the caller, who has found them already. Each kind raises at most one
 * question, in a fixed order, and a statement with nothing open gives an empty list.
 */
import type { Reader } from "../core/database";
import { isInFormerBooks } from "../core/taken-over";
import { choices, type Raised, raise } from "../pieces/blocking";
import { counted } from "../records/counted";

/** A movement that its category explains, though a piece that was booked still asks for it. */
export interface PaymentBeside {
  readonly id: string;
  readonly group_id: string;
  readonly label: string;
  readonly size: number;
  readonly toldAs: string;
  readonly piece_id: string;
  readonly piece: string;
}

/**
 * The one row that the query gives for a whole statement.
 */
interface OpenMovements {
  readonly inflows: number;
  readonly outflows: number;
  readonly without_piece: readonly string[];
  readonly loan: string | null;
}

/**
 * Movements of a statement that nothing explains yet, payments of loans without their table, since nobody
 * knows how much of them is interest, and what a piece that was booked may tell already.
 */
export async function movementQuestions(
  tx: Reader,
  documentId: string,
  loanPayments: readonly string[],
  beside: readonly PaymentBeside[],
): Promise<Raised[]> {
  // The left join keeps movements without a reconciliation, whose recon.id is null: these are the
  // unexplained ones. Inflows pending review are left out of the count, outflows have no such
  // exception. As array_agg gives null where no row passes its filter, coalesce makes that an
  // empty array.
  const open = await tx.first<OpenMovements>(
    `SELECT count(*) FILTER (WHERE recon.id IS NULL AND txn.amount > 0
         AND txn.metadata->'unreconciled_inflow'->>'status' IS DISTINCT FROM 'pending_review')::int
         AS inflows,
       count(*) FILTER (WHERE recon.id IS NULL AND txn.amount < 0)::int AS outflows,
       coalesce(array_agg(txn.id ORDER BY txn.id)
         FILTER (WHERE recon.metadata->>'mode' = 'WAITING_471'), '{}') AS without_piece,
       max(txn.label) FILTER (WHERE txn.id = ANY ($2)) AS loan
     FROM bank_transaction txn LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id
     WHERE document_id = $1 AND NOT ${isInFormerBooks("txn")}`,
    [documentId, loanPayments],
  );
  const { inflows = 0, outflows = 0, without_piece: waiting = [], loan } = open ?? {};
  const questions: Raised[] = [];
  if (inflows > 0) {
    questions.push(
      raise("unreconciled_inflow", `${counted(inflows, "encaissement")} à rapprocher.`),
    );
  }
  if (outflows > 0) {
    questions.push(
      raise("unreconciled_outflow", `${counted(outflows, "décaissement")} à rapprocher.`),
    );
  }
  if (waiting.length > 0) {
    questions.push(
      raise(
        "supporting_document_missing",
        `${counted(waiting.length, "mouvement")} en attente de justificatif (compte 471).`,
        { about: waiting },
      ),
    );
  }
  // The label is told only for a single payment that this statement holds; for several, or one
  // that the query didn't find here, the text gives their number.
  if (loanPayments.length > 0) {
    const paid =
      loan && loanPayments.length === 1
        ? `«\u00a0${loan}\u00a0» rembourse un emprunt`
        : `${counted(loanPayments.length, "remboursement")} d’emprunt`;
    questions.push(
      raise(
        "loan_interest_missing",
        `${paid}\u00a0: quelle est la part des intérêts\u00a0? Ajoutez le tableau d’amortissement, ou une ligne «\u00a0Intérêts\u00a0» au rapprochement.`,
        { about: loanPayments, details: { context: { loan_payments: loanPayments } } },
      ),
    );
  }
  // The caller's order counts: only the first is worded in the question, while about names the
  // movements of all.
  const [likeliest] = beside;
  if (likeliest) {
    const { label, toldAs, piece } = likeliest;
    questions.push(
      raise(
        "charge_counted_twice",
        `«\u00a0${label}\u00a0» compte en «\u00a0${toldAs}\u00a0», et la pièce «\u00a0${piece}\u00a0», qui reste à payer, compte aussi. Est-ce son règlement\u00a0?`,
        {
          about: beside.map(({ id }) => id),
          ...choices(
            { value: "paid", label: "Oui, la compter une fois" },
            { value: "keep", label: "Non, elle reste à payer" },
          ),
        },
      ),
    );
  }
  return questions;
}
