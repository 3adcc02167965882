import type { Accessor } from "solid-js";
import { answerOrThrow } from "../data/calls/answers";
import type { Database } from "../data/database";
import { createReading } from "../data/reading";

/** What a return says, as the books are now. */
export const createRemarks = (database: Database, declarationId: Accessor<string | undefined>) =>
  createReading(
    () => database,
    declarationId,
    async ({ mcpCall }, declaration_id) =>
      answerOrThrow(
        await mcpCall("fiscal_action", { action: "LIST_REMARKS", params: { declaration_id } }),
      ),
  );
