import type { AgentPart, FilePart, Part } from "../../../platform/agent-server/client";

export interface Segment {
  readonly text: string;
  readonly type?: "file" | "agent" | undefined;
}

interface Mention {
  readonly start: number;
  readonly end: number;
  readonly type: "file" | "agent";
}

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
  ].sort((a, b) => a.start - b.start);

  const segments: Segment[] = [];
  let end = 0;
  for (const mention of mentions) {
    if (mention.start < end) continue;
    segments.push({ text: text.slice(end, mention.start) });
    segments.push({ text: text.slice(mention.start, mention.end), type: mention.type });
    end = mention.end;
  }
  segments.push({ text: text.slice(end) });
  return segments.filter((segment) => segment.text);
}

/** The parts of a prompt by their place in its view. */
export function readPrompt(parts: readonly Part[]) {
  const texts = parts.filter((part) => part.type === "text");
  const files = parts.filter((part) => part.type === "file");
  const isAttached = ({ url }: FilePart) => url.startsWith("data:");
  return {
    text: texts.find(({ synthetic }) => !synthetic)?.text ?? "",
    attachments: files.filter(isAttached),
    references: files.filter((file) => !isAttached(file) && file.source),
    agents: parts.filter((part) => part.type === "agent"),
  };
}
