import type { GetHoveredLine } from "../file/props";
import type { Side } from "../lines/selected-lines";

export interface HoveredLine {
  readonly lineNumber: number;
  readonly side?: Side | undefined;
}

/**
 * The "+" on the hovered line. It follows that line while it is on the page: once the pointer is over
 * the button itself, the renderer knows of no line any more.
 */
export function createHoverCommentUtility(
  label: string,
  hovered: GetHoveredLine,
  onPick: (line: HoveredLine) => void,
): HTMLElement {
  const button = document.createElement("button");
  button.type = "button";
  button.className = "line-comment-add";
  button.textContent = "+";
  button.ariaLabel = label;
  let last: HoveredLine | undefined;
  let isFollowing = false;
  const read = () => {
    last = hovered() ?? last;
  };
  const follow = () => {
    if (!button.isConnected) {
      isFollowing = false;
      return;
    }
    read();
    requestAnimationFrame(follow);
  };
  const start = () => {
    if (isFollowing) return;
    isFollowing = true;
    follow();
  };
  requestAnimationFrame(start);
  for (const type of ["pointerenter", "pointermove"]) button.addEventListener(type, read);
  // A press would begin another selection, and the current one is what gets the comment.
  for (const type of ["pointerdown", "mousedown"]) {
    button.addEventListener(type, (event) => {
      read();
      event.preventDefault();
      event.stopPropagation();
    });
  }
  button.addEventListener("click", (event) => {
    event.preventDefault();
    event.stopPropagation();
    read();
    if (last) onPick(last);
  });
  return button;
}
