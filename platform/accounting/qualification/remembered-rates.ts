import type { Transaction } from "../core/database";
import type { RowChange } from "../core/recorded";
import { percentOf } from "../pieces/qualification";
import type { Qualification } from "../records/qualification";
import { isChosen } from "./qualify-piece";

interface Remembered {
  readonly rule_key: string;
  readonly supplier: string;
  readonly category: string;
}

/** The rate that a choice left behind for the supplier's next expenses of the same kind. */
export async function rememberedFrom(
  tx: Transaction,
  choice: Qualification | undefined,
): Promise<Remembered | undefined> {
  if (!choice || !isChosen(choice)) return undefined;
  return tx.first<Remembered>(
    `SELECT rule_key, supplier, category FROM qualification_pattern
     WHERE rule_key = $1 AND supplier = $2 AND category = $3 AND rate = round($4::numeric, 2)`,
    [choice.rule_key, choice.supplier, choice.category, percentOf(choice)],
  );
}

/** Two rules remembered of one kind of expense would leave it to their order which one answers. */
export async function rememberRate(
  tx: Transaction,
  { rule_key, supplier, category, rate }: Remembered & { readonly rate: number },
): Promise<void> {
  await forgetRate(tx, { supplier, category });
  await tx.run(
    `INSERT INTO qualification_pattern (rule_key, supplier, category, rate)
     VALUES ($1, $2, $3, $4)`,
    [rule_key, supplier, category, rate],
  );
}

export async function forgetRate(
  tx: Transaction,
  { supplier, category }: Omit<Remembered, "rule_key">,
): Promise<void> {
  await tx.run("DELETE FROM qualification_pattern WHERE supplier = $1 AND category = $2", [
    supplier,
    category,
  ]);
}

const choiceOf = (row: Readonly<Record<string, unknown>>): Qualification | undefined =>
  Object(row.metadata).qualification;

/**
 * A rate was remembered of whom the bill named then, and for what it was then. It goes where the bill
 * went, or is forgotten, unless other bills follow it already.
 */
export async function followBills(
  tx: Transaction,
  changes: readonly RowChange[],
): Promise<boolean> {
  let hasMoved = false;
  for (const change of changes) {
    if (change.table !== "document" || change.op === "insert") continue;
    const former = choiceOf(change.before);
    const now = change.op === "update" ? choiceOf(change.after) : undefined;
    if (former?.supplier === now?.supplier && former?.category === now?.category) continue;
    const remembered = await rememberedFrom(tx, former);
    if (!remembered || (await isFollowed(tx, remembered))) continue;
    await forgetRate(tx, remembered);
    hasMoved = true;
    if (!now?.supplier || !isChosen(now) || now.category !== remembered.category) continue;
    await tx.run(
      `INSERT INTO qualification_pattern (rule_key, supplier, category, rate)
       SELECT $1, $2, $3, $4 WHERE NOT EXISTS (
         SELECT FROM qualification_pattern WHERE supplier = $2 AND category = $3)`,
      [remembered.rule_key, now.supplier, now.category, percentOf(now)],
    );
  }
  return hasMoved;
}

async function isFollowed(tx: Transaction, remembered: Remembered): Promise<boolean> {
  const { rule_key, supplier, category } = remembered;
  const bill = await tx.first(
    `SELECT FROM document WHERE metadata @> jsonb_build_object('qualification', $1::jsonb) LIMIT 1`,
    [{ rule_key, supplier, category }],
  );
  return bill !== undefined;
}
