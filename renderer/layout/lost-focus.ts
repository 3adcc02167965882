import { onCleanup } from "solid-js";
import { type FocusPlace, placeOf, successorOf } from "../kit/focus-place";
import { enterPanel, hasDialog, PANEL, shownPanel } from "./panel-focus";

/** By then a double press is over, and who took the control away has led the focus on, if he knows better. */
const PATIENCE_MS = 300;
/** A button rests while its work runs, and what takes its place may have to be read first. */
const REST_MS = 20_000;
const READING =
  '[data-component="loading-blocks"], [data-component="place-state"][data-state="waiting"]';
/** A turn of the wheel moves the page for so long. */
const SCROLL_MS = 500;

function isInSight(control: HTMLElement) {
  const { top, bottom } = control.getBoundingClientRect();
  return top >= 0 && bottom <= innerHeight;
}

/**
 * What has the focus may leave the page, rest or be covered: keys go on from its place, and not from nowhere.
 * Menus, notices and dialogs lie outside of the page, and lead back to where one was in it.
 */
export function keepLostFocus(page: HTMLElement): void {
  let place: FocusPlace | undefined;
  /** The tab around it, which may leave the page as a whole. */
  let panel: HTMLElement | null = null;
  let isPointing = false;
  let pointing: ReturnType<typeof setTimeout> | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function goOn(since: number) {
    if (!place || document.activeElement !== document.body || hasDialog()) return;
    const { control, order, parts } = place;
    const left = parts.find(({ element }) => element.isConnected)?.element;
    const isAwaited = control.isConnected
      ? control.matches(":disabled")
      : left?.querySelector(READING);
    if (isAwaited && Date.now() - since < REST_MS) return look(since);
    const shown = shownPanel();
    // Another tab has come in the place of its own.
    if (panel && shown && panel !== shown) return enterPanel(shown);
    const next = successorOf(place) ?? document.querySelector<HTMLElement>("[data-main-field]");
    const isNew = next && !order.includes(next);
    // What has come in its place is read from its top, before anybody types in it.
    if (panel && isNew && (next.matches("input") || !isInSight(next))) return enterPanel(panel);
    next?.focus({ preventScroll: true });
    next?.scrollIntoView({ block: "nearest" });
  }
  function look(since: number) {
    clearTimeout(timer);
    timer = setTimeout(() => goOn(since), PATIENCE_MS);
  }

  /** What is left or goes away meanwhile is done with on purpose. */
  function pointFor(duration: number) {
    isPointing = true;
    clearTimeout(pointing);
    pointing = setTimeout(() => {
      isPointing = false;
    }, duration);
  }
  function onFocusIn({ target }: FocusEvent) {
    clearTimeout(timer);
    if (!(target instanceof HTMLElement) || !page.contains(target)) return;
    place = placeOf(target);
    panel = target.closest(PANEL);
  }
  function onFocusOut() {
    if (document.activeElement !== document.body) return;
    if (isPointing) place = undefined;
    else look(Date.now());
  }
  const stop = new AbortController();
  const { signal } = stop;
  // A click beside all controls; rows that are scrolled out of sight leave the page too.
  document.addEventListener("pointerdown", () => pointFor(0), { capture: true, signal });
  document.addEventListener("wheel", () => pointFor(SCROLL_MS), { passive: true, signal });
  document.addEventListener("focusin", onFocusIn, { signal });
  document.addEventListener("focusout", onFocusOut, { signal });
  onCleanup(() => {
    stop.abort();
    clearTimeout(timer);
  });
}
