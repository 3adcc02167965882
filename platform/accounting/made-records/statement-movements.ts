/*
 * Stores what a statement tells as bank_transaction rows and settles which account they belong to.
 * fileStatement gets the account or a doubt from accountOf, notes it on the document, leaves out
 * doubled movements that an answer drops, and hands the rest to bringMovementsInLine. That pairs
 * stored rows with the statement's lines and throws before it touches a row if an approved one
 * would change or go. Then it removes, updates, lets reconciled amounts follow, and inserts.
 * Amounts are cents in an Operation and euros in the table.
 */
import { json, type Transaction } from "../core/database";
import { covers } from "../pieces/answers";
import type { Operation, Piece, StatementFacts } from "../pieces/facts";
import { approvedOperation, removeMovements } from "../pieces/movements";
import { toCents, toEuros } from "../records/money";
import { mainPoste } from "../records/statement-balances";
import { type Doubled, findDoubled, toldTwice } from "./doubled-movements";
import { accountOf } from "./statement-account";
import type { AccountDoubt } from "./which-account";

export interface FiledStatement {
  readonly accountId: string | undefined;
  /** Why nobody can tell the account. */
  readonly doubt: AccountDoubt | undefined;
  /** What another statement tells too. */
  readonly doubled: Doubled;
}

/** Files the movements of a statement under the account that it is about. */
export async function fileStatement(
  tx: Transaction,
  piece: Piece,
  facts: StatementFacts,
): Promise<FiledStatement> {
  const { id, answers } = piece;
  const found = await accountOf(tx, id, facts, answers.iban_missing?.answer);
  const [accountId, doubt] = typeof found === "string" ? [found, undefined] : [undefined, found];
  // Of a quiet month no movement tells it.
  await tx.run(
    `UPDATE document SET metadata = metadata - 'bank_account_id' || $2 WHERE id = $1
       AND metadata <> metadata - 'bank_account_id' || $2`,
    [id, json(accountId ? { bank_account_id: accountId } : {})],
  );
  // Without an account there is nothing to compare with: the map stays empty and no movement is
  // left out.
  const doubled = accountId ? await findDoubled(tx, piece, facts, accountId) : new Map();
  const told = answers.duplicate_movements;
  // Left out only when it is doubled, the answer was to drop, and that answer covers this very
  // movement. Any other stays filed.
  const isLeft = (one: Operation) =>
    doubled.has(one) && told?.answer === "drop" && covers(told, [toldTwice(one)]);
  const operations = facts.operations.filter((operation) => !isLeft(operation));
  await bringMovementsInLine(tx, id, { ...facts, operations }, accountId);
  // The dropped ones are still in doubled, so the caller sees them after the answer too.
  return { accountId, doubt, doubled };
}

interface StoredMovement {
  readonly id: string;
  readonly extract_index: number | null;
  readonly value_date: string | null;
  readonly label: string;
  readonly amount: number;
  /** Has an entry that counts. */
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
  // The order matters to pair, which takes the first row that fits when several say the same.
  const stored = await tx.all<StoredMovement>(
    `SELECT txn.id, extract_index, value_date, txn.label, amount,
       is_booked(txn) AS approved
     FROM bank_transaction txn WHERE document_id = $1 ORDER BY extract_index, txn.id`,
    [documentId],
  );
  // A line of 0 gets no row. A stored movement that is corrected to 0 goes, unless another line
  // takes its row.
  const movements = facts.operations.filter(
    ({ type, amount }) => type === "movement" && amount !== 0,
  );
  const { kept, added, gone } = pair(stored, movements);
  // A new place alone is no change here, so an approved movement may move within the statement but
  // not get another date, label or amount.
  const changed = kept.filter(([movement, operation]) => !isSame(movement, operation));
  if ([...changed.map(([movement]) => movement), ...gone].some(({ approved }) => approved)) {
    throw approvedOperation();
  }
  await removeMovements(
    tx,
    gone.map(({ id }) => id),
  );
  // In one statement, since movements may change places with each other.
  await tx.run(
    `UPDATE bank_transaction txn
     SET extract_index = place, value_date = day, label = said,
       amount = euros, bank_account_id = $2, metadata = txn.metadata - 'poste' || poste
     FROM jsonb_to_recordset($1) AS now (${recordColumns})
     WHERE txn.id = now.id
       AND (extract_index, value_date, txn.label, amount, bank_account_id, txn.metadata)
         IS DISTINCT FROM (place, day, said, euros, $2, txn.metadata - 'poste' || poste)`,
    [json(kept.map(([{ id }, operation]) => recordOf(operation, id))), accountId ?? null],
  );
  // These still hold the amounts read before the update, which the items must be compared with.
  await followAmounts(tx, changed);
  await tx.run(
    `INSERT INTO bank_transaction (document_id, extract_index, value_date, label,
       amount, bank_account_id, metadata)
     SELECT $3, place, day, said, euros, $2, poste
     FROM jsonb_to_recordset($1) AS now (${recordColumns})`,
    [json(added.map((operation) => recordOf(operation))), accountId ?? null, documentId],
  );
}

