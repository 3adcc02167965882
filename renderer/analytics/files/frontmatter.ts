import type { ViewHeader } from "../../../platform/accounting/records/view-header";

const HEADER = /^\ufeff?---\r?\n([\s\S]*?)\r?\n---(?:\r?\n|$)/;

/** What a view's header says of it; its reader is large, and a window's start does without it. */
export async function readFrontmatter(content: string): Promise<ViewHeader> {
  const { readHeader, splitHeader } = await import(
    "../../../platform/accounting/records/view-header"
  );
  return readHeader(splitHeader(content).header);
}

/** The file's text with one line of its header changed or added; all other lines stay. */
export function setFrontmatterField(content: string, field: string, value: string): string {
  const header = HEADER.exec(content)?.[0];
  const line = `${field}: ${value}`;
  if (header === undefined) return `---\n${line}\n---\n${content}`;
  const lines = header.split("\n");
  const known = lines.findIndex((each) => each.startsWith(`${field}:`));
  const title = lines.findIndex((each) => each.startsWith("title:"));
  const changed =
    known > 0 ? lines.with(known, line) : lines.toSpliced(Math.max(title, 0) + 1, 0, line);
  return changed.join("\n") + content.slice(header.length);
}
