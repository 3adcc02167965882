import { namedBy } from "../records/bank-texts";
import { sql } from "../records/sql";
import type { Movement } from "./known";

/** A piece that can't be paid yet, since something is missing in it. */
export interface UnfinishedPiece {
  readonly id: string;
  readonly name: string;
  readonly party: string | null;
  /** What this payment would make of one unit, where the piece lacks its rate. */
  readonly rate: number | null;
  readonly currency: string | null;
}

/** Those of just this amount, and those in another currency that have no amount before their rate. */
export const unfinishedPiecesSql = ({ amount }: Pick<Movement, "amount">) => sql<UnfinishedPiece>`
  SELECT document.id, coalesce(filename, label) AS name, original_currency AS currency,
    CASE WHEN document.amount IS NULL THEN round(${Math.abs(amount)} / original_amount, 6)::float8 END AS rate,
    coalesce(party.name, extract_json #>> '{receiver,nom}') AS party
  FROM document LEFT JOIN source_file file ON file.id = source_file_id
  LEFT JOIN third_party party ON party.id = third_party_id
  WHERE stage = 'extracted' AND (document.amount = ${Math.abs(amount)}
      OR document.amount IS NULL AND booking_rate IS NULL AND original_amount > 0)
    AND payment_sign(document) * ${amount} > 0 ORDER BY document.amount, doc_date, document.id`;

/** Any sum makes some rate: only who is named in the bank's text was paid. */
export const unfinishedFor = (
  { label }: Pick<Movement, "label">,
  found: readonly UnfinishedPiece[],
) => found.find(({ rate, party }) => rate === null || namedBy(label, { thirdParty: party }));