/** What explained the whole of a movement without any piece still does once its amount was corrected. */
async function followAmounts(
  tx: Transaction,
  changed: readonly (readonly [StoredMovement, Operation])[],
): Promise<void> {
  // Signs are dropped: a debit corrected from -50 to -45 gives before 50 and after 45.
  const amounts = changed.map(([{ id, amount }, operation]) => ({
    id,
    before: Math.abs(amount),
    after: Math.abs(toEuros(operation.amount)),
  }));
  // The first item takes the whole difference: 30 and 20 for a movement of 50 become 25 and 20
  // when it is 45. Nothing happens if a document is in the group, if its items don't add up to the
  // old amount, or if the first would fall to 0 or below.
  await tx.run(
    `UPDATE reconciliation_item item SET amount = item.amount + after - before
     FROM jsonb_to_recordset($1) AS now (id text, before numeric, after numeric)
     JOIN reconciliation_group recon ON txn_id = now.id
     WHERE group_id = recon.id AND item_no = 1 AND item.amount + after > before
       AND before = (SELECT sum(amount) FROM reconciliation_item part
         WHERE part.group_id = recon.id HAVING bool_and(doc_id IS NULL))`,
    [json(amounts.filter(({ before, after }) => before !== after))],
  );
}

/**
 * These are the keys of recordOf. Apart from id they differ from the table's columns, so the SQL
 * can use them without a prefix.
 */
const recordColumns = "id text, place integer, day date, said text, euros numeric, poste jsonb";

function recordOf({ index, date, label, amount, poste }: Operation, id?: string) {
  // The main poste is told by having no key. The update takes the old key away first, so a
  // movement that returns to it keeps no former one.
  const apart = poste === mainPoste ? {} : { poste };
  return { id, place: index, day: date, said: label, euros: toEuros(amount), poste: apart };
}

type Comparable = Pick<StoredMovement, "value_date" | "label" | "amount">;

function isSame(movement: Comparable, operation: Operation): boolean {
  return (
    movement.value_date === (operation.date ?? null) &&
    movement.label === operation.label &&
    toCents(movement.amount) === operation.amount
  );
}

/** First by what they say, then by their place: a corrected line stays the same movement. */
function pair<Stored extends Comparable & { readonly extract_index: number | null }>(
  stored: readonly Stored[],
  operations: readonly Operation[],
) {
  const gone = [...stored];
  const kept: [Stored, Operation][] = [];
  // Moves the first fitting row from gone to kept and tells whether there was one. Each row thus
  // serves one line, and the three filters below depend on their order.
  const take = (operation: Operation, fits: (movement: Stored) => boolean) => {
    const place = gone.findIndex(fits);
    // With -1, splice would take the last row.
    const [movement] = place < 0 ? [] : gone.splice(place, 1);
    if (movement) kept.push([movement, operation]);
    return movement !== undefined;
  };
  const at = (operation: Operation) => (movement: Stored) =>
    movement.extract_index === operation.index;
  // Exact matches go first, so that two equal lines each keep their own row.
  const unmoved = operations.filter(
    (operation) =>
      !take(operation, (movement) => at(operation)(movement) && isSame(movement, operation)),
  );
  // If rent stood at 0 and a fee at 1, and a card payment now comes before them, both keep their
  // rows at 1 and 2 and only the card payment is added. Matching by place first would give the
  // fee's row to the rent.
  const others = unmoved.filter(
    (operation) => !take(operation, (movement) => isSame(movement, operation)),
  );
  const added = others.filter((operation) => !take(operation, at(operation)));
  return { kept, added, gone };
}
