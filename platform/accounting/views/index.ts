/*
 * Gathers the saved views into one readonly list that callers search by `name` with `find`, so of
 * two views with the same name the first would win.
 */
import { form, forms } from "./forms";
import { documentHistory, history, resolvedBlockings } from "./history";
import { balance, draftEntries, generalLedger } from "./ledger";
import { pieces, thirdParties } from "./lists";
import type { SavedView } from "./saved-view";
import { declarationByFile, pieceByPath } from "./stored-files";

export const savedViews: readonly SavedView[] = [
  balance,
  generalLedger,
  draftEntries,
  pieces,
  thirdParties,
  forms,
  form,
  pieceByPath,
  declarationByFile,
  history,
  documentHistory,
  resolvedBlockings,
];
