import * as KitDialog from "@kobalte/core/dialog";
import {
  type ComponentProps,
  createContext,
  onCleanup,
  onMount,
  type ParentProps,
  splitProps,
  useContext,
} from "solid-js";
import { type FocusPlace, placeOf, successorOf } from "../focus-place";
import { focusables } from "../focusable";
import { noteTyping } from "./entered";
import "./layer.css";

const stackingOrder = (layer: number) => 50 + 10 * layer;

interface Layer {
  readonly order: number;
  /** Asked at a click on the overlay. */
  closesBeside: () => boolean;
}

const LayerContext = createContext<Layer>();

/** The stacking order of the dialog around the caller; a popup opened from it takes at least this. */
export function useDialogStackingOrder() {
  return useContext(LayerContext)?.order ?? 0;
}

/** Where a user dismisses a dialog from: beside it one may have clicked by chance. */
export type Dismissal = "beside" | "inside";

interface ModalLayerProps {
  layer: number;
  open: boolean;
  opener: Element | null;
  ref: (layer: HTMLElement) => void;
  onDismiss: (from: Dismissal) => void;
}

/** A form on its way out was sent: a second press would send it again. */
function ignoreWhileClosing(layer: HTMLElement, isOpen: () => boolean) {
  const ignore = (event: Event) => {
    if (isOpen()) return;
    event.preventDefault();
    event.stopPropagation();
  };
  for (const what of ["keydown", "beforeinput", "click", "submit"]) {
    layer.addEventListener(what, ignore, true);
  }
}

/** One dialog on the page: its overlay, and the place for its frame. */
export function ModalLayer(props: ParentProps<ModalLayerProps>) {
  const layer: Layer = { order: stackingOrder(props.layer), closesBeside: () => true };
  return (
    <KitDialog.Root
      modal
      forceMount
      open={props.open}
      onOpenChange={(open) => {
        if (!open) props.onDismiss("inside");
      }}
    >
      <FocusReturn to={props.opener} isFirst={props.layer === 0} />
      <KitDialog.Portal>
        <KitDialog.Overlay
          data-component="dialog-overlay"
          style={{ "z-index": layer.order }}
          onClick={(event) => {
            // The second press of a double click is meant for what opened the dialog.
            if (event.detail < 2 && layer.closesBeside()) props.onDismiss("beside");
          }}
        />
        <div
          ref={(element) => {
            props.ref(element);
            keepFocus(element, () => props.open);
            ignoreWhileClosing(element, () => props.open);
            noteTyping(element);
          }}
          data-dialog-layer={props.layer}
          style={{ "z-index": layer.order }}
        >
          <span ref={turnTab} class="sr-only" data-focus-trap="" />
          <LayerContext.Provider value={layer}>{props.children}</LayerContext.Provider>
          <span ref={turnTab} class="sr-only" data-focus-trap="" />
        </div>
      </KitDialog.Portal>
    </KitDialog.Root>
  );
}

const controlsOf = (layer: Element) =>
  focusables(layer).filter((control) => !("focusTrap" in control.dataset));

/** The control kit lets go of Tab until the popup of a field is gone, which lasts longer than it is open. */
function turnTab(edge: HTMLElement) {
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
function goToEnd(event: KeyboardEvent & { currentTarget: HTMLElement }) {
  const { key, shiftKey, target, currentTarget: frame } = event;
  if (key !== "Tab" || !shiftKey || target !== frame) return;
  event.preventDefault();
  controlsOf(frame).at(-1)?.focus();
}

/** The control kit gives the focus back to what had it last in a dialog, but misses what has it first. */
const tellFocus = () =>
  document.activeElement?.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));

interface ModalContentProps extends ComponentProps<typeof KitDialog.Content<"div">> {
  closesBeside?: boolean | undefined;
}

/** The frame of a dialog. Only a click on the overlay counts as one beside it. */
export function ModalContent(props: ModalContentProps) {
  const [local, content] = splitProps(props, ["closesBeside"]);
  const layer = useContext(LayerContext);
  if (layer) layer.closesBeside = () => local.closesBeside ?? true;
  return (
    <KitDialog.Content
      {...content}
      onKeyDown={goToEnd}
      onOpenAutoFocus={(event) => {
        content.onOpenAutoFocus?.(event);
        queueMicrotask(tellFocus);
      }}
      onPointerDownOutside={(event) => event.preventDefault()}
    />
  );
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
function keepFocus(layer: HTMLElement, isOpen: () => boolean) {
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

const nameOf = (element: Element) => element.ariaLabel ?? element.textContent;

/**
 * The control kit gives the focus back to a trigger; here that is whatever had it before, what took its
 * place under the same id, the next one of its kind in a list that is worked off, or what comes after it;
 * where none of these is there, the field that the page is for.
 */
function FocusReturn(props: { to: Element | null; isFirst: boolean }) {
  const dialog = KitDialog.useDialogContext();
  const { to } = props;
  if (!(to instanceof HTMLElement)) return null;
  const stand = placeOf(to);
  const kind = [...document.querySelectorAll<HTMLElement>(to.localName)].filter(
    (one) => nameOf(one) === nameOf(to),
  );
  const next = kind.slice(kind.indexOf(to));
  const controls = focusables(document.body);
  const place = controls.indexOf(to);
  const after = controls.slice(place + 1);
  // Whoever is asked beside the prompt writes on there, and not in the panel that follows it.
  const part = to.closest("aside, main, nav");
  const near = after.filter((one) => one.closest("aside, main, nav") === part);
  // A page that went as a whole leaves none to go on with: the title bar has nothing to do with it.
  const room = to.closest("main, nav");
  const before = controls
    .slice(0, Math.max(place, 0))
    .filter((one) => one.closest("main, nav") === room);
  onMount(() => dialog.setTriggerRef(to));
  onCleanup(() => {
    // Keys would move the edge of a panel that nobody asked for.
    const isFree = (one: HTMLElement) =>
      one.isConnected && !one.matches(":disabled, [role=separator]") && one.checkVisibility();
    const main = props.isFirst && document.querySelector<HTMLElement>("[data-main-field]");
    const home = main && isFree(main) ? main : undefined;
    if (to === document.body) {
      if (home) dialog.setTriggerRef(home);
      return;
    }
    if (to.isConnected) {
      // It rests while its work runs, and may go then: what stands before it stays.
      const stays = to.matches(":disabled") && before.findLast(isFree);
      if (stays) dialog.setTriggerRef(stays);
      return;
    }
    const isThere = (one: Element) => one.isConnected;
    // Its row may have been read anew, without it once it is settled.
    const found = successorOf(stand);
    const inPlace = found && !stand.order.includes(found) ? found : undefined;
    const successor =
      document.getElementById(to.id) ??
      (inPlace && nameOf(inPlace) === nameOf(to) ? inPlace : undefined) ??
      next.find(isThere) ??
      kind.find(isThere) ??
      (place < 0 ? home : undefined) ??
      inPlace ??
      near.find(isFree) ??
      home ??
      after.find(isFree) ??
      before.findLast(isFree);
    if (successor) dialog.setTriggerRef(successor);
  });
  return null;
}
