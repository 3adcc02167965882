/*
 * Offers the export and the import of the legal entries file as two actions of one tool. The
 * schemas check what the caller sends, then each `run` fills in what was left out and hands over
 * to the function that does the work.
 */
import { z } from "zod";
import { asSpelt } from "../../files";
import { boolean, choice, day, optional, verbatim } from "../core/fields";
import { type ActionTool, changes, reads } from "../core/tool";
import { exportEntries } from "./export-entries";
import { importEntries } from "./import-entries";

export const fecAction = {
  name: "fec_action",
  description:
    "The legal entries file (FEC): EXPORT writes it for an exercise, IMPORT brings in the books of " +
    "another program. FULL takes all entries, DIFF those that are not there yet, OPENING_ONLY the " +
    "opening balances: from a file of the running exercise, or of the one before.",
  domain: "documents",
  actions: {
    EXPORT: reads({
      label: "Fichier des écritures exporté",
      params: z.object({
        start_date: day,
        end_date: day,
        with_pieces: optional(boolean),
        output_path: verbatim.min(1).describe("A file name: it goes to exports/."),
      }),
      // A missing `with_pieces` means the text file alone; `exportEntries` wants a plain yes or
      // no.
      run: ({ with_pieces = false, ...wish }, call) =>
        exportEntries(call, { ...wish, with_pieces }),
    }),
    IMPORT: changes({
      label: "Comptabilité importée",
      params: z.object({
        path: verbatim.min(1),
        mode: choice(["OPENING_ONLY", "FULL", "DIFF"]),
        /** The user confirmed that a file named after another company holds these books. */
        other_company: optional(boolean),
      }),
      // Without a clear yes, `other_company` counts as no, so the confirmation is never taken for
      // granted.
      run: ({ path, mode, other_company }, call) =>
        importEntries(call, asSpelt(path), mode, other_company ?? false),
    }),
  },
} as const satisfies ActionTool;
