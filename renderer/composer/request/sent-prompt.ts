/*
 * Rebuilds the field's prompt from the parts of a message. The text comes from one text part;
 * files and agents that carry a source become pills, which are sorted by their place and cut into
 * that text from left to right. Stored places are only a first guess, because the text may have
 * changed since: a pill that isn't there is looked for further on, and dropped if it can't be
 * found. Images have no place in the text and go to the end.
 */
import type { AgentPart, FilePart, Part, TextPart } from "../../../platform/agent-server/client";
import {
  type AgentPromptPart,
  DEFAULT_PROMPT,
  type FilePromptPart,
  type ImagePromptPart,
  type Prompt,
  type PromptPart,
} from "../../state/prompt/parts";
import { selectionFromFileUrl } from "./file-address";

/** What the user wrote of a message: the longest text that nothing else has added. */
const textPartValue = (parts: readonly Part[]): TextPart | undefined =>
  parts
    .filter((part) => part.type === "text")
    .filter(({ synthetic, ignored }) => !synthetic && !ignored)
    .reduce<TextPart | undefined>(
      (longest, part) => (part.text.length > (longest?.text.length ?? -1) ? part : longest),
      undefined,
    );

interface Pill {
  readonly part: Omit<FilePromptPart, "start" | "end"> | Omit<AgentPromptPart, "start" | "end">;
  readonly start: number;
  readonly end: number;
}

function belowDirectory(path: string, directory: string | undefined): string {
  const folder = directory?.replace(/[/\\]+$/, "");
  // The character after the folder must be a separator: with "/w", "/w/a.md" becomes "a.md", but
  // "/work/a.md" stays whole.
  const isBelow =
    folder !== undefined && path.startsWith(folder) && /^[/\\]/.test(path.slice(folder.length));
  return isBelow ? path.slice(folder.length + 1) : path;
}

function filePill({ source, url }: FilePart, directory: string | undefined): Pill | undefined {
  // Files attached from the context have no source: they never stood in the text, so they give no
  // pill.
  if (!source) return undefined;
  const { value: content, start, end } = source.text;
  const path = content.startsWith("@") ? content.slice(1) : source.path || content;
  const selection = selectionFromFileUrl(url);
  const part = { type: "file", path: belowDirectory(path, directory), content } as const;
  return { part: { ...part, ...(selection && { selection }) }, start, end };
}

function agentPill({ name, source }: AgentPart): Pill | undefined {
  if (!source) return undefined;
  return { part: { type: "agent", name, content: source.value }, ...source };
}

/** Turns a sent message back into what was in the field. */
export function extractPromptFromParts(
  parts: readonly Part[],
  options: { directory?: string | undefined; attachmentName?: string } = {},
): Prompt {
  const { directory, attachmentName = "attachment" } = options;
  const text = textPartValue(parts)?.text ?? "";
  const pills = parts
    .flatMap((part) => {
      if (part.type === "file") return filePill(part, directory) ?? [];
      return part.type === "agent" ? (agentPill(part) ?? []) : [];
    })
    .sort((a, b) => a.start - b.start || a.end - b.end);
  const images = parts.flatMap((part): ImagePromptPart[] => {
    // A source would make it a pill, and a file attached by its path has no data address; neither
    // may come back as an image.
    if (part.type !== "file" || part.source || !part.url.startsWith("data:")) return [];
    const { id, mime, url: dataUrl, filename = attachmentName } = part;
    return [{ type: "image", id, filename, mime, dataUrl }];
  });

  const prompt: PromptPart[] = [];
  // Everything before this place in the text is already in the prompt. It only moves forward, so
  // no character is taken twice.
  let read = 0;
  const addText = (end: number) => {
    const content = text.slice(read, end);
    if (content) prompt.push({ type: "text", content, start: read, end });
  };
  for (const { part, start, end } of pills) {
    const { content } = part;
    if (start < 0 || end < start || !content) continue;
    const isInPlace = start >= read && text.slice(start, end) === content;
    // Searching from `read` gives two pills with the same content two different places, in their
    // order.
    const place = isInPlace ? start : text.indexOf(content, read);
    if (place < 0) continue;
    // The text before the pill has to be added while `read` still marks where it begins.
    addText(place);
    read = place + content.length;
    prompt.push({ ...part, start: place, end: read });
  }
  addText(text.length);
  return [...(prompt.length > 0 ? prompt : DEFAULT_PROMPT), ...images];
}
