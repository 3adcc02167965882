import type { JSX } from "solid-js";
import { render } from "solid-js/web";
import { onTestFinished } from "vitest";
import "./styles/base.css";

/** Shows a piece with the base styles until the test ends. */
export function show(piece: () => JSX.Element) {
  const host = document.body.appendChild(document.createElement("div"));
  const dispose = render(piece, host);
  onTestFinished(() => {
    dispose();
    host.remove();
  });
  return host;
}

/** Presses keys without a pause between them: real ones may come late on a busy machine. */
export function pressAtOnce(keys: Iterable<string>) {
  for (const key of keys) {
    const press = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(press);
  }
}

/** Somebody looks into another window: the field is left, and stays the one that is typed in. */
export function leaveWindow() {
  document.activeElement?.dispatchEvent(new FocusEvent("blur"));
}
