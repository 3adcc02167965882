import { withoutHyphens } from "./without-hyphens";

const isCut = (box: Element) =>
  box.scrollWidth > box.clientWidth || box.scrollHeight > box.clientHeight;

/** What a cell has no room for is read where the pointer rests on it. */
export function tellWhole({ target }: PointerEvent) {
  const cell = target instanceof Element ? target.closest("td") : undefined;
  if (!cell) return;
  const text = cell.querySelector(".mdx-table-words") ?? cell;
  if (isCut(text)) cell.title = withoutHyphens(cell.textContent ?? "");
  else cell.removeAttribute("title");
}
