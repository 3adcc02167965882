/*
 * Puts copy buttons on code blocks and makes them work on plain DOM nodes, without components. One
 * function builds the frames; the other listens at the root and finds the code through the
 * button's parent, so button and block must stay in the same frame. Each copied button has its own
 * timer, and the returned function removes the listener and the timers.
 */
import icons from "../../kit/icons/icons.json";
import { COPIED_MS, writeClipboard } from "../clipboard";

export interface CopyLabels {
  readonly copy: string;
  readonly copied: string;
}

/**
 * Has to match the slot that `createCopyButton` sets, or clicks find no button.
 */
const BUTTON = '[data-slot="markdown-copy-button"]';
/**
 * Elements made without this namespace would be unknown HTML and draw nothing.
 */
const SVG = "http://www.w3.org/2000/svg";

function createIcon(drawing: string, slot: string): HTMLElement {
  const icon = document.createElement("div");
  Object.assign(icon.dataset, { component: "icon", size: "small", slot });
  const picture = document.createElementNS(SVG, "svg");
  picture.dataset.slot = "icon-svg";
  picture.setAttribute("fill", "none");
  picture.setAttribute("viewBox", "0 0 20 20");
  picture.setAttribute("aria-hidden", "true");
  picture.innerHTML = drawing;
  icon.append(picture);
  return icon;
}

function setCopyState(button: HTMLElement, labels: CopyLabels, copied: boolean) {
  const label = copied ? labels.copied : labels.copy;
  button.ariaLabel = label;
  button.dataset.tooltip = label;
  if (copied) button.dataset.copied = "true";
  else delete button.dataset.copied;
}

function createCopyButton(labels: CopyLabels): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  Object.assign(button.dataset, {
    component: "icon-button",
    variant: "secondary",
    size: "small",
    slot: "markdown-copy-button",
  });
  button.append(createIcon(icons.copy, "copy-icon"), createIcon(icons.check, "check-icon"));
  setCopyState(button, labels, false);
  return button;
}

/** Gives each block of code a frame with a button that copies it. */
export function addCopyButtons(root: ParentNode, labels: CopyLabels) {
  for (const block of root.querySelectorAll("pre")) {
    const frame = document.createElement("div");
    frame.dataset.component = "markdown-code";
    // The frame takes the block's place before the block moves into it. The other way round, the
    // frame would have to be put inside itself, which the DOM refuses with an error.
    block.replaceWith(frame);
    frame.append(block, createCopyButton(labels));
  }
}

/** One listener serves all buttons under the root, those to come included. */
export function setupCodeCopy(root: HTMLElement, getLabels: () => CopyLabels): () => void {
  const resets = new Map<HTMLElement, ReturnType<typeof setTimeout>>();

  // A drawing that comes back may have left right after a copy, or speak another language.
  for (const button of root.querySelectorAll<HTMLElement>(BUTTON)) {
    setCopyState(button, getLabels(), false);
  }

  async function onClick(event: MouseEvent) {
    // A click may land on the drawing inside the button, which is an SVG element and no
    // HTMLElement; `closest` climbs from there.
    if (!(event.target instanceof Element)) return;
    const button = event.target.closest<HTMLElement>(BUTTON);
    const code = button?.parentElement?.querySelector("code")?.textContent;
    if (!button || !code || !(await writeClipboard(code))) return;
    setCopyState(button, getLabels(), true);
    // A second copy after 1.5 seconds starts the time anew: the mark goes at 3.5 seconds, where
    // the first timer would have taken it away at 2.
    clearTimeout(resets.get(button));
    const reset = setTimeout(() => setCopyState(button, getLabels(), false), COPIED_MS);
    resets.set(button, reset);
  }

  root.addEventListener("click", onClick);
  return () => {
    root.removeEventListener("click", onClick);
    for (const reset of resets.values()) clearTimeout(reset);
  };
}
