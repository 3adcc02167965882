import { json, type Transaction } from "../core/database";
import { remember } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import type { PieceBlockingCode } from "../records/blockings";

/** Why a piece doesn't count: as after a "yes" to this question, though nobody may have had to give it. */
export interface Aside {
  readonly code: PieceBlockingCode;
  /** It counts again once this is no longer so. */
  readonly about: readonly string[];
  /** What the piece tells its owner. */
  readonly reason: string;
  /** What its money pays instead. */
  readonly paid?: readonly string[];
  /** Its customer paid where it was sold, or owes it still. */
  readonly paidThere?: boolean | undefined;
}

export async function putAside(
  tx: Transaction,
  asides: readonly (readonly [id: string, aside: Aside])[],
): Promise<void> {
  await tx.run(
    `UPDATE document SET stage = 'rejected', metadata = metadata || jsonb_build_object('rejection_reason', reason,
       'answers', coalesce(metadata->'answers', '{}') || answer)
     FROM jsonb_to_recordset($1) AS aside (id text, reason text, answer jsonb) WHERE document.id = aside.id`,
    [
      json(
        asides.map(([id, { code, about, reason, paidThere }]) => ({
          id,
          reason,
          answer: { [code]: { answer: "reject", about, paidThere } },
        })),
      ),
    ],
  );
}

/** What was answered to other questions stays. A double is known as one when its payment proves another paper. */
export async function countAgain(tx: Transaction, { id, asideFor, answers }: Piece): Promise<void> {
  await tx.run(
    `UPDATE document SET stage = 'extracted',
       metadata = (metadata - 'rejection_reason') #- ARRAY['answers', $2]
     WHERE id = $1`,
    [id, asideFor],
  );
  const { about } = (asideFor === "duplicate_suspect" && answers[asideFor]) || {};
  if (about) await remember(tx, id, "called_double", { answer: "same", about });
}
