import { ownTools } from "../client/own-tools";

/** What only pages have a use for, such as every row that an accounting action touched. */
const forPages = new Set([
  "_db_mutations",
  "_tolvo_activity",
  "_workflow_effects",
  "about",
  "column_kinds",
  "resolved_blockings",
  "sections",
  "transitions",
]);

/** The agent's own tools bring other texts, and so do those of other servers. */
const isOfBooks = (tool: string) => !Object.hasOwn(ownTools, tool) && !tool.startsWith("mcp-");

/**
 * A tool's answer as the model gets it: never endless, and from the books without what only pages need. Files
 * and pages of the web keep their own text.
 */
export function forModel(output: string, tool: string, limit = 100_000): string {
  const record = isOfBooks(tool) ? readRecord(output) : undefined;
  const text = record ? JSON.stringify(record) : output;
  if (text.length <= limit) return text;
  if (record && Array.isArray(record.rows)) {
    const rows = record.rows.slice(0, Math.floor((record.rows.length * limit) / text.length));
    const shorter = JSON.stringify({ ...record, rows, has_more: true });
    if (shorter.length <= limit * 1.5) return shorter;
  }
  return `${text.slice(0, limit)}\n\n[Coupé ici : demandez moins à la fois.]`;
}

function readRecord(output: string): Record<string, unknown> | undefined {
  if (!output.startsWith("{")) return undefined;
  try {
    // What is unknown is left out: tables of the books are half empty.
    const record = JSON.parse(output, (key, value: unknown) =>
      forPages.has(key) || value === null ? undefined : value,
    );
    // Refusals say it twice.
    if (record.message === record.error) delete record.message;
    return record;
  } catch {
    return undefined;
  }
}
