import type { GetHoveredLine } from "../file/props";
import type { Line } from "../lines/line-at";

/** The "+" beside the line under the pointer. */
export function createHoverCommentUtility(
  label: string,
  hovered: GetHoveredLine,
  onPick: (line: Line) => void,
): HTMLElement {
  const button = document.createElement("button");
  button.type = "button";
  button.className = "line-comment-add";
  button.textContent = "+";
  button.ariaLabel = label;
  // A press would begin another selection, and the current one is what gets the comment.
  for (const type of ["pointerdown", "mousedown"]) {
    button.addEventListener(type, (event) => {
      event.preventDefault();
      event.stopPropagation();
    });
  }
  button.addEventListener("click", (event) => {
    event.preventDefault();
    event.stopPropagation();
    const line = hovered();
    if (line) onPick(line);
  });
  return button;
}
