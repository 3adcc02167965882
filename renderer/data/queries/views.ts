import type { ToolAnswer } from "../../../platform/accounting/calls";
import type { Fields } from "../../foundation/values";
import { sameCompany } from "../answers-in-order";
import type { Books } from "../books";
import { answerOrThrow } from "../calls/answers";

/** Reads a saved view; fails when it is refused, and when the company was left meanwhile. */
export async function readView(
  { calls, company }: Pick<Books, "calls" | "company">,
  name: string,
  params: Fields = {},
): Promise<ToolAnswer<"view">> {
  const isSameCompany = sameCompany(company);
  const answer = await calls.mcpCall("view", { name, params, limit: 0 });
  if (!isSameCompany()) throw new Error("The company was left.");
  return answerOrThrow(answer);
}
