import { type ComponentProps, onCleanup, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./resize-handle.css";

type Direction = "horizontal" | "vertical";

export interface ResizeHandleProps extends Omit<ComponentProps<"div">, "onResize"> {
  /** The axis of the pointer: "horizontal" drives a width. */
  direction: Direction;
  /** The side of the pane on which the handle sits. */
  edge?: "start" | "end" | undefined;
  /** In pixels, as all sizes here. */
  size: number;
  min: number;
  max: number;
  onResize: (size: number) => void;
  /** Called when a drag ends below the threshold. */
  onCollapse?: (() => void) | undefined;
  collapseThreshold?: number | undefined;
}

/** Tells the page that a pane is being resized; embedded documents then leave the pointer alone. */
export function setTolvoPaneResizeActive(direction?: Direction) {
  document.documentElement.toggleAttribute("data-tolvo-pane-resizing", direction !== undefined);
  if (direction) document.documentElement.dataset.tolvoPaneResizing = direction;
}

const OWN = [
  "direction",
  "edge",
  "size",
  "min",
  "max",
  "onResize",
  "onCollapse",
  "collapseThreshold",
  "class",
  "classList",
] as const;

export function ResizeHandle(props: ResizeHandleProps) {
  const [local, rest] = splitProps(props, OWN);
  const edge = () => local.edge ?? (local.direction === "horizontal" ? "end" : "start");
  let endDrag: (() => void) | undefined;
  onCleanup(() => endDrag?.());

  function startDrag(event: PointerEvent & { currentTarget: HTMLElement }) {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    endDrag?.();

    const { currentTarget: handle, pointerId } = event;
    const { style } = document.body;
    const { userSelect, overflow } = style;
    const position = ({ clientX, clientY }: PointerEvent) =>
      local.direction === "horizontal" ? clientX : clientY;
    const sign = edge() === "end" ? 1 : -1;
    const origin = position(event);
    const startSize = local.size;
    let size = startSize;

    const listeners = new AbortController();
    const { signal } = listeners;
    const end = () => {
      if (signal.aborted) return;
      listeners.abort();
      endDrag = undefined;
      Object.assign(style, { userSelect, overflow });
      setTolvoPaneResizeActive();
      if (handle.hasPointerCapture(pointerId)) handle.releasePointerCapture(pointerId);
    };
    endDrag = end;

    Object.assign(style, { userSelect: "none", overflow: "hidden" });
    setTolvoPaneResizeActive(local.direction);
    try {
      handle.setPointerCapture(pointerId);
    } catch {
      // The listeners on the document carry the drag without it.
    }

    const own = (action: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId === pointerId) action(event);
    };
    const move = own((event) => {
      event.preventDefault();
      size = startSize + sign * (position(event) - origin);
      local.onResize(Math.min(local.max, Math.max(local.min, size)));
    });
    const release = own(() => {
      end();
      const threshold = local.collapseThreshold ?? 0;
      if (threshold > 0 && size < threshold) local.onCollapse?.();
    });
    document.addEventListener("pointermove", move, { signal });
    document.addEventListener("pointerup", release, { signal });
    document.addEventListener("pointercancel", own(end), { signal });
    handle.addEventListener("lostpointercapture", own(end), { signal });
  }

  return (
    <div
      {...rest}
      data-component="resize-handle"
      data-direction={local.direction}
      data-edge={edge()}
      classList={mergedClasses(local)}
      onPointerDown={startDrag}
    />
  );
}
