import { isDeepStrictEqual } from "node:util";
import { type Fields, isRecord } from "../../unknown";
import type { Transaction } from "../core/database";
import { outdated } from "../core/refusal";

/** Whether a record still is as somebody read it: what was read of it field by field, lists whole. */
const holds = (stored: unknown, known: unknown): boolean =>
  isRecord(known)
    ? Object.entries(known).every(([key, value]) =>
        holds(isRecord(stored) ? stored[key] : undefined, value),
      )
    : isDeepStrictEqual(stored ?? null, known ?? null);

/** Nobody writes over a field that he hasn't seen. */
export async function refuseUnseen(
  tx: Transaction,
  /** Also the name of its table. */
  entity: string,
  id: string,
  known: Fields,
  shown?: Fields,
): Promise<void> {
  const found = await tx.first<{ record: Fields }>(
    `SELECT to_jsonb(record) AS record FROM ${entity} record WHERE id = $1`,
    [id],
  );
  if (!holds({ ...found?.record, ...shown }, known)) throw outdated();
}
