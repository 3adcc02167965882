import { useDatabase } from "../data/context";
import { showToast } from "../kit/toast/toast";

export type UndoChange = (correlationId: string, periodId: string | null) => Promise<boolean>;

/** Takes back something that was done to the books, and says whether that went well. */
export function useUndoChange(): UndoChange {
  const database = useDatabase();
  return async (correlationId, periodId) => {
    const result = await database.undoAction(correlationId, periodId);
    showToast(
      result.ok
        ? { variant: "success", title: "Action annulée" }
        : { variant: "error", title: "Annulation impossible", description: result.error },
    );
    return result.ok;
  };
}
