import type { Transaction } from "../core/database";
import { remember } from "../pieces/answers";
import type { PieceBlockingCode } from "../records/blockings";

/** As after a "yes" that nobody has to give: it counts no more while what it is `about` is so, and tells the `reason`. */
export async function putAside(
  tx: Transaction,
  id: string,
  code: PieceBlockingCode,
  about: readonly string[],
  reason: string,
): Promise<void> {
  await remember(tx, id, code, { answer: "reject", about });
  await tx.run(
    `UPDATE document SET stage = 'rejected',
       metadata = metadata || jsonb_build_object('rejection_reason', $2::text) WHERE id = $1`,
    [id, reason],
  );
}
