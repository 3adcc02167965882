import { type Accessor, createEffect, onCleanup } from "solid-js";

/** A floating surface and the element that it opened from; neither exists before it is mounted. */
export interface PopoverLayer {
  content: () => HTMLElement | undefined;
  trigger: () => HTMLElement | undefined;
  /** Set for the popup of a select or a menu: it closes on Escape before the popovers do. */
  isPopup?: boolean;
  /** Set for what keeps the focus inside: a dialog that comes above it could not be typed in. */
  letGoOfFocus?: () => void;
}

/**
 * The surfaces open on the page, in the order in which they opened: popovers, and the popups of
 * selects and menus. Whoever handles Escape or a press outside first looks here for something
 * further inside.
 */
export const tolvoPopoverLayers = new Set<PopoverLayer>();

/** Keeps a surface among the open ones while it is open. */
export function trackPopoverLayer(layer: PopoverLayer, isOpen: Accessor<boolean>) {
  createEffect(() => {
    if (!isOpen()) return;
    tolvoPopoverLayers.add(layer);
    onCleanup(() => tolvoPopoverLayers.delete(layer));
  });
}

const tolvoLayerContains = (layer: PopoverLayer, node: Node) =>
  Boolean(layer.content()?.contains(node) || layer.trigger()?.contains(node));

/** Whether the node lies in a surface that was opened from inside the owner, at any depth. */
function tolvoDescendantPortalContains(
  owner: PopoverLayer,
  node: Node,
  visited: Set<PopoverLayer>,
): boolean {
  for (const layer of tolvoPopoverLayers) {
    if (layer === owner || visited.has(layer) || !layer.content()?.contains(node)) continue;
    const trigger = layer.trigger();
    if (!trigger) continue;
    if (tolvoLayerContains(owner, trigger)) return true;
    visited.add(layer);
    if (tolvoDescendantPortalContains(owner, trigger, visited)) return true;
  }
  return false;
}

/** Whether something happening at the node happens inside the surface, as the user sees it. */
const isInsideLayer = (layer: PopoverLayer, node: Node) =>
  tolvoDescendantPortalContains(layer, node, new Set()) || tolvoLayerContains(layer, node);

/** Whether a select or menu that was opened from inside the surface is open. */
function hasOpenPopup(layer: PopoverLayer) {
  return [...tolvoPopoverLayers].some((other) => {
    const trigger = other.trigger();
    return other.isPopup && other !== layer && trigger && isInsideLayer(layer, trigger);
  });
}

/** Whether a surface is open that closes when the focus moves to the element. */
export const closesOthers = (element: HTMLElement) =>
  [...tolvoPopoverLayers].some((layer) => !isInsideLayer(layer, element));

/** Reports presses and moves of the focus that happen outside an open surface. */
export function watchOutside(layer: PopoverLayer, isOpen: Accessor<boolean>, report: () => void) {
  const check = ({ target }: Event) => {
    if (!(target instanceof Node) || isInsideLayer(layer, target)) return;
    // A menu lets no press through to what is beside it, so the press hits the bare page.
    if (target === document.documentElement && hasOpenPopup(layer)) return;
    report();
  };
  /** A press in a PDF reaches that alone: the page only loses the focus to it. */
  const checkEmbedded = () => {
    const { activeElement } = document;
    if (activeElement?.matches("embed, iframe") && !isInsideLayer(layer, activeElement)) report();
  };
  createEffect(() => {
    if (!isOpen()) return;
    for (const type of ["pointerdown", "focusin"]) window.addEventListener(type, check, true);
    window.addEventListener("blur", checkEmbedded);
    onCleanup(() => {
      window.removeEventListener("blur", checkEmbedded);
      for (const type of ["pointerdown", "focusin"]) window.removeEventListener(type, check, true);
    });
  });
}

/**
 * A modal dialog hides what is added to the page later from assistive technology, also a surface
 * opened from the dialog itself, unless it carries this mark at that moment.
 */
export function exposeAboveDialogs(surface: HTMLElement) {
  surface.dataset.kbTopLayer = "";
  setTimeout(() => delete surface.dataset.kbTopLayer);
}
