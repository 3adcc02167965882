import type { Row } from "../core/recorded";
import type { Day } from "../records/days";
import type { FileExercise } from "./import-targets";
import type { FileLine } from "./read-entries";

/** The file of another program, read with our accounts. */
export interface ImportedFile {
  readonly filename: string;
  readonly lines: readonly FileLine[];
  readonly exercise: FileExercise;
  /** Files it among the company's own: gives its row in `source_file`. */
  keep(
    nature: "OPENING_BALANCES" | "FEC_IMPORT_MANIFEST" | "FEC_IMPORT_UPDATE",
    day: Day,
    imported_lines?: number,
  ): Promise<Row>;
}

export interface Imported {
  readonly id: string;
  readonly imported_lines: number;
  /** What somebody should look at. */
  readonly remarks: readonly string[];
}
