interface InText {
  readonly content: string;
  /** Offsets in the text of the whole prompt. */
  readonly start: number;
  readonly end: number;
}

export interface FileSelection {
  readonly startLine: number;
  readonly startChar: number;
  readonly endLine: number;
  readonly endChar: number;
}

type TextPromptPart = InText & { readonly type: "text" };
export type FilePromptPart = InText & {
  readonly type: "file";
  readonly path: string;
  readonly selection?: FileSelection;
};
export type AgentPromptPart = InText & { readonly type: "agent"; readonly name: string };
export interface ImagePromptPart {
  readonly type: "image";
  readonly id: string;
  readonly filename: string;
  readonly mime: string;
  readonly dataUrl: string;
}

/** A piece of what the user writes to the agent. */
export type PromptPart = TextPromptPart | FilePromptPart | AgentPromptPart | ImagePromptPart;

export type Prompt = readonly PromptPart[];

export const DEFAULT_PROMPT: Prompt = [{ type: "text", content: "", start: 0, end: 0 }];

/** What the field shows of a prompt; places in it are offsets in this text. */
export const promptText = (prompt: Prompt): string =>
  prompt.map((part) => (part.type === "image" ? "" : part.content)).join("");

/** The prompt with more text at its end. */
export function withText(prompt: Prompt, text: string): Prompt {
  const last = prompt.at(-1);
  const start = promptText(prompt).length;
  const end = start + text.length;
  return last?.type === "text"
    ? [...prompt.slice(0, -1), { ...last, content: last.content + text, end }]
    : [...prompt, { type: "text", content: text, start, end }];
}

/** All of them in one, with a blank line between their texts. */
export const joinedPrompts = (prompts: readonly Prompt[]): Prompt =>
  prompts.reduce((all, prompt) => {
    if (isPromptEqual(all, DEFAULT_PROMPT)) return prompt;
    if (isPromptEqual(prompt, DEFAULT_PROMPT)) return all;
    const between = promptText(all) && promptText(prompt) ? "\n\n" : "";
    return prompt.reduce(withPart, withText(all, between));
  });

function withPart(prompt: Prompt, part: PromptPart): Prompt {
  if (part.type === "text") return withText(prompt, part.content);
  if (part.type === "image") return [...prompt, part];
  const start = promptText(prompt).length;
  return [...prompt, { ...part, start, end: start + part.content.length }];
}

/** What stands behind a prompt that the other one begins with; nothing where that was written over. */
export function promptBehind(first: Prompt, now: Prompt): Prompt | undefined {
  const [before, text] = [promptText(first), promptText(now)];
  if (!text.startsWith(before)) return undefined;
  const from = text.length - text.slice(before.length).trimStart().length;
  const pictures = new Set(first.flatMap((part) => (part.type === "image" ? part.id : [])));
  return now
    .flatMap((part): Prompt => {
      if (part.type === "image") return pictures.has(part.id) ? [] : [part];
      if (part.end <= from) return [];
      return [
        part.type === "text"
          ? { ...part, content: text.slice(Math.max(from, part.start), part.end) }
          : part,
      ];
    })
    .reduce(withPart, DEFAULT_PROMPT);
}

const selectionText = (selection: FileSelection | undefined) =>
  selection &&
  [selection.startLine, selection.startChar, selection.endLine, selection.endChar].join();

function isPartEqual(a: PromptPart, b: PromptPart): boolean {
  if (a.type === "text" && b.type === "text") return a.content === b.content;
  if (a.type === "agent" && b.type === "agent") return a.name === b.name;
  if (a.type === "image" && b.type === "image") return a.id === b.id;
  if (a.type !== "file" || b.type !== "file") return false;
  return a.path === b.path && selectionText(a.selection) === selectionText(b.selection);
}

/** Whether two prompts say the same, wherever their parts stand. */
export const isPromptEqual = (a: Prompt, b: Prompt): boolean =>
  a.length === b.length &&
  a.every((part, index) => {
    const other = b[index];
    return other !== undefined && isPartEqual(part, other);
  });

export const clonePrompt = (prompt: Prompt): PromptPart[] =>
  prompt.map((part) =>
    part.type === "file" && part.selection
      ? { ...part, selection: { ...part.selection } }
      : { ...part },
  );
