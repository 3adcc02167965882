import { splitHeader } from "../../../platform/accounting/records/split-header";
import type { ViewHeader } from "../../../platform/accounting/records/view-header";

/** What a view's header says of it; its reader is large, and a window's start does without it. */
export async function readFrontmatter(content: string): Promise<ViewHeader> {
  const { readHeader } = await import("../../../platform/accounting/records/view-header");
  return readHeader(splitHeader(content).header);
}

/** The file's text with one line of its header changed or added; all other lines stay. */
export function setFrontmatterField(content: string, field: string, value: string): string {
  const { body, above } = splitHeader(content);
  const line = `${field}: ${value}`;
  if (above === 0) return `---\n${line}\n---\n${content}`;
  const lines = content.slice(0, content.length - body.length).split("\n");
  const known = lines.findIndex((each) => each.startsWith(`${field}:`));
  const title = lines.findIndex((each) => each.startsWith("title:"));
  const changed =
    known > 0 ? lines.with(known, line) : lines.toSpliced(Math.max(title, 0) + 1, 0, line);
  return changed.join("\n") + body;
}
