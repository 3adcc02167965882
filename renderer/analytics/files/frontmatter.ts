import { isRecord } from "../../foundation/values";

const HEADER = /^---\r?\n([\s\S]*?)\r?\n---(?:\r?\n|$)/;

/** What a view's header says of it in lists. */
export interface Frontmatter {
  readonly title: string;
  readonly type: "view" | "report" | "template";
  readonly folder?: string;
  readonly icon?: string;
}

const textOf = (value: unknown) =>
  value === undefined || value === null ? undefined : String(value);

export async function readFrontmatter(content: string): Promise<Frontmatter> {
  const source = HEADER.exec(content)?.[1];
  // The reader is large, and a window's start does without it.
  const parsed: unknown = source === undefined ? {} : (await import("yaml")).parse(source);
  const header = isRecord(parsed) ? parsed : {};
  const { type } = header;
  const [folder, icon] = [textOf(header.folder), textOf(header.icon)];
  return {
    title: textOf(header.title) ?? "Sans titre",
    type: type === "report" || type === "template" ? type : "view",
    ...(folder !== undefined && { folder }),
    ...(icon !== undefined && { icon }),
  };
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
