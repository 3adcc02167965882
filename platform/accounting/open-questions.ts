/*
 * Loads the questions of one document or period row and moves them between open and put aside.
 * Every path starts from a single query that fetches both lists, then looks a question up by its
 * code. Skipping and asking again rewrite the whole skipped list in metadata; the open list is
 * only read here.
 */
import { json, type Transaction } from "./core/database";
import { notFound, Refusal } from "./core/refusal";
import type { Blocking, SkippedBlocking } from "./records/blockings";

/** What has open questions of its own. */
type Questioned = "document" | "period";

interface Questions {
  readonly open: readonly Blocking[];
  readonly skipped: readonly SkippedBlocking[];
}

/**
 * A table name cannot be a bound parameter, so it goes into the SQL text, limited by its type to
 * two literals. A row without questions yields two empty lists; only a missing row throws.
 */
async function findQuestions(tx: Transaction, table: Questioned, id: string): Promise<Questions> {
  const questions = await tx.first<Questions>(
    `SELECT coalesce(blocking_reasons, '[]') AS open,
       -- Invoices that were corrected in former versions hold a null.
       coalesce(nullif(metadata->'skipped_blockings', 'null'), '[]') AS skipped
     FROM ${table} WHERE id = $1`,
    [id],
  );
  if (questions) return questions;
  throw notFound(
    table === "document" ? "Cette pièce n’existe pas." : "Cette période n’existe pas.",
  );
}

function openOne({ open }: Questions, code: string): Blocking {
  const blocking = open.find((one) => one.code === code);
  if (!blocking) throw notFound("Ce point n’est pas, ou n’est plus, à traiter.");
  return blocking;
}

export async function findQuestion(
  tx: Transaction,
  table: Questioned,
  id: string,
  code: string,
): Promise<Blocking> {
  return openOne(await findQuestions(tx, table, id), code);
}

/** Puts a soft question aside; false when it was already. */
export async function skipQuestion(
  tx: Transaction,
  table: Questioned,
  id: string,
  code: string,
  reason: string,
): Promise<boolean> {
  const questions = await findQuestions(tx, table, id);
  const isOpen = questions.open.some((one) => one.code === code);
  // Being open wins over an earlier skip: a code in both lists goes on and is skipped anew, one
  // only in skipped returns false, and one in neither throws in openOne.
  if (!isOpen && questions.skipped.some((skipped) => skipped.code === code)) return false;
  const blocking = openOne(questions, code);
  if (blocking.kind === "hard") {
    throw new Refusal("Ce point ne peut pas être ignoré\u00a0: il faut y répondre.");
  }
  // One that was put aside before, and is asked again, was about something else.
  const others = questions.skipped.filter((skipped) => skipped.code !== code);
  const { about } = blocking;
  await saveSkipped(tx, table, id, [...others, { code: blocking.code, reason, about }]);
  return true;
}

/** Takes a skip back; false when there was none. */
export async function askAgain(
  tx: Transaction,
  table: Questioned,
  id: string,
  code: string,
): Promise<boolean> {
  const { skipped } = await findQuestions(tx, table, id);
  const kept = skipped.filter((one) => one.code !== code);
  if (kept.length === skipped.length) return false;
  await saveSkipped(tx, table, id, kept);
  return true;
}

async function saveSkipped(
  tx: Transaction,
  table: Questioned,
  id: string,
  skipped: readonly SkippedBlocking[],
): Promise<void> {
  // The || operator replaces just this key, so other metadata such as regime_fiscal survives.
  await tx.run(
    `UPDATE ${table} SET metadata = metadata || jsonb_build_object('skipped_blockings', $2::jsonb)
     WHERE id = $1`,
    [id, json(skipped)],
  );
}
