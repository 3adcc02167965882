import { onCleanup } from "solid-js";
import type { McpToolResult } from "../../../data/calls/answers";
import type { OpenBooks } from "../../../data/open-books";
import { createTask } from "../../../forms/task";
import { refusals, tellChange } from "../../../forms/tell-change";
import type { CompanyReading } from "../../company-reads";

/** The change that makes the record, or why it can't be made of what was typed. */
type Outcome = string | ((books: OpenBooks) => Promise<McpToolResult<object>>);

/** Makes a record, and then leaves its page for the list that has it. */
export function createNewRecord(
  page: { readonly reading: CompanyReading; readonly onBack: () => void },
  prepare: () => Outcome,
) {
  const task = createTask();
  let isLeft = false;
  onCleanup(() => {
    isLeft = true;
  });
  const create = async () => {
    const change = prepare();
    refusals.set(typeof change === "string" ? [change] : []);
    if (typeof change === "string") return;
    if (!(await tellChange(page.reading.books(), change))) return;
    await page.reading.arrived();
    // Whoever went back already may be typing the next one.
    if (!isLeft) page.onBack();
  };
  return { isRunning: task.running, create: () => void task.start(create) };
}
