import { isDeepStrictEqual } from "node:util";
import type { Transaction } from "../core/database";
import { type Row, type RowChange, rowOf } from "../core/recorded";
import { endsOrReturns, inWork, type TiesOf } from "../core/ties";
import { answerSql } from "../pieces/answers";
import type { Operation, Piece, StatementFacts } from "../pieces/facts";
import { changesMovement } from "../pieces/movements";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { toCents } from "../records/money";
import { plainName } from "../records/names";
import { isStatement } from "../records/pieces";

interface FiledMovement {
  readonly statement: string;
  readonly date: Day;
  readonly label: string;
  readonly amount: number;
}

const isAlike = (filed: FiledMovement) => (operation: Operation) =>
  filed.date === operation.date && toCents(filed.amount) === operation.amount;

/** Movements that another statement tells too, each with the name that it bears there. */
export type Doubled = ReadonlyMap<Operation, string>;

/** What an answer about a movement of two statements holds for. */
export const toldTwice = ({ date, label, printed }: Operation) => `${date} ${label} ${printed}`;

/**
 * What two statements tell of one day happened once, however they word it: "GARAGE DUPIN" in an export is "CARTE 05/11
 * GARAGE DUPIN LYON" in the statement of the month. Of several alike those go together that bear one name.
 */
function pairAlike(alike: readonly Operation[], names: readonly string[]): Doubled {
  const left = [...names];
  const pairs = new Map<Operation, string>();
  const pair = (fits: (operation: Operation, name: string) => boolean) => {
    for (const operation of alike) {
      const place = pairs.has(operation) ? -1 : left.findIndex((name) => fits(operation, name));
      for (const name of place < 0 ? [] : left.splice(place, 1)) pairs.set(operation, name);
    }
  };
  pair(({ label }, name) => plainName(label) === plainName(name));
  pair(() => true);
  return pairs;
}

/** Movements of a statement that another one of the same account holds already. */
export async function findDoubled(
  tx: Transaction,
  { id }: Piece,
  { operations }: StatementFacts,
  accountId: string,
): Promise<Doubled> {
  const movements = operations.filter(({ type, amount }) => type === "movement" && amount !== 0);
  const filed = await tx.all<FiledMovement>(
    `SELECT txn.document_id AS statement, value_date AS date, txn.label, txn.amount
     FROM bank_transaction txn JOIN document mine ON mine.id = $1
     WHERE bank_account_id = $2 AND value_date = ANY ($3)
       AND CASE document_id WHEN $1 THEN is_booked(txn) ELSE counts_before(txn, mine) END
     ORDER BY value_date, extract_index`,
    [id, accountId, [...new Set(movements.flatMap(({ date }) => date ?? []))]],
  );
  const own = filed.filter(({ statement }) => statement === id);
  const isBooked = (operation: Operation) =>
    own.some((one) => isAlike(one)(operation) && one.label === operation.label);
  // What was booked stays in the books, so that it is the first to be what another statement tells.
  const inOrder = [...movements.filter(isBooked), ...movements.filter((one) => !isBooked(one))];
  const others = groupBy(
    filed.filter(({ statement }) => statement !== id),
    ({ statement, date, amount }) => `${statement} ${date} ${amount}`,
  );
  const pairs = [...others.values()].flatMap((same) => [
    ...pairAlike(
      inOrder.filter((operation) => same.some((one) => isAlike(one)(operation))),
      same.map(({ label }) => label),
    ),
  ]);
  return new Map(pairs.filter(([operation]) => !isBooked(operation)));
}

/** In SQL: statements of these days that left out what another one told. */
const leavingOut = (days: string) => `
  SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
  WHERE ${answerSql("document", "duplicate_movements")} = 'drop'
    AND jsonb_path_query_array(extract_json, '$.operations[*].date_operation') ?| ${days}`;

/** Whoever keeps what two statements tell has answered for the other one too. */
const isAnswered = (change: RowChange) =>
  change.op === "update" && !isDeepStrictEqual(answersIn(change.before), answersIn(change.after));

const answersIn = ({ metadata }: Row): unknown => Object(metadata).answers;

export const doubledTies: TiesOf = (changed) => {
  const movements = changed.where(changesMovement);
  const statements = changed.in("document").where((change) => isStatement(rowOf(change).nature));
  // Of one that is taken back the movements stay where they were, and count no more.
  const ended = statements.where(endsOrReturns).ids;
  return [
    [
      movements.values("bank_account_id"),
      `SELECT document_id FROM bank_transaction JOIN document ON document.id = document_id
       WHERE bank_account_id = ANY ($) AND ${inWork}`,
    ],
    // A statement that left out what another one told may have to tell it after all.
    [movements.values("value_date"), leavingOut("$::text[]")],
    [
      ended,
      leavingOut(
        `ARRAY(SELECT value_date::text FROM bank_transaction WHERE document_id = ANY ($))`,
      ),
    ],
    [
      [...ended, ...statements.where(isAnswered).ids],
      `SELECT document.id FROM bank_transaction ended JOIN bank_transaction USING (bank_account_id)
       JOIN document ON document.id = bank_transaction.document_id
       WHERE ended.document_id = ANY ($) AND ${inWork}`,
    ],
  ];
};
