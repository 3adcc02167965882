/*
 * Places in the field are offsets in the prompt's text. A pill counts as its text, and the caret never
 * stands inside one.
 */

function selectedRange(editor: HTMLElement): Range | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return range && editor.contains(range.startContainer) ? range : undefined;
}

/** The last place that the caret can take: a last line feed only makes the line before it visible. */
function lastPlace({ textContent: text, lastChild }: HTMLElement): number {
  return text.endsWith("\n") && lastChild instanceof Text ? text.length - 1 : text.length;
}

/** Where the selection begins; nothing when it is elsewhere on the page. */
export function getCursorPosition(editor: HTMLElement): number | undefined {
  const range = selectedRange(editor);
  if (!range) return undefined;
  const before = new Range();
  before.setStart(editor, 0);
  before.setEnd(range.startContainer, range.startOffset);
  return Math.min(before.toString().length, lastPlace(editor));
}

/** What is selected, also where the browser leaves it out. */
export const selectedText = (editor: HTMLElement): string =>
  selectedRange(editor)?.toString() ?? "";

export const isCaret = (editor: HTMLElement): boolean => selectedRange(editor)?.collapsed ?? false;

/** Whether nothing follows the selection, not even what makes an empty line visible. */
export function endsField(editor: HTMLElement): boolean {
  const after = selectedRange(editor)?.cloneRange();
  after?.collapse();
  after?.setEnd(editor, editor.childNodes.length);
  return after?.toString() === "";
}

function pointAt(editor: HTMLElement, position: number): [node: Node, offset: number] {
  let rest = Math.max(0, Math.min(position, lastPlace(editor)));
  for (const [index, node] of [...editor.childNodes].entries()) {
    const length = node.textContent?.length ?? 0;
    if (rest > length) rest -= length;
    else if (node instanceof Text) return [node, rest];
    else return [editor, rest > 0 ? index + 1 : index];
  }
  return [editor, editor.childNodes.length];
}

export function selectText(editor: HTMLElement, start: number, end: number): void {
  getSelection()?.setBaseAndExtent(...pointAt(editor, start), ...pointAt(editor, end));
}

export const setCursorPosition = (editor: HTMLElement, position: number): void =>
  selectText(editor, position, position);

/** Browsers scroll to a caret that the user moves, but not to one that was put somewhere. */
export function revealCaret(editor: HTMLElement): void {
  const range = selectedRange(editor);
  const scroller = editor.parentElement;
  if (!range || !scroller) return;
  if (getCursorPosition(editor) === lastPlace(editor)) {
    scroller.scrollTop = scroller.scrollHeight;
    return;
  }
  const [caret = range.getBoundingClientRect()] = range.getClientRects();
  if (caret.height === 0) return;
  const view = scroller.getBoundingClientRect();
  const { scrollPaddingTop, scrollPaddingBottom } = getComputedStyle(scroller);
  const above = view.top + Number.parseFloat(scrollPaddingTop) - caret.top;
  const below = caret.bottom - view.bottom + Number.parseFloat(scrollPaddingBottom);
  if (above > 0) scroller.scrollTop -= above;
  else if (below > 0) scroller.scrollTop += below;
}
