import { pause } from "../foundation/pause";

/** Set while a key press, or the click that it makes, is dealt with: nothing that the agent opens is. */
let isByKey = false;

function note(event: KeyboardEvent | MouseEvent): void {
  const isPress = event instanceof KeyboardEvent ? /^(Enter| )$/.test(event.key) : !event.detail;
  if (!isPress) return;
  isByKey = true;
  setTimeout(() => {
    isByKey = false;
  });
}
addEventListener("keydown", note, true);
addEventListener("click", note, true);

const STEP_MS = 50;
const PATIENCE_MS = 3_000;

const shownPanel = () =>
  [...document.querySelectorAll<HTMLElement>("#review-panel [role=tabpanel]")].find((panel) =>
    panel.checkVisibility(),
  );
const hasDialog = () => document.querySelector("[data-dialog-layer]") !== null;

/**
 * Whoever opens something in the side panel by a key goes on there, past all that lies between. To be
 * called at the press; what it gives, once the tab is open.
 */
export function followIntoPanel(): () => void {
  if (!isByKey) return () => {};
  const stop = new AbortController();
  async function follow() {
    // Another press says that one is busy elsewhere by now.
    for (const press of ["keydown", "pointerdown"]) {
      addEventListener(press, () => stop.abort(), { capture: true, signal: stop.signal });
    }
    let isFree = false;
    for (let waited = 0; waited < PATIENCE_MS && !stop.signal.aborted; waited += STEP_MS) {
      await pause(STEP_MS);
      // A dialog that has just gone still gives the focus back to what opened it.
      const wasFree = isFree;
      isFree = !hasDialog();
      const panel = isFree && wasFree ? shownPanel() : undefined;
      if (!panel || stop.signal.aborted) continue;
      stop.abort();
      // What opened may have led the keys to its own control by now.
      if (panel.contains(document.activeElement)) continue;
      if (panel.tabIndex < 0) panel.tabIndex = -1;
      // What just opened needs no frame to be seen; who comes back to it by Tab gets one.
      panel.dataset.led = "true";
      panel.addEventListener("blur", () => delete panel.dataset.led, { once: true });
      panel.focus({ preventScroll: true });
    }
  }
  // After the press itself.
  return () => void setTimeout(follow);
}
