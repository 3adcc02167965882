import * as KitDialog from "@kobalte/core/dialog";
import { onCleanup, onMount } from "solid-js";
import { type FocusPlace, placeOf, successorOf } from "../focus-place";
import { focusables } from "../focusable";

const controlsOf = (layer: Element) =>
  focusables(layer).filter((control) => !("focusTrap" in control.dataset));

/** The control kit lets go of Tab until the popup of a field is gone, which lasts longer than it is open. */
export function turnTab(edge: HTMLElement) {
  edge.tabIndex = 0;
  edge.addEventListener("focus", ({ relatedTarget: from }) => {
    const layer = edge.parentElement;
    if (!layer) return;
    const isBackwards = edge === layer.firstElementChild && layer.contains(from as Node | null);
    controlsOf(layer)
      .at(isBackwards ? -1 : 0)
      ?.focus();
  });
}

/** Going backwards from the frame itself would lead to the page behind it. */
export function goToEnd(event: KeyboardEvent & { currentTarget: HTMLElement }) {
  const { key, shiftKey, target, currentTarget: frame } = event;
  if (key !== "Tab" || !shiftKey || target !== frame) return;
  event.preventDefault();
  controlsOf(frame).at(-1)?.focus();
}

/** Notices stand above all dialogs; what a dialog opens comes after it on the page, and counts until it is closed. */
const isAbove = (layer: HTMLElement, target: HTMLElement) =>
  target.closest("[data-kb-top-layer]") !== null ||
  (Boolean(layer.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING) &&
    !target.closest("[data-closed]"));

/** By then a double press is over. */
const PATIENCE_MS = 300;

/**
 * When what has the focus goes away or is disabled, keys would reach the page behind the dialog: its frame has
 * them until they can go on from the same place.
 */
export function keepFocus(layer: HTMLElement, isOpen: () => boolean) {
  const frameOf = () => layer.querySelector<HTMLElement>("[role=dialog]");
  /** Of what had the focus last. */
  let place: FocusPlace | undefined;
  let lost: FocusPlace | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const goOn = () => {
    if (!lost || !isOpen()) return;
    // A button that rests tells by its next change that its work is over.
    if (lost.control.isConnected && lost.control.matches(":disabled")) return;
    if (document.activeElement === frameOf()) successorOf(lost)?.focus({ preventScroll: true });
    lost = undefined;
  };
  const check = () => {
    const { activeElement: active } = document;
    const isLost = isOpen() && (active === document.body || active?.matches(":disabled"));
    if (isLost) {
      lost = place;
      frameOf()?.focus({ preventScroll: true });
    }
    clearTimeout(timer);
    if (lost) timer = setTimeout(goOn, PATIENCE_MS);
  };
  let frame = 0;
  // What comes in its place may take the focus first.
  const observer = new MutationObserver(() => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(check);
  });
  observer.observe(layer, { childList: true, subtree: true, attributeFilter: ["disabled"] });
  let latest: HTMLElement | undefined;
  /** While a dialog opens, the one beneath still takes the focus back: they would call each other without end. */
  let isLeading = false;
  /** Whatever the control kit guards at the moment, nothing behind the dialog in front keeps the focus. */
  const leadBack = ({ target, relatedTarget: from }: FocusEvent) => {
    if (!(target instanceof HTMLElement)) return;
    if (layer.contains(target)) {
      latest = target;
      if (target !== frameOf()) place = placeOf(target);
      // From one end of a long form to the other, the control kit goes without scrolling there.
      const isTurn = from instanceof HTMLElement && "focusTrap" in from.dataset;
      if (isTurn && layer.contains(from)) target.scrollIntoView({ block: "nearest" });
      return;
    }
    const isInFront = [...document.querySelectorAll("[data-dialog-layer]")].at(-1) === layer;
    const isBack = layer.contains(document.activeElement);
    if (isLeading || !isOpen() || !isInFront || isBack || isAbove(layer, target)) return;
    isLeading = true;
    (latest?.isConnected ? latest : frameOf())?.focus({ preventScroll: true });
    isLeading = false;
  };
  document.addEventListener("focusin", leadBack);
  onCleanup(() => {
    observer.disconnect();
    cancelAnimationFrame(frame);
    clearTimeout(timer);
    document.removeEventListener("focusin", leadBack);
  });
}

/** Tells what has the focus. The browser takes it from a button that rests, which may ask something only then. */
export function watchFocus(): () => Element | null {
  let latest: Element | undefined;
  const note = ({ target }: FocusEvent) => {
    if (target instanceof Element) latest = target;
  };
  document.addEventListener("focusin", note, true);
  onCleanup(() => document.removeEventListener("focusin", note, true));
  return () => {
    const { activeElement: active, body } = document;
    return active === body && latest?.isConnected && latest.matches(":disabled") ? latest : active;
  };
}

const nameOf = (element: Element) => element.ariaLabel ?? element.textContent;

/**
 * The control kit gives the focus back to a trigger; here that is whatever had it before, what took its
 * place under the same id, the next one of its kind in a list that is worked off, or what comes after it;
 * where none of these is there, the field that the page is for.
 */
export function FocusReturn(props: { to: Element | null; isFirst: boolean }) {
  const dialog = KitDialog.useDialogContext();
  const { to } = props;
  if (!(to instanceof HTMLElement)) return null;
  const place = placeOf(to);
  const kind = [...document.querySelectorAll<HTMLElement>(to.localName)].filter(
    (one) => nameOf(one) === nameOf(to),
  );
  const next = kind.slice(kind.indexOf(to));
  // A button whose work asks something first rests already.
  const isReached = place.order.includes(to) || to.matches(":disabled");
  onMount(() => dialog.setTriggerRef(to));
  onCleanup(() => {
    const field = document.querySelector<HTMLElement>("[data-main-field]") ?? undefined;
    const home = props.isFirst && field?.checkVisibility() ? field : undefined;
    if (to === document.body) return home && dialog.setTriggerRef(home);
    if (to.isConnected) {
      // It rests while its work runs, and may go then: what stands before it stays.
      const isFree = (one: HTMLElement) => one.checkVisibility() && !one.matches(":disabled");
      const stays = to.matches(":disabled") && place.order.slice(0, place.index).findLast(isFree);
      if (stays) dialog.setTriggerRef(stays);
      return;
    }
    const isThere = (one: Element) => one.isConnected;
    const found = successorOf(place);
    // Its row may have been read anew, without it once it is settled.
    const isSame = found && !place.order.includes(found) && nameOf(found) === nameOf(to);
    const successor =
      document.getElementById(to.id) ??
      (isSame ? found : undefined) ??
      next.find(isThere) ??
      kind.find(isThere) ??
      (isReached ? found : undefined) ??
      home ??
      found;
    if (successor) dialog.setTriggerRef(successor);
  });
  return null;
}
