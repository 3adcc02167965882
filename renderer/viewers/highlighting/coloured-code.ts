import type { DiffsStreamTokenizer } from "@pierre/diffs";
import { pause } from "../../foundation/pause";
import { CODE_THEME } from "./theme";

type Token = ReturnType<DiffsStreamTokenizer["close"]>["stable"][number];

/** How long colouring may hold the page at a time, and how many lines it reads between two looks at the clock. */
const SLICE_MS = 8;
const SLICE_LINES = 50;

/** Longer lines stay plain: one of them can take seconds. */
const MAX_LINE_LENGTH = 2_000;

let highlighting: Promise<typeof import("./highlighter")> | undefined;

/** The engine is fetched for the first code that has a language. */
async function createTokenizer(language: string): Promise<DiffsStreamTokenizer | undefined> {
  highlighting ??= import("./highlighter");
  const { isKnownLanguage, loadHighlighter } = await highlighting;
  if (!isKnownLanguage(language)) return undefined;
  const highlighter = await loadHighlighter(language);
  return highlighter.createStreamTokenizer({
    lang: language,
    theme: CODE_THEME,
    tokenizeMaxLineLength: MAX_LINE_LENGTH,
    // A busy machine would lose the colours of the first line, which waits for the grammar.
    tokenizeTimeLimit: 0,
  });
}

const ITALIC = 1;
const BOLD = 2;
const UNDERLINE = 4;

function draw({ content, color, fontStyle = 0 }: Token): ChildNode {
  const hasStyle = Boolean(color) || fontStyle > 0;
  if (!hasStyle || !content.trim()) return document.createTextNode(content);
  const piece = document.createElement("span");
  piece.textContent = content;
  piece.style.color = color ?? "";
  if (fontStyle > 0) {
    if (fontStyle & ITALIC) piece.style.fontStyle = "italic";
    if (fontStyle & BOLD) piece.style.fontWeight = "var(--font-weight-strong)";
    if (fontStyle & UNDERLINE) piece.style.textDecoration = "underline";
  }
  return piece;
}

function firstLines(text: string, count: number): string {
  let end = 0;
  for (let line = 0; line < count; line++) {
    end = text.indexOf("\n", end) + 1;
    if (end === 0) return text;
  }
  return text.slice(0, end);
}

interface GrowingCode {
  readonly language: string;
  readonly text: string;
  append(addition: string): void;
}

function createGrowingCode(host: Element, language: string): GrowingCode {
  /** What has no colours yet. */
  const rest = document.createTextNode("");
  let text = "";
  let tokenizer: DiffsStreamTokenizer | undefined;
  /** The unfinished last line, as far as it can be read. */
  let lastLine: ChildNode[] = [];
  let isColouring = false;

  async function colourSlice(reader: DiffsStreamTokenizer) {
    const slice = firstLines(rest.data, SLICE_LINES);
    const { stable, unstable } = await reader.enqueue(slice);
    for (const node of lastLine) node.remove();
    lastLine = unstable.map(draw);
    rest.before(...stable.map(draw), ...lastLine);
    rest.deleteData(0, slice.length);
  }

  async function colour() {
    isColouring = true;
    try {
      tokenizer ??= await createTokenizer(language);
      let start = performance.now();
      while (tokenizer && rest.data) {
        await colourSlice(tokenizer);
        if (performance.now() - start < SLICE_MS) continue;
        await pause();
        start = performance.now();
      }
    } catch (error) {
      console.error("Code stays without colours", error);
    } finally {
      isColouring = false;
    }
  }

  host.replaceChildren(rest);
  return {
    language,
    get text() {
      return text;
    },
    append(addition) {
      text += addition;
      rest.appendData(addition);
      if (language && rest.data && !isColouring) void colour();
    },
  };
}

const shown = new WeakMap<Element, GrowingCode>();

/**
 * Fills an element with code: at once, and with colours as soon as they are known. Code that grew
 * keeps the nodes of its finished lines, and with them what the user selected.
 */
export function showCode(host: Element, language: string, text: string) {
  let code = shown.get(host);
  if (code?.language !== language || !text.startsWith(code.text)) {
    code = createGrowingCode(host, language);
    shown.set(host, code);
  }
  code.append(text.slice(code.text.length));
}
