import type { Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { answerSql } from "../pieces/answers";
import type { Operation, Piece, StatementFacts } from "../pieces/facts";
import { changesMovement } from "../pieces/movements";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { toCents } from "../records/money";
import { plainName } from "../records/names";

interface FiledMovement {
  readonly statement: string;
  readonly date: Day;
  readonly label: string;
  readonly amount: number;
}

const key = (date: string, label: string, amount: number) =>
  [date, plainName(label), amount].join("|");

/** Two statements often share a day: what both of them tell happened once, however often each tells it. */
function doubledOperations(
  operations: readonly Operation[],
  filed: readonly FiledMovement[],
): Operation[] {
  const told = [...groupBy(filed, ({ statement }) => statement).values()].map((movements) =>
    groupBy(movements, ({ date, label, amount }) => key(date, label, toCents(amount))),
  );
  const own = groupBy(operations, ({ date = "", label, amount }) => key(date, label, amount));
  return [...own].flatMap(([same, alike]) => {
    const most = Math.max(0, ...told.map((movements) => movements.get(same)?.length ?? 0));
    return alike.slice(0, most);
  });
}

/** What an answer about a movement of two statements holds for. */
export const toldTwice = ({ date, label, printed }: Operation) => `${date} ${label} ${printed}`;

/** Movements of a statement that an older one of the same account holds already. */
export async function findDoubled(
  tx: Transaction,
  { id }: Piece,
  { operations }: StatementFacts,
  accountId: string,
): Promise<Operation[]> {
  const movements = operations.filter(({ type, amount }) => type === "movement" && amount !== 0);
  const filed = await tx.all<FiledMovement>(
    `SELECT txn.document_id AS statement, value_date AS date, txn.label, txn.amount
     FROM bank_transaction txn JOIN document other ON other.id = txn.document_id
     JOIN document mine ON mine.id = $1
     WHERE bank_account_id = $2 AND value_date = ANY ($3) AND other.id <> mine.id
       AND counts(other)
       AND (other.created_at, other.id) < (mine.created_at, mine.id)`,
    [id, accountId, [...new Set(movements.flatMap(({ date }) => date ?? []))]],
  );
  return doubledOperations(movements, filed);
}

export const doubledTies: TiesOf = (changed) => {
  const movements = changed.where(changesMovement);
  return [
    [
      movements.values("bank_account_id"),
      `SELECT document_id FROM bank_transaction JOIN document ON document.id = document_id
       WHERE bank_account_id = ANY ($) AND ${inWork}`,
    ],
    // A statement that left out what another one told may have to tell it after all.
    [
      movements.values("value_date"),
      `SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
       WHERE ${answerSql("document", "duplicate_movements")} = 'drop'
         AND jsonb_path_query_array(extract_json, '$.operations[*].date_operation') ?| $::text[]`,
    ],
  ];
};
