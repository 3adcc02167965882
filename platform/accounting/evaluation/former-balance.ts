import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { Doubled } from "../made-records/doubled-movements";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Operation, StatementFacts } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { addMonths, type Day, endOfMonth, formatDay, startOfMonth } from "../records/days";
import { abs, add, type Cents, formatAmount, subtract } from "../records/money";
import { outerBalances } from "../records/statement-balances";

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
  const { opening, closing } = outerBalances(operations.filter(({ type }) => type === "balance"));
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
export async function formerBalance(
  tx: Reader,
  id: string,
  accountId: string,
  facts: StatementFacts,
): Promise<FormerBalance | undefined> {
  const first = firstDay(facts);
  if (!first || !closingOf(facts)?.isAlone) return undefined;
  const former = await tx.first<{ id: string }>(
    `SELECT document_id AS id FROM bank_transaction JOIN document ON document.id = document_id
     WHERE bank_account_id = $1 AND document_id <> $2 AND counts(document)
     GROUP BY document_id HAVING max(value_date) BETWEEN $3 AND $4
     ORDER BY max(value_date) DESC, document_id LIMIT 1`,
    [accountId, id, startOfMonth(addMonths(first, -1)), first],
  );
  const [piece] = former ? await loadPieces(tx, [former.id]) : [];
  const closing = piece?.facts.kind === "statement" ? closingOf(piece.facts) : undefined;
  return piece && closing && closing.day <= first ? { id: piece.id, ...closing } : undefined;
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

/** A balance that is put right moves nothing, and a statement that lost all its lines has no account to be found by. */
export const formerBalanceTies: TiesOf = (changed) => [
  [
    changed.telling("source_file", "extract_json").ids,
    `SELECT document.id FROM document read
     JOIN document ON document.nature = read.nature AND document.id <> read.id AND ${inWork}
     WHERE read.source_file_id = ANY ($) AND read.nature = 'RELEVE_BANCAIRE'
       AND (NOT EXISTS (SELECT FROM bank_transaction WHERE document_id = document.id)
         OR EXISTS (SELECT FROM bank_transaction JOIN bank_transaction told USING (bank_account_id)
           WHERE bank_transaction.document_id = document.id AND told.document_id = read.id))`,
  ],
];
