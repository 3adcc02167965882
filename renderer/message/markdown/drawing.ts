import morphdom from "morphdom";
import { pause } from "../../foundation/pause";
import { showCode } from "../../viewers/highlighting/coloured-code";
import { DISPLAY_FORMULA, FORMULA } from "../../viewers/markdown/formulas";
import { showFormula } from "../../viewers/markdown/show-formula";
import { addCopyButtons, type CopyLabels } from "./code-copy";
import { markCodeLinks } from "./links";
import { frameTables } from "./tables";

/** How long drawing may hold the page at a time. */
const SLICE_MS = 8;

const CODE = "pre > code";
const FORMULAS = `:is(.${FORMULA}, .${DISPLAY_FORMULA})`;
const UNDRAWN = `:is(${CODE}, ${FORMULAS}):not([data-drawn])`;

const languageOf = (code: Element) => /(?<=^language-).*/.exec(code.className)?.[0] ?? "";
const textOf = (code: Element) => code.textContent.replace(/\n$/, "");

/** Code and formulas draw themselves from their text; tells whether an element was one of them. */
function drawFromText(place: HTMLElement, text: Element): boolean {
  if (place.matches(CODE)) showCode(place, languageOf(text), textOf(text));
  else if (place.matches(FORMULAS)) showFormula(place, text.textContent);
  else return false;
  place.className = text.className;
  place.dataset.drawn = "";
  return true;
}

/** Changes only what differs: what the user selected stays selected, a button keeps its state. */
function morph(block: HTMLElement, contents: DocumentFragment) {
  const next = document.createElement("div");
  next.append(contents);
  morphdom(block, next, {
    childrenOnly: true,
    onBeforeElUpdated(from, to) {
      if (from.isEqualNode(to) || from.localName === "button") return false;
      return !(from.dataset.drawn === "" && drawFromText(from, to));
    },
  });
}

/**
 * Returns what draws a text in an element, given the sources of its blocks: only those that changed,
 * and as many at a time as the page can bear.
 */
export function createDrawing(
  root: HTMLElement,
  parse: (markdown: string) => DocumentFragment,
  getLabels: () => CopyLabels,
) {
  const drawn: string[] = [];
  let turn = 0;

  function drawBlock(block: HTMLElement, source: string) {
    try {
      const contents = parse(source);
      markCodeLinks(contents);
      addCopyButtons(contents, getLabels());
      frameTables(contents);
      morph(block, contents);
      for (const place of block.querySelectorAll<HTMLElement>(UNDRAWN)) drawFromText(place, place);
    } catch {
      // Quotes nested a thousand times, for instance: the words can still be read.
      block.textContent = source;
    }
  }

  return async function draw(blocks: readonly string[]) {
    turn++;
    const current = turn;
    let start = performance.now();
    for (const [index, source] of blocks.entries()) {
      if (drawn[index] === source) continue;
      const place = root.children[index] ?? root.appendChild(document.createElement("div"));
      if (place instanceof HTMLElement) drawBlock(place, source);
      drawn[index] = source;
      if (performance.now() - start < SLICE_MS) continue;
      await pause();
      if (turn !== current) return;
      start = performance.now();
    }
    drawn.length = blocks.length;
    while (root.children.length > blocks.length) root.lastElementChild?.remove();
  };
}
