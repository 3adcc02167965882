import { isDeepStrictEqual } from "node:util";
import type { Reader } from "../core/database";
import type { Raised } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import type { Blocking, PieceBlockingCode } from "../records/blockings";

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

const ofHabits: readonly PieceBlockingCode[] = [
  "invoices_counted",
  "deposits_counted",
  "sales_told_twice",
];

/** Papers that come while it is open may make another answer likelier: each one stays where it was read. */
export function inFormerOrder(asked: Raised, former: Blocking | undefined): Raised {
  const { resolution_schema: schema } = asked;
  const order = former?.resolution_schema?.choices?.map(({ value }) => value);
  const isSame = ofHabits.includes(asked.code) && isDeepStrictEqual(former?.about, asked.about);
  if (!schema?.choices || !order || !isSame) return asked;
  const choices = schema.choices.toSorted(
    (one, other) => order.indexOf(one.value) - order.indexOf(other.value),
  );
  return { ...asked, resolution_schema: { ...schema, choices } };
}
