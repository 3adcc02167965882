import * as KitDialog from "@kobalte/core/dialog";
import { createContext, onCleanup, onMount, type ParentProps, useContext } from "solid-js";
import "./layer.css";

const stackingOrder = (layer: number) => 50 + 10 * layer;

const LayerContext = createContext<number>();

/** The stacking order of the dialog around the caller; a popup opened from it takes at least this. */
export function useDialogStackingOrder() {
  const layer = useContext(LayerContext);
  return layer === undefined ? 0 : stackingOrder(layer);
}

interface ModalLayerProps {
  layer: number;
  open: boolean;
  opener: Element | null;
  onDismiss: () => void;
}

/** One dialog on the page: its overlay, and the place for its frame. */
export function ModalLayer(props: ParentProps<ModalLayerProps>) {
  return (
    <KitDialog.Root
      modal
      forceMount
      open={props.open}
      onOpenChange={(open) => {
        if (!open) props.onDismiss();
      }}
    >
      <FocusReturn to={props.opener} />
      <KitDialog.Portal>
        <KitDialog.Overlay
          data-component="dialog-overlay"
          style={{ "z-index": stackingOrder(props.layer) }}
          onClick={() => props.onDismiss()}
        />
        <div data-dialog-layer={props.layer} style={{ "z-index": stackingOrder(props.layer) }}>
          <LayerContext.Provider value={props.layer}>{props.children}</LayerContext.Provider>
        </div>
      </KitDialog.Portal>
    </KitDialog.Root>
  );
}

/**
 * The control kit gives the focus back to a trigger; here that is whatever had it before, or what
 * took its place under the same id.
 */
function FocusReturn(props: { to: Element | null }) {
  const dialog = KitDialog.useDialogContext();
  const { to } = props;
  if (!(to instanceof HTMLElement)) return null;
  onMount(() => dialog.setTriggerRef(to));
  onCleanup(() => {
    const successor = to.isConnected ? null : document.getElementById(to.id);
    if (successor) dialog.setTriggerRef(successor);
  });
  return null;
}
