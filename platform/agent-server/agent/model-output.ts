/** What only pages have a use for, such as every row that an accounting action touched. */
const forPages = new Set([
  "_db_mutations",
  "_tolvo_activity",
  "_workflow_effects",
  "about",
  "column_kinds",
  "resolved_blockings",
  "transitions",
]);

/** A tool's answer as the model gets it: without what only pages need, and never endless. */
export function forModel(output: string, limit = 100_000): string {
  const record = readRecord(output);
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
  // Accounting tools begin or end with it; a file or a page keeps its own text.
  if (!output.startsWith("{") || !/"status":"(OK|ERROR)"/.test(output)) return undefined;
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
