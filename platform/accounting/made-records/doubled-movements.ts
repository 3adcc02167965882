import { isDeepStrictEqual } from "node:util";
import type { Transaction } from "../core/database";
import { type Row, type RowChange, rowOf } from "../core/recorded";
import { endsOrReturns, inWork, type TiesOf } from "../core/ties";
import { answerSql } from "../pieces/answers";
import type { Operation, Piece, StatementFacts } from "../pieces/facts";
import { changesMovement } from "../pieces/movements";
import { namedBy } from "../records/bank-texts";
import { type Day, daysBetween, formatDay } from "../records/days";
import { groupBy } from "../records/group";
import { formatAmount, toCents, toEuros } from "../records/money";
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

/** Movements that another statement tells too, as it tells them. */
export type Doubled = ReadonlyMap<Operation, ToldThere>;

export interface ToldThere {
  readonly name: string;
  /** One of both papers was read wrongly. */
  readonly hasOtherAmount?: boolean;
}

/** What an answer about a movement of two statements holds for. */
export const toldTwice = ({ date, label, printed }: Operation) => `${date} ${label} ${printed}`;

/**
 * What two statements tell of one day happened once, however they word it: "GARAGE DUPIN" in an export is "CARTE 05/11
 * GARAGE DUPIN LYON" in the statement of the month. Of several alike those go together that bear one name.
 */
function pairAlike(alike: readonly Operation[], told: readonly FiledMovement[]): Pairs {
  const left = [...told];
  const pairs = new Map<Operation, FiledMovement>();
  const pair = (fits: (operation: Operation, filed: FiledMovement) => boolean) => {
    for (const operation of alike) {
      const place = pairs.has(operation) ? -1 : left.findIndex((filed) => fits(operation, filed));
      for (const filed of place < 0 ? [] : left.splice(place, 1)) pairs.set(operation, filed);
    }
  };
  pair((operation, filed) => plainName(operation.label) === plainName(filed.label));
  pair(() => true);
  return pairs;
}

type Pairs = ReadonlyMap<Operation, FiledMovement>;

/** A card's payment has the day of the purchase in one export, and that of its booking in the other. */
export const daysApart = 3;

/**
 * Of days that two statements tell, each has what the other one has: of what is left on both sides, a day or an amount
 * was written or read otherwise.
 */
function pairLeft(operations: readonly Operation[], told: readonly FiledMovement[], pairs: Pairs) {
  const daysOf = (all: readonly { date?: Day | undefined }[]) =>
    all.flatMap(({ date }) => date ?? []).sort();
  const [own, theirs] = [daysOf(operations), daysOf(told)];
  const from = [own[0] ?? "", theirs[0] ?? ""].sort()[1] ?? "";
  const to = [own.at(-1) ?? "", theirs.at(-1) ?? ""].sort()[0] ?? "";
  const isToldByBoth = (day: Day) => from < to && day >= from && day <= to;
  const paired = new Set(pairs.values());
  const left = new Set(told.filter((filed) => !paired.has(filed)));
  return operations.flatMap((operation): [Operation, FiledMovement][] => {
    const { date, label, amount } = operation;
    if (!date || pairs.has(operation)) return [];
    const same = [...left].find(
      (filed) =>
        (isToldByBoth(date) || isToldByBoth(filed.date)) &&
        (filed.date === date
          ? filed.amount > 0 === amount > 0
          : toCents(filed.amount) === amount &&
            Math.abs(daysBetween(filed.date, date)) <= daysApart) &&
        (namedBy(label, { thirdParty: filed.label }) ??
          namedBy(filed.label, { thirdParty: label })) !== undefined,
    );
    if (!same) return [];
    left.delete(same);
    return [[operation, same]];
  });
}

/** Cards may be debited once a month, for purchases of up to a month before. */
export const debitedWithin = 45;

