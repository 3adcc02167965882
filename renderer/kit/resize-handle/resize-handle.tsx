/*
 * A focusable line that turns drags and keys into sizes for the pane beside it. It keeps no size
 * of its own: it reads the size from its props and asks for another through onResize, so the
 * caller has to store that and pass it back. A drag works through listeners on the document and
 * changes the body's styles and an attribute of the root element until its end function puts them
 * back.
 */
import { type ComponentProps, onCleanup, splitProps } from "solid-js";
import { useI18n } from "../../i18n/ui";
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
  /**
   * Gets sizes already held within the limits, and during a drag one for each move, even if the
   * size is the same as before.
   */
  onResize: (size: number) => void;
  /** Called when a drag ends below the threshold. */
  onCollapse?: (() => void) | undefined;
  /**
   * Compared only when a drag is released; at 0 or left out, dragging never folds the pane. Enter
   * doesn't look at it.
   */
  collapseThreshold?: number | undefined;
}

/** Tells the page that a pane is being resized; embedded documents then leave the pointer alone. */
function setTolvoPaneResizeActive(direction?: Direction) {
  // Without a direction the attribute goes away. The dataset name below is the same attribute in
  // camel case.
  document.documentElement.toggleAttribute("data-tolvo-pane-resizing", direction !== undefined);
  if (direction) document.documentElement.dataset.tolvoPaneResizing = direction;
}

/** How far an arrow key moves the edge. */
const KEY_STEP = 16;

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
  const { t } = useI18n();
  const [local, rest] = splitProps(props, OWN);
  const edge = () => local.edge ?? (local.direction === "horizontal" ? "end" : "start");
  let endDrag: (() => void) | undefined;
  // A handle removed in the middle of a drag would otherwise leave the body unselectable and the
  // page marked as resizing.
  onCleanup(() => endDrag?.());

  // The maximum is applied last and wins over a larger minimum: with 200 and 100, every size
  // becomes 100.
  const clamp = (size: number) => Math.min(local.max, Math.max(local.min, size));

  function onKeyDown(event: KeyboardEvent) {
    const [less, more] =
      local.direction === "horizontal" ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
    // At the start edge the signs swap, so ArrowLeft gives size + 16 there and the edge still
    // moves left.
    const step = edge() === "end" ? KEY_STEP : -KEY_STEP;
    const sizes: Record<string, number> = {
      [less as string]: local.size - step,
      [more as string]: local.size + step,
      Home: local.min,
      End: local.max,
    };
    const size = sizes[event.key];
    // Compared with undefined because Home may rightly ask for 0. Keys without a use here return
    // early and keep their default action.
    if (size !== undefined) local.onResize(clamp(size));
    else if (event.key === "Enter" && local.onCollapse) local.onCollapse();
    else return;
    event.preventDefault();
  }

  function startDrag(event: PointerEvent & { currentTarget: HTMLElement }) {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    // A second press ends the running drag before the styles are read below; otherwise the drag's
    // own "none" and "hidden" would be saved as the page's.
    endDrag?.();

    const { currentTarget: handle, pointerId } = event;
    const { style } = document.body;
    const { userSelect, overflow } = style;
    const position = ({ clientX, clientY }: PointerEvent) =>
      local.direction === "horizontal" ? clientX : clientY;
    const sign = edge() === "end" ? 1 : -1;
    const origin = position(event);
    const startSize = local.size;
    // The size before clamping, which decides on folding: with a minimum of 200, a clamped size
    // could never fall below a threshold of 100.
    let size = startSize;

    const listeners = new AbortController();
    const { signal } = listeners;
    const end = () => {
      // The signal both removes the listeners and marks the drag as over, so a further call
      // changes nothing.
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
      // Counted from the start of the drag, not from the last size. Pulled from 300 to 450 with a
      // maximum of 400, the edge stays put until the pointer is back within the limit.
      size = startSize + sign * (position(event) - origin);
      local.onResize(clamp(size));
    });
    const release = own(() => {
      // Comes first, so that the page is itself again when the caller folds the pane.
      end();
      const threshold = local.collapseThreshold ?? 0;
      if (threshold > 0 && size < threshold) local.onCollapse?.();
    });
    document.addEventListener("pointermove", move, { signal });
    document.addEventListener("pointerup", release, { signal });
    // An interrupted drag skips the threshold; the sizes already reported stand.
    document.addEventListener("pointercancel", own(end), { signal });
    handle.addEventListener("lostpointercapture", own(end), { signal });
  }

  // Attributes before the spread are defaults that a caller may replace, those after it are fixed.
  // A separator's orientation is that of its line, hence the opposite of the pointer's axis.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a line between paragraphs can't be moved
    <div
      role="separator"
      tabIndex={0}
      aria-label={t("ui.common.resize")}
      {...rest}
      aria-orientation={local.direction === "horizontal" ? "vertical" : "horizontal"}
      aria-valuenow={Math.round(local.size)}
      aria-valuemin={local.min}
      aria-valuemax={local.max}
      data-component="resize-handle"
      data-direction={local.direction}
      data-edge={edge()}
      classList={mergedClasses(local)}
      onPointerDown={startDrag}
      onKeyDown={onKeyDown}
    />
  );
}
