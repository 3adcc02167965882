/*
 * Turns what was read from a bank statement into stored movements under one of the company's
 * accounts. The account is settled first, by IBAN, then by the answer given, then by the bank's
 * name, and may stay undefined. Stored rows are then paired with the operations read, which sorts
 * them into kept, added and gone. An approved entry on a changed or gone row stops the work before
 * any movement is written; otherwise rows are deleted, updated and inserted, in that order.
 * Amounts are cents in the facts and euros in the table.
 */
import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import { toCents, toEuros } from "../money";
import type { Operation, Piece, StatementFacts } from "./facts";
import { deleteMovements } from "./movements";
import { plainName } from "./names";
import type { StatementPlace } from "./questions";
import { twinStatement } from "./surroundings";

/** Files the movements of a statement under the account that it is about. */
export async function readStatement(
  tx: Transaction,
  { id, answers }: Piece,
  facts: StatementFacts,
): Promise<StatementPlace> {
  const accountId = await accountOf(tx, facts, answers.iban_missing);
  await bringMovementsInLine(tx, id, facts, accountId);
  return { accountId, twin: accountId && (await twinStatement(tx, id, accountId)) };
}

/** The company's account that a statement is about; a new one for an unknown IBAN. */
async function accountOf(
  tx: Transaction,
  facts: StatementFacts,
  chosen: string | undefined,
): Promise<string | undefined> {
  const accounts = await tx.all<{ id: string; bank_name: string | null; iban: string | null }>(
    "SELECT id, bank_name, iban FROM bank_account ORDER BY created_at, id",
  );
  const { bank, iban } = facts;
  // A text that fails the pattern, such as an IBAN with spaces, opens no account and falls through
  // to the answer and the bank's name.
  if (iban && isIban(iban)) {
    const known = accounts.find((account) => account.iban === iban);
    if (known) return known.id;
    return tx.insert("bank_account", {
      label: bank ?? `Compte ${iban.slice(-4)}`,
      bank_name: bank,
      iban,
    });
  }
  if (chosen && accounts.some(({ id }) => id === chosen)) return chosen;
  const named = accounts.filter(
    ({ bank_name }) => bank && bank_name && plainName(bank_name) === plainName(bank),
  );
  // Two accounts at one bank leave it open which is meant, so the movements are stored without an
  // account.
  return named.length === 1 ? named[0]?.id : undefined;
}

function isIban(text: string): boolean {
  return /^[A-Z]{2}[0-9]{2}[A-Z0-9]{4,30}$/.test(text);
}

interface StoredMovement {
  readonly id: string;
  readonly extract_index: number | null;
  readonly operation_date: string | null;
  readonly label: string;
  readonly amount: number;
  readonly bank_account_id: string | null;
  readonly poste: string | null;
  readonly approved: boolean;
}

/**
 * Brings the stored movements in line with the statement. One that only changed its place keeps
 * its record, with whatever hangs on it.
 */
