import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { SkippedBlocking } from "../records/blockings";
import type { Nature } from "../records/labels";
import type { Qualification } from "../records/qualification";
import { answersOf, putAsideFor, type StoredAnswers, skipsOf, withAnswers } from "./answers";
import { type AssetRules, expensedIn, loadAssetRules, withoutSmallAssets } from "./assets";
import type { Data, Piece, Stage } from "./facts";
import { readFacts } from "./read-facts";

interface PieceRow {
  readonly id: string;
  readonly nature: Nature;
  readonly stage: Stage;
  readonly third_party_id: string | null;
  readonly metadata: PieceMetadata;
  readonly extract_json: Data | null;
  /** The lines of each asset that was recorded from it; null where nobody knows them. */
  readonly recorded: readonly (readonly number[] | null)[] | null;
  /** A credit note of someone who sold no asset, nor anything that may still become one. */
  readonly takes_back_charge: boolean;
}

/** What the metadata of a piece hold for the rules. */
interface PieceMetadata {
  readonly qualification?: Qualification;
  readonly skipped_blockings?: readonly SkippedBlocking[];
  readonly counterparty?: string;
  readonly answers?: StoredAnswers;
  readonly [key: string]: unknown;
}

/**
 * Pieces in the form that the rules take, the oldest first: others are compared with older ones. Whoever
 * has read already when a purchase is an asset gives it along.
 */
export async function loadPieces(
  tx: Reader,
  ids: readonly string[],
  known?: AssetRules,
): Promise<Piece[]> {
  const rows = await tx.all<PieceRow>(
    `SELECT document.id, nature, stage, third_party_id, document.metadata, extract_json,
       (SELECT jsonb_agg(metadata #> '{bill,lines}') FROM fixed_asset
        WHERE source_doc_id = document.id) AS recorded,
       nature = 'AVOIR_FOURNISSEUR' AND NOT EXISTS (
         SELECT 1 FROM fixed_asset JOIN document bill ON bill.id = source_doc_id
         WHERE bill.third_party_id = document.third_party_id)
       AND NOT EXISTS (
         SELECT 1 FROM document bill
         WHERE bill.third_party_id = document.third_party_id AND bill.blocking_reasons IS NOT NULL
           AND bill.blocking_reasons @? '$[*].code ? (@ == "immobilisation_pending")'
           AND bill.metadata->'answers'->'immobilisation_pending' IS NULL) AS takes_back_charge
     FROM document LEFT JOIN source_file file ON file.id = source_file_id
     WHERE document.id = ANY ($1) ORDER BY document.created_at, document.id`,
    [ids],
  );
  const rules = known ?? (await loadAssetRules(tx));
  return rows.map(({ metadata, extract_json, recorded, takes_back_charge, ...row }) => {
    const read = readFacts(row.nature, extract_json ?? {});
    const answers = answersOf(metadata.answers ?? {}, read);
    const data = extract_json && withAnswers(extract_json, answers);
    const facts = data && data !== extract_json ? readFacts(row.nature, data) : read;
    const isCharge = takes_back_charge || answers.asset_credited?.answer === "other";
    const isExpensed = isCharge ? () => true : expensedIn(answers);
    const places = facts.kind === "invoice" ? facts.lines.map((_, place) => place) : [];
    const ofAssets = [...new Set((recorded ?? []).flatMap((lines) => lines ?? places))];
    return {
      id: row.id,
      nature: row.nature,
      stage: row.stage,
      thirdPartyId: row.third_party_id,
      counterparty: metadata.counterparty,
      qualification: metadata.qualification,
      skipped: skipsOf(metadata.skipped_blockings ?? [], read),
      answers,
      asideFor: putAsideFor(metadata.answers ?? {}),
      hasAsset: recorded !== null,
      recorded: ofAssets,
      facts: withoutSmallAssets(facts, rules, isExpensed, (place) => ofAssets.includes(place)),
      read,
      data,
    };
  });
}

/** The same of rows that name them. */
export const loadPiecesOf = (
  tx: Reader,
  rows: readonly { readonly id: string }[],
  known?: AssetRules,
): Promise<Piece[]> =>
  loadPieces(
    tx,
    rows.map(({ id }) => id),
    known,
  );

/** Of whom something is an asset, credit notes take that back, and no charge; the bill may have been read as his. */
export const creditNoteTies: TiesOf = (changed) => [
  [
    changed.in("fixed_asset").values("source_doc_id"),
    `SELECT document.id FROM document JOIN document bill USING (third_party_id)
     WHERE bill.id = ANY ($) AND document.nature = 'AVOIR_FOURNISSEUR' AND ${inWork}`,
  ],
  [
    changed
      .telling("document", "blocking_reasons", "metadata", "third_party_id")
      .values("third_party_id"),
    `SELECT id FROM document WHERE third_party_id = ANY ($) AND nature = 'AVOIR_FOURNISSEUR' AND ${inWork}`,
  ],
];
