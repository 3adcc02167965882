import type { AgentPart, FilePart, Part } from "../../../platform/agent-server/client";
import { droppedFiles } from "../../state/prompt/dropped-files";

interface Segment {
  readonly text: string;
  readonly type?: "file" | "agent" | undefined;
}

interface Mention {
  readonly start: number;
  readonly end: number;
  readonly type: Segment["type"];
}

/** Dropped files are shown apart: they leave the words, and so does the line feed or space after them. */
const dropMentions = (text: string): Mention[] =>
  droppedFiles(text).map(({ start, end }) => ({
    start,
    end: /\s/.test(text.charAt(end)) ? end + 1 : end,
    type: undefined,
  }));

/** Cuts a prompt at the files and agents that it names. Of two that overlap the first counts. */
export function highlightSegments(
  text: string,
  references: readonly FilePart[],
  agents: readonly AgentPart[],
): Segment[] {
  const mentions: Mention[] = [
    ...references.flatMap(({ source }) =>
      source ? [{ ...source.text, type: "file" as const }] : [],
    ),
    ...agents.flatMap(({ source }) => (source ? [{ ...source, type: "agent" as const }] : [])),
    ...dropMentions(text),
  ].sort((a, b) => a.start - b.start);

  const segments: Segment[] = [];
  let end = 0;
  for (const { start, end: next, type } of mentions) {
    if (start < end) continue;
    segments.push({ text: text.slice(end, start) });
    if (type) segments.push({ text: text.slice(start, next), type });
    end = next;
  }
  segments.push({ text: text.slice(end) });
  const filled = segments.filter((segment) => segment.text);
  return filled.map((segment, index) =>
    index < filled.length - 1 ? segment : { ...segment, text: segment.text.trimEnd() },
  );
}

/** The parts of a prompt by their place in its view. */
export function readPrompt(parts: readonly Part[]) {
  const texts = parts.filter((part) => part.type === "text");
  const files = parts.filter((part) => part.type === "file");
  const isAttached = ({ url }: FilePart) => url.startsWith("data:");
  const text = texts.find(({ synthetic }) => !synthetic)?.text ?? "";
  return {
    text,
    dropped: droppedFiles(text),
    attachments: files.filter(isAttached),
    references: files.filter((file) => !isAttached(file) && file.source),
    agents: parts.filter((part) => part.type === "agent"),
  };
}
