import morphdom from "morphdom";
import { pause } from "../../foundation/pause";
import { showCode } from "../../viewers/highlighting/coloured-code";
import { DISPLAY_FORMULA, FORMULA } from "../../viewers/markdown/formulas";
import { showFormula } from "../../viewers/markdown/show-formula";
import type { Block } from "./blocks";
import { addCopyButtons, type CopyLabels } from "./code-copy";
import { keepDrawing, takeDrawing } from "./kept-drawings";
import { markCodeLinks } from "./links";
import { frameTables } from "./tables";

/** How long drawing may hold the page at a time: hardly any answer needs more than one such slice. */
const SLICE_MS = 16;

const CODE = "pre > code";
const FORMULAS = `:is(.${FORMULA}, .${DISPLAY_FORMULA})`;
const UNDRAWN = `:is(${CODE}, ${FORMULAS}):not([data-drawn])`;

const languageOf = (code: Element) => /(?<=^language-).*/.exec(code.className)?.[0] ?? "";

/** Code and formulas draw themselves from their text; tells whether an element was one of them. */
function drawFromText(place: HTMLElement, from: Element): boolean {
  const text = from.textContent;
  if (place.matches(CODE)) showCode(place, languageOf(from), text.replace(/\n$/, ""));
  else if (place.matches(FORMULAS)) showFormula(place, text);
  else return false;
  place.className = from.className;
  place.dataset.drawn = "";
  return true;
}

/** Changes only what differs: what the user selected stays selected, a button keeps its state. */
function morph(place: HTMLElement, contents: DocumentFragment) {
  const next = document.createElement("div");
  next.append(contents);
  morphdom(place, next, {
    childrenOnly: true,
    onBeforeElUpdated(from, to) {
      if (from.localName === "button" || from.isEqualNode(to)) return false;
      return from.dataset.drawn === undefined || !drawFromText(from, to);
    },
  });
}

function codeFrame(labels: CopyLabels): DocumentFragment {
  const contents = document.createDocumentFragment();
  contents.append(document.createElement("pre"));
  contents.firstElementChild?.append(document.createElement("code"));
  addCopyButtons(contents, labels);
  return contents;
}

/** Draws a text in an element: only the blocks that changed, and as many at a time as the page can bear. */
export function createDrawing(
  root: HTMLElement,
  parse: (markdown: string) => DocumentFragment,
  getLabels: () => CopyLabels,
) {
  const drawn: string[] = [];
  let turn = 0;
  /** The text that stands there, once all of it does. */
  let whole: string | undefined;

  function drawCode(place: HTMLElement, { language, text }: NonNullable<Block["code"]>) {
    const isCode = place.firstElementChild?.matches("[data-component=markdown-code]");
    if (!isCode || place.childElementCount > 1) place.replaceChildren(codeFrame(getLabels()));
    const code = place.querySelector("code");
    if (code) showCode(code, language, text);
    code?.setAttribute("data-drawn", "");
  }

  function drawMarkdown(place: HTMLElement, source: string) {
    const contents = parse(source);
    markCodeLinks(contents);
    addCopyButtons(contents, getLabels());
    frameTables(contents);
    morph(place, contents);
    for (const text of place.querySelectorAll<HTMLElement>(UNDRAWN)) drawFromText(text, text);
  }

  function drawBlock(place: HTMLElement, { source, code }: Block) {
    try {
      if (code) drawCode(place, code);
      else drawMarkdown(place, source);
    } catch {
      // Quotes nested a thousand times, for instance: the words can still be read, line by line.
      const lines = source.split("\n").flatMap((line) => [line, document.createElement("br")]);
      place.replaceChildren(...lines.slice(0, -1));
    }
  }

  async function draw(text: string, blocks: readonly Block[]) {
    turn++;
    whole = undefined;
    const current = turn;
    let start = performance.now();
    for (const [index, block] of blocks.entries()) {
      if (drawn[index] === block.source) continue;
      const place = root.children[index] ?? root.appendChild(document.createElement("div"));
      if (place instanceof HTMLElement) drawBlock(place, block);
      drawn[index] = block.source;
      if (index === blocks.length - 1 || performance.now() - start < SLICE_MS) continue;
      await pause();
      if (turn !== current) return;
      start = performance.now();
    }
    drawn.length = blocks.length;
    while (root.children.length > blocks.length) root.lastElementChild?.remove();
    whole = text;
  }

  return {
    draw,
    /** Brings back a text that was drawn before; the next `draw` changes what differs. */
    restore(text: string) {
      const drawing = takeDrawing(text);
      if (!drawing) return;
      root.replaceChildren(...drawing.places);
      drawn.push(...drawing.sources);
    },
    /** Puts the text aside when its place is given up. */
    keep() {
      turn++;
      if (!whole) return;
      const places = [...root.children];
      // Kept elements that are still attached would keep the whole former screen in memory.
      root.replaceChildren();
      keepDrawing(whole, { sources: drawn, places });
    },
  };
}
