import { pause } from "../foundation/pause";
import { groupBy } from "../foundation/values";
import { focusables } from "../kit/focusable";
import { scrollKey } from "../kit/scroll-view/scroll-key";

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
const RETURN_MS = 500;

export const PANEL = '#review-panel [data-slot="tabs-content"]';
/** Below its heads and filters. */
const WORK_TO_DO = '[data-slot="review-body"] .tolvo-work-screen-scroll';
export const shownPanel = () =>
  [...document.querySelectorAll<HTMLElement>(PANEL)].find((panel) => panel.checkVisibility());
export const hasDialog = () => document.querySelector("[data-dialog-layer]") !== null;

const nameOf = (control: HTMLElement) => control.ariaLabel ?? control.textContent ?? "";

interface Opener {
  /** A panel that is closed would else be kept as a whole. */
  readonly control: WeakRef<HTMLElement>;
  /** What follows it in the order of Tab, by its name, with itself as the first. */
  readonly following: readonly string[];
}

/** By the id of a panel, the control in it that opened something. */
const openers = new Map<string, Opener>();

function keepOpener() {
  const control = document.activeElement;
  const panel = control?.closest(PANEL);
  if (!(control instanceof HTMLElement) || !panel) return;
  const all = focusables(panel);
  const following = all.slice(all.indexOf(control)).map(nameOf);
  openers.set(panel.id, { control: new WeakRef(control), following });
}

/**
 * A panel may be drawn anew, and what was done meanwhile has left it: then comes what followed. A name that
 * several controls share tells nothing.
 */
function nextIn(panel: HTMLElement, following: readonly string[]): HTMLElement | undefined {
  const before = groupBy(following, (name) => name);
  const now = groupBy(focusables(panel), nameOf);
  const next = following.find(
    (name) => before.get(name)?.length === 1 && now.get(name)?.length === 1,
  );
  return now.get(next ?? "")?.[0];
}

/** A tab has closed, and the focus with it: keys go on where it was opened from, else at the tab now shown. */
export async function returnIntoPanel(): Promise<void> {
  const isLost = () => document.activeElement === document.body && !hasDialog();
  for (let waited = 0; waited < RETURN_MS; waited += STEP_MS) {
    await pause(STEP_MS);
    if (!isLost()) return;
    const panel = shownPanel();
    const opener = openers.get(panel?.id ?? "");
    if (!panel || !opener) break;
    const former = opener.control.deref();
    const control = former?.isConnected ? former : nextIn(panel, opener.following);
    if (control) return control.focus();
  }
  document.querySelector<HTMLElement>("#review-panel [role=tab][data-selected]")?.focus();
}

const isScroller = (element: Element) =>
  element.scrollHeight > element.clientHeight &&
  /auto|scroll/.test(getComputedStyle(element).overflowY);

function leadInto(place: HTMLElement) {
  if (place.tabIndex < 0) place.tabIndex = -1;
  // What just opened needs no frame to be seen; who comes back to it by Tab gets one.
  place.dataset.led = "true";
  place.addEventListener("blur", () => delete place.dataset.led, { once: true });
  place.focus({ preventScroll: true });
}

/** Keys go on in a panel that has just come into sight. */
export function enterPanel(panel: HTMLElement): void {
  const place = panel.querySelector<HTMLElement>(WORK_TO_DO) ?? panel;
  const left = new AbortController();
  const { signal } = left;
  place.addEventListener("blur", () => left.abort(), { signal });
  // Keys scroll what has the focus or is around it, but a panel's rows and pages scroll within it.
  place.addEventListener(
    "keydown",
    (event) => {
      if (event.target !== place || !scrollKey(event) || isScroller(place)) return;
      const inner = [...place.querySelectorAll<HTMLElement>("*")].find(isScroller);
      if (inner) leadInto(inner);
    },
    { signal },
  );
  leadInto(place);
}

/**
 * Whoever opens something in the side panel by a key goes on there, past all that lies between. To be
 * called at the press; what it gives, once the tab is open.
 */
export function followIntoPanel(): () => void {
  keepOpener();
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
      enterPanel(panel);
    }
  }
  // After the press itself.
  return () => void setTimeout(follow);
}
