import type { Company } from "../core/company";
import type { Transaction } from "../core/database";
import { loadPeriods, type PeriodRecord } from "../periods/load";

interface Known {
  readonly day: string;
  /** Number of the transaction that left them so. */
  readonly transaction: bigint;
  readonly periods: readonly PeriodRecord[];
}

const known = new WeakMap<Company, Known>();

/**
 * The periods as a change finds them: as the last one left them, when nothing was written in between.
 * `leave` keeps those that this change leaves, once it is certain.
 */
export async function foundPeriods(tx: Transaction, company: Company) {
  const now = await tx.first<{ day: string; next: string; own: string }>(
    `SELECT current_date AS day, pg_snapshot_xmax(pg_current_snapshot())::text AS next,
       pg_current_xact_id()::text AS own`,
  );
  const last = known.get(company);
  const isCurrent = now && last?.day === now.day && BigInt(now.next) === last.transaction + 1n;
  return {
    periods: isCurrent ? last.periods : await loadPeriods(tx),
    leave(periods: readonly PeriodRecord[]) {
      if (now) known.set(company, { day: now.day, transaction: BigInt(now.own), periods });
    },
  };
}
