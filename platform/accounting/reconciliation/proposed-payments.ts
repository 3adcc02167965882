import type { Reader } from "../core/database";
import { type Facts, knownFrom, OPEN_MOVEMENTS_SQL, statementsFor } from "../proposals/facts-sql";
import { itemsOf } from "../proposals/items";
import type { Known, Movement, OpenMovement } from "../proposals/known";
import { closingsBeside, proposalsFor } from "../proposals/proposals";
import { joined } from "../records/texts";
import { listDirectCategories } from "./direct-categories";

/** Each takes some reads of the books: who has more explains these first. */
const MOST = 20;

/** Movements that nothing explains yet, the oldest first, with what the window would propose for each. */
export async function proposePayments(tx: Reader, statement: string | undefined) {
  const all = await tx.all<OpenMovement>(OPEN_MOVEMENTS_SQL);
  const own = statement && (await movementsOf(tx, statement));
  const open = all.filter(({ id }) => !own || own.has(id)).toReversed();
  const knownFor = await openFacts(tx);
  const movements = [];
  for (const { id, date, label, amount } of open.slice(0, MOST)) {
    const movement = { id, label, amount, operation_date: date };
    const known = await knownFor(movement);
    movements.push({
      txn_id: id,
      date,
      label,
      amount_eur: amount,
      likely: likelyFor(known, movement),
    });
  }
  return { movements, ...(open.length > MOST && { more: open.length - MOST }) };
}

async function movementsOf(tx: Reader, statement: string): Promise<ReadonlySet<string>> {
  const rows = await tx.all<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [statement],
  );
  return new Set(rows.map(({ id }) => id));
}

/** What is the same for many movements is read once. */
async function openFacts(tx: Reader) {
  const categories = await listDirectCategories(tx);
  const read = new Map<string, readonly object[]>();
  return async (movement: Movement): Promise<Known> => {
    const statements = Object.entries<string>(statementsFor(movement));
    const facts: [string, readonly object[]][] = [];
    for (const [name, sql] of statements) {
      const rows = read.get(sql) ?? (await tx.all(sql));
      read.set(sql, rows);
      facts.push([name, rows]);
    }
    return knownFrom(Object.fromEntries(facts) as unknown as Facts, categories);
  };
}

function likelyFor(known: Known, movement: Movement) {
  const proposed = proposalsFor(known, movement);
  const closings = closingsBeside(known, movement, proposed);
  const isExplained = closings === "above" || proposed.some(({ isDoubtful }) => !isDoubtful);
  // The window asks where such money comes from.
  const beside = isExplained ? [] : closings.map((one) => ({ ...one, isDoubtful: true }));
  return [...proposed, ...beside].map((proposal) => {
    const items = itemsOf(proposal, known.pieces);
    return {
      for: joined(proposal.label, proposal.description),
      ...(proposal.isDoubtful && { doubtful: true }),
      ...(items.length > 0 && { items }),
    };
  });
}
