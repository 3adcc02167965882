import { droppedFiles } from "../../state/prompt/dropped-files";
import {
  type AgentPromptPart,
  DEFAULT_PROMPT,
  type FilePromptPart,
  type FileSelection,
  type Prompt,
  type PromptPart,
} from "../../state/prompt/parts";

/*
 * The field holds texts, with their line feeds in them, and pills. Browsers draw an empty last line
 * only when one more line feed follows: a text that ends with one has two in the field.
 */

type Unplaced<Part> = Omit<Part, "start" | "end">;
export type Pill = Unplaced<FilePromptPart> | Unplaced<AgentPromptPart>;

const selectionFields = ["startLine", "startChar", "endLine", "endChar"] as const;

function element(type: string, content: string): HTMLElement {
  const pill = document.createElement("span");
  pill.textContent = content;
  pill.contentEditable = "false";
  pill.dataset.type = type;
  return pill;
}

export function createPill(part: Pill): HTMLElement {
  const pill = element(part.type, part.content);
  if (part.type === "agent") pill.dataset.name = part.name;
  else {
    pill.dataset.path = part.path;
    const { selection } = part;
    if (selection) pill.dataset.lines = selectionFields.map((field) => selection[field]).join();
  }
  return pill;
}

function readLines(lines: string): FileSelection {
  const [startLine = 0, startChar = 0, endLine = 0, endChar = 0] = lines.split(",").map(Number);
  return { startLine, startChar, endLine, endChar };
}

function readPill({ dataset, textContent: content }: HTMLElement): Pill | undefined {
  const { type, name = "", path = "", lines } = dataset;
  if (type === "agent") return { type, name, content };
  if (type !== "file") return undefined;
  return { type, path, content, ...(lines && { selection: readLines(lines) }) };
}

/** A text with its dropped files as pills: each holds its whole reference, and shows the file's name. */
export function layOutText(text: string): (Node | string)[] {
  let end = 0;
  const nodes = droppedFiles(text).flatMap((file) => {
    const pill = element("dropped", text.slice(file.start, file.end));
    pill.dataset.name = file.name;
    const before = text.slice(end, file.start);
    end = file.end;
    return [before, pill];
  });
  return [...nodes, text.slice(end)];
}

/** What the field holds of a prompt; its pictures stand elsewhere. */
export function layOut(prompt: Prompt): DocumentFragment {
  const fragment = document.createDocumentFragment();
  for (const part of prompt) {
    if (part.type === "text") fragment.append(...layOutText(part.content));
    else if (part.type !== "image") fragment.append(createPill(part));
  }
  if (fragment.textContent?.endsWith("\n")) fragment.append("\n");
  fragment.normalize();
  return fragment;
}

const isBlock = (node: Node) => node instanceof HTMLElement && /^(?:DIV|P)$/.test(node.tagName);

/** Reads the field back, also where the browser has put elements of its own into it. */
export function parseEditor(editor: HTMLElement | DocumentFragment): Prompt {
  const parts: PromptPart[] = [];
  let text = "";
  let end = 0;
  function add(part: Pill | Unplaced<Extract<PromptPart, { type: "text" }>>) {
    const start = end;
    end += part.content.length;
    parts.push({ ...part, start, end });
  }
  function flush() {
    if (text) add({ type: "text", content: text });
    text = "";
  }
  function visit(node: Node) {
    if (node instanceof Text) text += node.data;
    else if (node instanceof HTMLBRElement) text += "\n";
    else if (node instanceof HTMLElement) {
      const pill = readPill(node);
      if (pill) {
        flush();
        add(pill);
      } else node.childNodes.forEach(visit);
    }
  }
  for (const child of editor.childNodes) {
    visit(child);
    if (isBlock(child) && child.nextSibling) text += "\n";
  }
  text = text.replace(/\n$/, "");
  flush();
  return parts.length > 0 ? parts : DEFAULT_PROMPT;
}

/** Whether the field holds nothing but what `layOut` puts there, and the browser's own last break. */
export const isNormalizedEditor = (editor: HTMLElement): boolean =>
  [...editor.childNodes].every(
    (node) =>
      node instanceof Text ||
      (node instanceof HTMLElement && node.dataset.type !== undefined) ||
      (node instanceof HTMLBRElement && node === editor.lastChild),
  );
