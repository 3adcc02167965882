import type { SkippedBlocking } from "../blockings";
import type { Reader } from "../core/database";
import type { Nature } from "../labels";
import type { Qualification } from "../qualification/qualification";
import type { Piece, Stage } from "./facts";
import { readFacts } from "./read-facts";

interface PieceRow {
  readonly id: string;
  readonly nature: Nature;
  readonly stage: Stage;
  readonly third_party_id: string | null;
  readonly metadata: PieceMetadata;
  readonly extract_json: Readonly<Record<string, unknown>> | null;
}

/** What the metadata of a piece hold for the rules. */
export interface PieceMetadata {
  readonly qualification?: Qualification;
  readonly skipped_blockings?: readonly SkippedBlocking[];
  readonly answers?: Readonly<Record<string, string>>;
  readonly [key: string]: unknown;
}

/** Pieces in the form that the rules take, in the order of their ids. */
export async function loadPieces(tx: Reader, ids: readonly string[]): Promise<Piece[]> {
  const rows = await tx.all<PieceRow>(
    `SELECT document.id, nature, stage, third_party_id, document.metadata, extract_json
     FROM document LEFT JOIN source_file file ON file.id = source_file_id
     WHERE document.id = ANY ($1) ORDER BY document.id`,
    [ids],
  );
  return rows.map(({ metadata, extract_json, ...row }) => ({
    id: row.id,
    nature: row.nature,
    stage: row.stage,
    thirdPartyId: row.third_party_id,
    qualification: metadata.qualification,
    skipped: metadata.skipped_blockings ?? [],
    answers: metadata.answers ?? {},
    facts: readFacts(row.nature, extract_json ?? {}),
  }));
}
