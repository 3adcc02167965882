import { onCleanup } from "solid-js";
import { type FocusPlace, placeOf, successorOf } from "../kit/focus-place";
import { enterPanel, hasDialog, PANEL, shownPanel } from "./panel-focus";

/** By then a double press is over, and who took the control away has led the focus on, if he knows better. */
const PATIENCE_MS = 300;
/** A button rests while its work runs. */
const REST_MS = 3_000;

/**
 * What has the focus may leave the page, rest or be covered: keys go on from its place, and not from nowhere.
 * Menus, notices and dialogs lie outside of the page, and lead back to where one was in it.
 */
export function keepLostFocus(page: HTMLElement): void {
  let place: FocusPlace | undefined;
  let isPointing = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function goOn(since: number) {
    if (!place || document.activeElement !== document.body || hasDialog()) return;
    const { control } = place;
    if (control.matches(":disabled") && Date.now() - since < REST_MS) return look(since);
    const panel = control.closest(PANEL);
    const shown = shownPanel();
    // Another tab has come in the place of its own.
    if (panel && shown && panel !== shown) return enterPanel(shown);
    const next = successorOf(place) ?? document.querySelector<HTMLElement>("[data-main-field]");
    next?.focus({ preventScroll: true });
  }
  function look(since: number) {
    clearTimeout(timer);
    timer = setTimeout(() => goOn(since), PATIENCE_MS);
  }

  function onPointerDown() {
    isPointing = true;
    setTimeout(() => {
      isPointing = false;
    });
  }
  function onFocusIn({ target }: FocusEvent) {
    clearTimeout(timer);
    if (target instanceof HTMLElement && page.contains(target)) place = placeOf(target);
  }
  function onFocusOut() {
    if (document.activeElement !== document.body) return;
    // A click beside all controls leaves them on purpose.
    if (isPointing) place = undefined;
    else look(Date.now());
  }
  const stop = new AbortController();
  const { signal } = stop;
  document.addEventListener("pointerdown", onPointerDown, { capture: true, signal });
  document.addEventListener("focusin", onFocusIn, { signal });
  document.addEventListener("focusout", onFocusOut, { signal });
  onCleanup(() => {
    stop.abort();
    clearTimeout(timer);
  });
}
