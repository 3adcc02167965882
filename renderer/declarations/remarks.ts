import type { Accessor } from "solid-js";
import { answerOrThrow } from "../data/calls/answers";
import type { Database } from "../data/database";
import { createReading } from "../data/reading";

/** What a return says, as the books are now. */
export function createRemarks(
  database: Database,
  declarationId: Accessor<string | undefined>,
  { isToBeFiled = false } = {},
) {
  // What a page has read already doesn't say what the books lack.
  const what = isToBeFiled ? "filing " : "remarks ";
  const { value, failure, isWaiting } = createReading(
    () => database,
    () => {
      const id = declarationId();
      return id && what + id;
    },
    async ({ mcpCall }, name) =>
      answerOrThrow(
        await mcpCall("fiscal_action", {
          action: "LIST_REMARKS",
          params: { declaration_id: name.slice(what.length), is_to_be_filed: isToBeFiled },
        }),
      ),
  );
  return {
    value,
    isWaiting,
    /** Who files a return has to know that he hasn't read them all. */
    toCheck(): readonly string[] {
      const reason = failure();
      const unread = reason ? [`Les points à vérifier n’ont pas pu être lus\u00a0: ${reason}`] : [];
      return [...unread, ...(value()?.to_check ?? [])];
    },
  };
}
