import { isPromptEqual, type Prompt } from "../../state/prompt/parts";
import { getCursorPosition, revealCaret, setCursorPosition } from "./caret";
import { isNormalizedEditor, layOut, parseEditor } from "./layout";

/*
 * Edits that the user can undo. Browsers do odd things to pills and to line feeds beside them, which
 * is put right here.
 */

function selectRange(range: AbstractRange) {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
}

/** Puts nodes in place of the selection, and the caret in sight after them. */
export function insert(editor: HTMLElement, ...nodes: (Node | string)[]): boolean {
  const start = getCursorPosition(editor) ?? 0;
  const holder = document.createElement("div");
  holder.append(...nodes);
  const isDone = document.execCommand("insertHTML", false, holder.innerHTML);
  setCursorPosition(editor, start + holder.textContent.length);
  revealCaret(editor);
  return isDone;
}

/** Selects the field from where it differs on, and leaves only what comes there in the wanted contents. */
function selectDifference(editor: HTMLElement, wanted: DocumentFragment) {
  const { lastChild } = editor;
  const end = lastChild instanceof Text && lastChild.data.endsWith("\n") ? lastChild : undefined;
  // A last line feed stays where it is.
  if (end && wanted.lastChild instanceof Text) {
    wanted.lastChild.data = wanted.lastChild.data.replace(/\n$/, "");
  }
  let node = editor.firstChild;
  while (node && node !== end && wanted.firstChild?.isEqualNode(node)) {
    wanted.firstChild.remove();
    node = node.nextSibling;
  }
  const range = new Range();
  range.selectNodeContents(editor);
  if (node) range.setStartBefore(node);
  else range.collapse();
  if (end) range.setEnd(end, end.length - 1);
  const next = wanted.firstChild;
  if (node instanceof Text && next instanceof Text) {
    const length = node === end ? node.length - 1 : node.length;
    let same = 0;
    while (same < length && node.data[same] === next.data[same]) same++;
    next.deleteData(0, same);
    range.setStart(node, same);
  }
  selectRange(range);
}

/** Makes the field show a prompt by changing only what differs; false when the browser won't have it. */
export function change(editor: HTMLElement, prompt: Prompt): boolean {
  const isDone = () =>
    isNormalizedEditor(editor) && isPromptEqual(parseEditor(editor), parseEditor(layOut(prompt)));
  // The second round mends what the browser made of the first one.
  for (let round = 0; round < 2 && !isDone(); round++) {
    const nodes = layOut(prompt);
    selectDifference(editor, nodes);
    insert(editor, nodes);
    editor.normalize();
  }
  return isDone();
}

/** Deletes a line feed without the pill after it; false when there is something else to delete. */
export function deleteLineFeed(editor: HTMLElement, [target]: readonly StaticRange[]): boolean {
  const range = new Range();
  if (!target) return false;
  range.setStart(target.startContainer, target.startOffset);
  range.setEnd(target.endContainer, target.endOffset);
  const [lineFeed, pill] = range.cloneContents().childNodes;
  if (lineFeed?.textContent !== "\n" || !pill) return false;
  const place = getCursorPosition(editor) ?? 0;
  selectRange(range);
  insert(editor, pill);
  setCursorPosition(editor, place);
  return true;
}

/** Where the later text goes on as the earlier one did. */
export function endOfChange(earlier: string, later: string): number {
  const most = Math.min(earlier.length, later.length);
  let same = 0;
  while (same < most && earlier.at(-1 - same) === later.at(-1 - same)) same++;
  return later.length - same;
}