async function bringMovementsInLine(
  tx: Transaction,
  documentId: string,
  facts: StatementFacts,
  accountId: string | undefined,
): Promise<void> {
  // An entry counts from either direction of the link, until another header reverses it. The order
  // matters to pair, which takes the first row that fits.
  const stored = await tx.all<StoredMovement>(
    `SELECT txn.id, extract_index, operation_date, txn.label, amount, bank_account_id,
       txn.metadata->>'poste' AS poste,
       EXISTS (SELECT 1 FROM journal_entry_header header
               WHERE header.decision = 'APPROVED'
                 AND (header.id = txn.header_id OR header.source_txn_id = txn.id)
                 AND NOT EXISTS (SELECT 1 FROM journal_entry_header reversal
                                 WHERE reversal.reversal_of_header_id = header.id)) AS approved
     FROM bank_transaction txn WHERE document_id = $1 ORDER BY extract_index, txn.id`,
    [documentId],
  );
  // A stored movement whose amount is corrected to 0 finds no partner here and so ends up among
  // the gone.
  const movements = facts.operations.filter(
    ({ type, amount }) => type === "movement" && amount !== 0,
  );
  const { kept, added, gone } = pair(stored, movements);
  // A new place, account or item is no change in this sense, so a movement with an approved entry
  // can still follow those.
  const changed = kept.filter(([movement, operation]) => !isSame(movement, operation));
  if (changed.some(([movement]) => movement.approved) || gone.some(({ approved }) => approved)) {
    throw new Refusal(
      "Cette opération a une écriture approuvée\u00a0: elle ne peut plus être modifiée. Contrepassez-la d’abord.",
      { error: "approved_entries_immutable" },
    );
  }
  await deleteMovements(
    tx,
    gone.map(({ id }) => id),
  );
  // Rows are updated one by one: when the movements at 1 and 2 swap places, both hold 2 for a
  // moment. Deferrable constraints now wait for the commit.
  await tx.run("SET CONSTRAINTS ALL DEFERRED");
  for (const [movement, operation] of kept) {
    const moved = movement.extract_index !== operation.index;
    const elsewhere = movement.bank_account_id !== (accountId ?? null);
    if (moved || elsewhere || !isSame(movement, operation)) {
      await tx.update("bank_transaction", movement.id, columnsOf(operation, accountId));
    }
    // The item lives in metadata, so it is merged in and the other keys stay. A null is stored as
    // JSON null, which ->> reads back as null, so the next run sees no difference.
    if (movement.poste !== (operation.item ?? null)) {
      await tx.run(
        `UPDATE bank_transaction SET metadata = metadata || jsonb_build_object('poste', $2::text)
         WHERE id = $1`,
        [movement.id, operation.item ?? null],
      );
    }
  }
  for (const operation of added) {
    await tx.insert("bank_transaction", {
      document_id: documentId,
      ...columnsOf(operation, accountId),
      metadata: operation.item ? { poste: operation.item } : {},
    });
  }
}

function columnsOf(operation: Operation, accountId: string | undefined) {
  return {
    bank_account_id: accountId ?? null,
    extract_index: operation.index,
    operation_date: operation.date ?? null,
    value_date: operation.date ?? null,
    label: operation.label,
    amount: toEuros(operation.amount),
  };
}

type Comparable = Pick<StoredMovement, "operation_date" | "label" | "amount">;

/**
 * Compares in cents, the unit of the facts, and takes a missing date for a stored null.
 */
function isSame(movement: Comparable, operation: Operation): boolean {
  return (
    movement.operation_date === (operation.date ?? null) &&
    movement.label === operation.label &&
    toCents(movement.amount) === operation.amount
  );
}

/** First by what they say, then by their place: a corrected line stays the same movement. */
export function pair<Stored extends Comparable & { readonly extract_index: number | null }>(
  stored: readonly Stored[],
  operations: readonly Operation[],
) {
  // Say A and B are stored at 1 and 2, and the statement now reads X, A, B. No line fits by place
  // and content; A and B are then found by content, and X, with nothing left at 1, is added.
  // Matching by place earlier would give X the record of A.
  const gone = [...stored];
  const kept: [Stored, Operation][] = [];
  // Whatever is taken leaves gone, so no record serves two operations, and two identical lines
  // need two records.
  const take = (operation: Operation, fits: (movement: Stored) => boolean) => {
    const place = gone.findIndex(fits);
    const [movement] = place < 0 ? [] : gone.splice(place, 1);
    if (movement) kept.push([movement, operation]);
    return movement !== undefined;
  };
  const at = (operation: Operation) => (movement: Stored) =>
    movement.extract_index === operation.index;
  // These filters also do the pairing: take fills kept as it goes, and only operations without a
  // partner pass on. Exact matches come first so that identical lines each keep their own record.
  const unmoved = operations.filter(
    (operation) =>
      !take(operation, (movement) => at(operation)(movement) && isSame(movement, operation)),
  );
  const others = unmoved.filter(
    (operation) => !take(operation, (movement) => isSame(movement, operation)),
  );
  const added = others.filter((operation) => !take(operation, at(operation)));
  return { kept, added, gone };
}
