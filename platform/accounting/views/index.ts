import { forms } from "./forms";
import { documentHistory, history, resolvedBlockings } from "./history";
import type { SavedView } from "./saved-view";

export const savedViews: readonly SavedView[] = [
  forms,
  history,
  documentHistory,
  resolvedBlockings,
];
