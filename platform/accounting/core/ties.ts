import { isEnded } from "../records/stages";
import { changedColumns, type Row, type RowChange, rowOf } from "./recorded";

/** What ties pieces to changed rows: values of those rows, and the pieces that "$" finds by them. */
type Tie = readonly [values: readonly unknown[], pieces: string];

/**
 * Stands beside each rule that reads more than its piece: which pieces it may judge otherwise after these
 * changes.
 */
export type TiesOf = (changed: Changed) => readonly Tie[];

/** In SQL: pieces that nobody has approved yet, and that follow whatever changes. */
export const inWork =
  "document.stage IN ('extracted', 'validated', 'qualified', 'reconciled', 'posted')";

/** Of a piece: it counts no more, or again. */
export const endsOrReturns = (change: RowChange): boolean =>
  change.op === "update" && isEnded(change.before.stage) !== isEnded(change.after.stage);

/** Changed rows, as the rules look for theirs among them. */
export class Changed {
  constructor(readonly changes: readonly RowChange[]) {}

  where(condition: (change: RowChange) => boolean): Changed {
    return new Changed(this.changes.filter(condition));
  }

  in(table: string): Changed {
    return this.where((change) => change.table === table);
  }

  /** Rows of which one of these columns says something else now, or that came or went. */
  telling(table: string, ...columns: readonly string[]): Changed {
    return this.in(table).where(
      (change) =>
        change.op !== "update" ||
        changedColumns(change.before, change.after).some((column) => columns.includes(column)),
    );
  }

  get ids(): string[] {
    return this.changes.map(({ id }) => id);
  }

  /** As they were, and as they are. */
  get rows(): Row[] {
    return this.changes.flatMap((change) =>
      change.op === "update" ? [change.before, change.after] : [rowOf(change)],
    );
  }

  values(...columns: readonly string[]): unknown[] {
    return this.rows.flatMap((row) => columns.flatMap((column) => row[column] ?? []));
  }
}

/** Every piece in work, when something changed that all are judged by. */
export function allInWork({ changes }: Changed): Tie {
  return [
    changes.length > 0 ? ["all"] : [],
    `SELECT id FROM document WHERE ${inWork} AND 'all' = ANY ($)`,
  ];
}
