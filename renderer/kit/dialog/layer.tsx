import * as KitDialog from "@kobalte/core/dialog";
import {
  type ComponentProps,
  createContext,
  type ParentProps,
  splitProps,
  useContext,
} from "solid-js";
import { noteTyping } from "./entered";
import { FocusReturn, goToEnd, keepFocus, turnTab } from "./focus";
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

/** Ctrl+K is meant for the page. */
const isShortcut = (event: Event) =>
  event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey) && event.key !== "Enter";

/** A form on its way out was sent: a second press would send it again. */
function ignoreWhileClosing(layer: HTMLElement, isOpen: () => boolean) {
  const ignore = (event: Event) => {
    if (isOpen() || isShortcut(event)) return;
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