/** The debit of a card whose own statement told each of its purchases. */
async function findDebits(
  tx: Transaction,
  id: string,
  movements: readonly Operation[],
  accountId: string,
): Promise<readonly (readonly [Operation, ToldThere])[]> {
  const debits = movements.filter(({ amount }) => amount < 0);
  const days = debits.flatMap(({ date }) => date ?? []).sort();
  const statements = await tx.all<{ first: Day; last: Day; amount: number; count: number }>(
    `SELECT first, last, whole.amount, count FROM (
       SELECT document_id, min(value_date) AS first, max(value_date) AS last, sum(amount) AS amount, count(*)::int AS count
       FROM bank_transaction
       WHERE bank_account_id = $2 AND value_date BETWEEN $3::date - ${2 * debitedWithin} AND $4
       GROUP BY document_id HAVING count(*) > 1 AND sum(amount) = ANY ($5::numeric[])) AS whole
     JOIN document mine ON mine.id = $1
     WHERE NOT EXISTS (SELECT FROM bank_transaction txn
       WHERE txn.document_id = whole.document_id AND NOT counts_before(txn, mine))`,
    [id, accountId, days[0] ?? null, days.at(-1) ?? null, debits.map((one) => toEuros(one.amount))],
  );
  return statements.flatMap(({ first, last, amount, count }) => {
    const debit = debits.find(
      (one) =>
        one.amount === toCents(amount) &&
        one.date !== undefined &&
        one.date >= last &&
        daysBetween(last, one.date) <= debitedWithin,
    );
    const name = `${count} mouvements du ${formatDay(first)} au ${formatDay(last)}`;
    return debit ? [[debit, { name }] as const] : [];
  });
}

const isSame = (operation: Operation) => (filed: FiledMovement) =>
  isAlike(filed)(operation) && filed.label === operation.label;

/** As many of a statement's lines as have an entry: several may be just alike. */
function bookedOf(operations: readonly Operation[], filed: readonly FiledMovement[]) {
  const left = [...filed];
  const hasEntry = (operation: Operation) => {
    const place = left.findIndex(isSame(operation));
    return place >= 0 && left.splice(place, 1).length > 0;
  };
  return new Set(operations.filter(hasEntry));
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
     WHERE bank_account_id = $2
       AND value_date BETWEEN (SELECT min(day) FROM unnest($3::date[]) AS day) - ${daysApart}
         AND (SELECT max(day) FROM unnest($3::date[]) AS day) + ${daysApart}
       AND CASE document_id WHEN $1 THEN is_booked(txn) ELSE counts_before(txn, mine) END
     ORDER BY value_date, extract_index`,
    [id, accountId, [...new Set(movements.flatMap(({ date }) => date ?? []))]],
  );
  const own = filed.filter(({ statement }) => statement === id);
  const booked = bookedOf(movements, own);
  // What was booked stays in the books, so that it is the first to be what another statement tells. Of several just like it
  // those come before it that can still be left out.
  const rankOf = (operation: Operation) =>
    booked.has(operation) ? 1 : own.some(isSame(operation)) ? 0 : 2;
  const inOrder = movements.toSorted((one, other) => rankOf(one) - rankOf(other));
  const others = filed.filter(({ statement }) => statement !== id);
  // Of two that are alike, one export may have told one, and the next one the other.
  const alike = groupBy(others, ({ date, amount }) => `${date} ${amount}`);
  const pairs = new Map(
    [...alike.values()].flatMap((same) => [
      ...pairAlike(
        inOrder.filter((operation) => same.some((one) => isAlike(one)(operation))),
        same,
      ),
    ]),
  );
  const left = [...groupBy(others, ({ statement }) => statement).values()].flatMap((told) =>
    pairLeft(inOrder, told, pairs),
  );
  const named = [...pairs, ...left].map(
    ([operation, told]) => [operation, nameBeside(operation, told)] as const,
  );
  const debits = await findDebits(tx, id, movements, accountId);
  return new Map([...debits, ...named].filter(([operation]) => !booked.has(operation)));
}

function nameBeside({ date, amount }: Operation, told: FiledMovement): ToldThere {
  const day = told.date === date ? "" : ` du ${formatDay(told.date)}`;
  const hasOtherAmount = toCents(told.amount) !== amount;
  const sum = hasOtherAmount ? ` (${formatAmount(toCents(told.amount))})` : "";
  return { name: `${told.label}${day}${sum}`, hasOtherAmount };
}

/** In SQL: statements of about these days that left out what another one told. */
const leavingOut = (days: string) => `
  SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
  WHERE ${answerSql("document", "duplicate_movements")} = 'drop'
    AND jsonb_path_query_array(extract_json, '$.operations[*].date_operation') ?| ARRAY(
      SELECT (day::date + apart)::text FROM unnest(${days}) AS day, generate_series(-${daysApart}, ${daysApart}) AS apart)`;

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
