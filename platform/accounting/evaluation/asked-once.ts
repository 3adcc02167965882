import type { Reader } from "../core/database";
import type { Piece } from "../pieces/facts";
import type { PieceBlockingCode } from "../records/blockings";

/** What follows from its owner's habits one piece asks for all. */
export const isAskedElsewhere = (
  tx: Reader,
  { id }: Piece,
  code: PieceBlockingCode,
  about: string,
) =>
  tx.first(
    `SELECT FROM document WHERE id <> $1 AND blocking_reasons @>
       jsonb_build_array(jsonb_build_object('code', $2::text, 'about', jsonb_build_array($3::text)))`,
    [id, code, about],
  );
