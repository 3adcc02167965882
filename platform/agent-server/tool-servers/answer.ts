/*
 * Turns what a tool server returns into a plain record, and that record into the outcome a model's
 * call ends with. Callers go through toRecord first; the other functions read the record's own
 * fields, so a refusal made here and one sent by a server are told apart from success by the same
 * test.
 */
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { isRecord, readJson } from "../../unknown";
import type { ToolOutcome } from "../host";

export type ToolRecord = Record<string, unknown>;

/** What a part keeps of an answer. */
const largestOutput = 2 * 1024 * 1024;

export function toRecord(result: CallToolResult): ToolRecord {
  // Structured content wins, then text that parses to a record. In both cases isError isn't read:
  // the record's own status or error has to tell of a refusal.
  if (isRecord(result.structuredContent)) return result.structuredContent;
  const text = textOf(result);
  const record = readJson(text);
  if (isRecord(record)) return record;
  return result.isError ? refusal(text) : { status: "OK", message: text };
}

export function refusal(message: string): ToolRecord {
  return { status: "ERROR", error: message, message };
}

export function textOf({ content }: CallToolResult): string {
  return content.flatMap((item) => (item.type === "text" ? [item.text] : [])).join("\n");
}

export function isRefusal({ status, error }: ToolRecord): boolean {
  return status === "ERROR" || Boolean(error);
}

export function mutations(record: ToolRecord): unknown[] {
  const { presentation } = record;
  // The nested list counts only where the outer one is null or undefined.
  const found =
    record._db_mutations ?? (isRecord(presentation) ? presentation._db_mutations : undefined);
  return Array.isArray(found) ? found : [];
}

export function toOutcome(record: ToolRecord): ToolOutcome {
  const { presentation } = record;
  const changes = mutations(record);
  const metadata = {
    ...(presentation !== undefined && { presentation }),
    ...(changes.length > 0 && { _db_mutations: changes }),
  };
  const output = whole(record);
  if (isRefusal(record)) {
    const lines = [text(record.error) || text(record.message), text(record.suggested_alternative)];
    const error = lines.filter(Boolean).join("\n") || "L’action a été refusée.";
    return { state: "error", error, output, metadata };
  }
  const title = isRecord(presentation) ? text(presentation.label) : "";
  return { state: "completed", output, metadata, ...(title && { title }) };
}

/** As JSON that stays whole: of a long list only the first rows are kept. */
function whole(record: ToolRecord): string {
  const json = JSON.stringify(record);
  if (json.length <= largestOutput || !Array.isArray(record.rows)) return json;
  // Room is what the limit leaves beside the record without rows; each row costs its JSON plus one
  // for the comma. With room for 10, rows of 4, 4 and 4 leave 5, 0 and -5: two are kept. If the
  // rest alone is too long, none is.
  let room = largestOutput - JSON.stringify({ ...record, rows: [], has_more: true }).length;
  const end = record.rows.findIndex((row) => {
    room -= JSON.stringify(row).length + 1;
    return room < 0;
  });
  return JSON.stringify({ ...record, rows: record.rows.slice(0, end), has_more: true });
}

function text(value: unknown): string {
  return typeof value === "string" ? value : "";
}
