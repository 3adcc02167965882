import type { Database } from "../../platform/accounting/core/database";
import {
  changedColumns,
  netChanges,
  recordedChanges,
} from "../../platform/accounting/core/recorded";
import { evaluatePieces } from "../../platform/accounting/evaluation/evaluate-pieces";

/** Carries the findings out of a transaction that is to leave nothing. */
class Findings extends Error {
  constructor(readonly lines: readonly string[]) {
    super();
  }
}

const action = "examined_again";

/**
 * What comes out otherwise when all pieces are examined once more: after the change that made it so, a rule that reads
 * more than its piece lacks a tie. The books stay as they are.
 */
export async function examinedAgain(database: Database): Promise<readonly string[]> {
  const told = await database
    .write(async (tx) => {
      await tx.run("SELECT set_config('tolvo.correlation_id', $1, true)", [action]);
      const pieces = await tx.all<{ id: string }>("SELECT id FROM document ORDER BY id");
      await evaluatePieces(
        tx,
        pieces.map(({ id }) => id),
      );
      const changes = netChanges(await recordedChanges(tx, action));
      throw new Findings(
        changes.map((change) => {
          const columns =
            change.op === "update"
              ? changedColumns(change.before, change.after).map((column) =>
                  JSON.stringify({ [column]: [change.before[column], change.after[column]] }),
                )
              : [JSON.stringify(change.op === "insert" ? change.after : change.before)];
          return [change.op, change.table, change.id, ...columns].join(" ");
        }),
      );
    })
    .catch((error: unknown) => error);
  if (told instanceof Findings) return told.lines;
  throw told;
}
