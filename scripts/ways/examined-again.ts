import type { Database } from "../../platform/accounting/core/database";
import {
  changedColumns,
  netChanges,
  type RowChange,
  recordedChanges,
  rowOf,
} from "../../platform/accounting/core/recorded";
import { evaluatePieces } from "../../platform/accounting/evaluation/evaluate-pieces";

/** Carries the findings out of a transaction that is to leave nothing. */
class Findings extends Error {
  constructor(readonly lines: readonly string[]) {
    super();
  }
}

const action = "examined_again";

const longest = 300;
const brief = (value: unknown) => JSON.stringify(value).slice(0, longest);

function told(change: RowChange): string {
  const columns =
    change.op === "update"
      ? changedColumns(change.before, change.after)
          .filter((name) => name !== "sections")
          .map(
            (name) => `${name}: ${brief(change.before[name])}\n    -> ${brief(change.after[name])}`,
          )
      : [brief(rowOf(change))];
  return [`${change.op} ${change.table} ${change.id}`, ...columns].join("\n  ");
}

/**
 * What comes out otherwise when all pieces are examined once more: after the change that made it so, a rule that reads
 * more than its piece lacks a tie. The books stay as they are.
 */
export async function examinedAgain(database: Database): Promise<readonly string[]> {
  const outcome = await database
    .write(async (tx) => {
      await tx.run("SELECT set_config('tolvo.correlation_id', $1, true)", [action]);
      const pieces = await tx.all<{ id: string }>("SELECT id FROM document ORDER BY id");
      await evaluatePieces(
        tx,
        pieces.map(({ id }) => id),
      );
      const changes = netChanges(await recordedChanges(tx, action));
      // Entries follow their pieces.
      const ofPieces = changes.filter(({ table }) => table === "document");
      throw new Findings((ofPieces.length > 0 ? ofPieces : changes).map(told));
    })
    .catch((error: unknown) => error);
  if (outcome instanceof Findings) return outcome.lines;
  throw outcome;
}
