import type { Reader } from "../core/database";
import { endsOrReturns, inWork, type TiesOf } from "../core/ties";
import type { Doubled } from "../made-records/doubled-movements";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Operation, StatementFacts } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { changesMovement } from "../pieces/movements";
import { addMonths, type Day, endOfMonth, formatDay, startOfMonth } from "../records/days";
import { abs, add, type Cents, formatAmount, subtract } from "../records/money";
import { balancesIn } from "../records/statement-balances";

/** What the statement before ended with. */
export interface FormerBalance {
  readonly id: string;
  readonly day: Day;
  readonly amount: Cents;
}

interface Closing {
  /** Of the last movement that it counts, as far as one knows. */
  readonly day: Day;
  readonly amount: Cents;
  /** Nothing says what the statement began with. */
  readonly isAlone: boolean;
}

/** Exports tell the balance of the day on which they were made: it may count what they don't hold. */
function closingOf({ operations, date: last }: StatementFacts): Closing | undefined {
  const isSplit = operations.some(({ poste }) => poste !== operations[0]?.poste);
  const { opening, closing } = balancesIn(operations);
  const isOpening = opening && /initial|ancien|report|départ/i.test(opening.label);
  const told = closing ?? (isOpening ? undefined : opening);
  if (!told || !last || isSplit || (told.date ?? last) < last) return undefined;
  return { day: told.date ?? last, amount: told.printed, isAlone: !closing || !opening };
}

const movementsOf = ({ operations }: StatementFacts) =>
  operations.filter(({ type }) => type === "movement");

/** All of its lines may have been lost. */
const firstDay = (facts: StatementFacts) =>
  movementsOf(facts)
    .flatMap(({ date }) => date ?? [])
    .sort()[0] ?? facts.date;

/** The closing balance of the account's last statement before this one, when no month lies between. */
async function balanceBefore(
  tx: Reader,
  id: string,
  accountId: string,
  facts: StatementFacts,
): Promise<FormerBalance | undefined> {
  const first = firstDay(facts);
  if (!first) return undefined;
  const former = await tx.first<{ id: string; last: Day }>(
    `SELECT document_id AS id, max(value_date) AS last
     FROM bank_transaction JOIN document ON document.id = document_id
     WHERE bank_account_id = $1 AND document_id <> $2 AND counts(document)
     GROUP BY document_id HAVING (min(value_date), max(value_date)) < ($3, $4)
     ORDER BY min(value_date) DESC, last DESC, document_id LIMIT 1`,
    [accountId, id, first, facts.date ?? first],
  );
  if (!former || former.last < startOfMonth(addMonths(first, -1))) return undefined;
  const [piece] = await loadPieces(tx, [former.id]);
  const closing = piece?.facts.kind === "statement" ? closingOf(piece.facts) : undefined;
  return piece && closing && closing.day <= first ? { id: piece.id, ...closing } : undefined;
}

/** For a statement that tells no balance to begin with. */
export async function formerBalance(
  tx: Reader,
  id: string,
  accountId: string,
  facts: StatementFacts,
): Promise<FormerBalance | undefined> {
  return closingOf(facts)?.isAlone ? balanceBefore(tx, id, accountId, facts) : undefined;
}

/** Less was rounded by whoever wrote or read it. */
const LEAST_GAP = 100;

/** A statement that doesn't begin where the one before ended: the books lack what moved between them. */
export async function unjoinedBalances(
  tx: Reader,
  id: string,
  accountId: string | undefined,
  facts: StatementFacts,
): Promise<Raised[]> {
  const closing = closingOf(facts);
  if (!accountId || !closing || closing.isAlone) return [];
  const { opening } = balancesIn(facts.operations);
  const former = await balanceBefore(tx, id, accountId, facts);
  if (!opening || !former) return [];
  const gap = abs(subtract(opening.printed, former.amount));
  if (gap < LEAST_GAP) return [];
  const account = await tx.first<{ name: string }>(
    "SELECT account_name(account) AS name FROM bank_account account WHERE id = $1",
    [accountId],
  );
  return [
    raise(
      "statements_unjoined",
      `«\u00a0${account?.name}\u00a0»\u00a0: le relevé au ${formatDay(closing.day)} commence à ${formatAmount(opening.printed)}, et le précédent finit à ${formatAmount(former.amount)} au ${formatDay(former.day)}, soit ${formatAmount(gap)} d’écart. Un relevé manque entre les deux, ou un solde a été mal lu.`,
      {
        about: [former.id, `gap: ${gap}`],
        details: { targets: [["operations"]], context: { other_document_id: former.id } },
        skip_consequence: "Des mouvements peuvent manquer dans les comptes.",
      },
    ),
  ];
}

/** Most exports tell only how the account stands in the end: lines that are missing show beside the one before. */
export function formerBalanceQuestions(
  facts: StatementFacts,
  former: FormerBalance | undefined,
  doubled: Doubled,
): Raised[] {
  const closing = closingOf(facts);
  if (!former || !closing?.isAlone || closing.day > endOfMonth(facts.date ?? closing.day))
    return [];
  const own = movementsOf(facts).filter((operation: Operation) => !doubled.has(operation));
  const expected = add(former.amount, ...own.map(({ printed }) => printed));
  const gap = subtract(closing.amount, expected);
  if (gap === 0) return [];
  return [
    raise(
      "statement_incomplete",
      `Le solde final diffère de ${formatAmount(abs(gap))} de celui du relevé précédent (${formatAmount(former.amount)} au ${formatDay(former.day)}) augmenté des mouvements. Il manque des lignes, ou un relevé entre les deux.`,
      {
        about: [former.id, `gap: ${gap}`],
        details: { targets: [["operations"]] },
        ...choices({ value: "keep", label: "Ce relevé est complet" }),
      },
    ),
  ];
}

/** In SQL: statements that are done, and may follow one with movements on these days. */
const doneAfter = (days: string) => `
  SELECT document_id FROM bank_transaction
  JOIN document ON document.id = document_id AND document.stage = 'done'
  JOIN (SELECT min(day::date) AS first, max(day::date) AS last FROM unnest(${days}) AS day) told
    ON value_date BETWEEN first AND last + 62`;

/** Where movements came or went, those in work follow by `doubledTies`. */
export const formerBalanceTies: TiesOf = (changed) => [
  [changed.where(changesMovement).values("value_date"), doneAfter("$::text[]")],
  [
    changed.in("document").where(endsOrReturns).ids,
    doneAfter("ARRAY(SELECT value_date::text FROM bank_transaction WHERE document_id = ANY ($))"),
  ],
  // A balance that is put right moves nothing, and a statement that lost all its lines has no account to be found by.
  [
    changed.telling("source_file", "extract_json").ids,
    `SELECT document.id FROM document read
     JOIN document ON document.nature = read.nature AND document.id <> read.id
       AND (${inWork} OR document.stage = 'done')
     WHERE read.source_file_id = ANY ($) AND read.nature = 'RELEVE_BANCAIRE'
       AND (NOT EXISTS (SELECT FROM bank_transaction WHERE document_id = document.id)
         OR EXISTS (SELECT FROM bank_transaction JOIN bank_transaction told USING (bank_account_id)
           WHERE bank_transaction.document_id = document.id AND told.document_id = read.id))`,
  ],
];
