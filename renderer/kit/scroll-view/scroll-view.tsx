/*
 * Lets the browser do the scrolling and draws a thumb beside it. The thumb signal holds the last
 * measurement, renewed on scrolling and a frame after the pane or a direct child changes size;
 * while it is undefined no thumb is drawn. Keys and drags only move the viewport, and the scroll
 * event that follows moves the thumb. Most attributes go to the outer frame, the listed handlers
 * to the viewport inside it.
 */
import { type ComponentProps, createSignal, onCleanup, onMount, Show, splitProps } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { mergedClasses } from "../classes";
import { prefersReducedMotion } from "../reduced-motion";
import { type ScrollCommand, scrollKey } from "./scroll-key";
import { thumbOf } from "./thumb";
import "./scroll-view.css";

/**
 * Less than a whole view, so that a fifth of it stays in sight: 160 of 200 pixels.
 */
const PAGE_STEP = 0.8;
const LINE_STEP = 40;

/**
 * In these, the arrows, Home and End belong to the caret, so the view leaves the keys alone.
 */
const EDITABLE = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/**
 * Plain functions in place of Solid's handler types, which also allow a pair of handler and data.
 * The handlers for scroll and keys are called directly below, and a pair can't be.
 */
type ViewportHandlers = {
  onScroll?: (event: Event) => void;
  onWheel?: (event: WheelEvent) => void;
  onTouchStart?: (event: TouchEvent) => void;
  onTouchMove?: (event: TouchEvent) => void;
  onTouchEnd?: (event: TouchEvent) => void;
  onTouchCancel?: (event: TouchEvent) => void;
  onPointerDown?: (event: PointerEvent) => void;
  onClick?: (event: MouseEvent) => void;
  onKeyDown?: (event: KeyboardEvent) => void;
};

interface ScrollViewProps
  extends Omit<ComponentProps<"div">, keyof ViewportHandlers>,
    ViewportHandlers {
  /**
   * Called once on mount with the element that scrolls, not with the outer frame.
   */
  viewportRef?: (element: HTMLDivElement) => void;
  orientation?: "vertical";
  /** What it holds, where that has a name. */
  label?: string | undefined;
}

function scrollBy(viewport: HTMLElement, command: ScrollCommand) {
  const page = PAGE_STEP * viewport.clientHeight;
  // Targets may lie beyond the ends, since the browser holds them in range: page-up from 100 in a
  // view of 200 asks for -60 and stops at 0.
  const targets: Record<ScrollCommand, number> = {
    "page-down": viewport.scrollTop + page,
    "page-up": viewport.scrollTop - page,
    home: 0,
    end: viewport.scrollHeight,
    up: viewport.scrollTop - LINE_STEP,
    down: viewport.scrollTop + LINE_STEP,
  };
  viewport.scrollTo({
    top: targets[command],
    behavior: prefersReducedMotion() ? "instant" : "smooth",
  });
}

/** A pane that scrolls under a thin thumb of its own, seen only while the pointer is over it. */
export function ScrollView(props: ScrollViewProps) {
  const { t } = useI18n();
  // The first group is used here, the second goes to the viewport as it is, the third to the
  // frame. onScroll and onKeyDown are in the first because the viewport has handlers of its own,
  // which call them.
  const [local, handlers, root] = splitProps(
    props,
    [
      "children",
      "class",
      "classList",
      "viewportRef",
      "orientation",
      "label",
      "onScroll",
      "onKeyDown",
    ],
    [
      "onWheel",
      "onTouchStart",
      "onTouchMove",
      "onTouchEnd",
      "onTouchCancel",
      "onPointerDown",
      "onClick",
    ],
  );
  let viewport: HTMLDivElement | undefined;
  const [thumb, setThumb] = createSignal<ReturnType<typeof thumbOf>>();
  const [isHovered, setHovered] = createSignal(false);
  // Where pointer and content stood when the drag began; undefined while there is none.
  const [drag, setDrag] = createSignal<{ pointer: number; scrollTop: number }>();

  const updateThumb = () => setThumb(viewport && thumbOf(viewport));

  onMount(() => {
    if (!viewport) return;
    local.viewportRef?.(viewport);
    const pane = viewport;
    let frame = 0;
    const sizes = new ResizeObserver(() => {
      // Several changes before the next frame share one measurement.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(updateThumb);
    });
    const observe = () => {
      // A pane of fixed height keeps its size while its content grows, so the children are
      // observed as well. Observing one again adds no second entry.
      for (const part of [pane, ...pane.children]) sizes.observe(part);
    };
    // What the pane is for may come after its head.
    const parts = new MutationObserver(observe);
    // Direct children are enough, as only their sizes are observed.
    parts.observe(pane, { childList: true });
    observe();
    onCleanup(() => {
      sizes.disconnect();
      parts.disconnect();
      cancelAnimationFrame(frame);
    });
  });

  function onKeyDown(event: KeyboardEvent) {
    // What stands in the view may have used the key.
    const command = event.defaultPrevented ? undefined : scrollKey(event);
    if (viewport && command && !document.activeElement?.matches(EDITABLE)) {
      event.preventDefault();
      scrollBy(viewport, command);
    }
    // Called for used keys too; defaultPrevented tells the caller which those were.
    local.onKeyDown?.(event);
  }

  function startDrag(event: PointerEvent & { currentTarget: HTMLElement }) {
    event.preventDefault();
    event.stopPropagation();
    // The capture brings moves to the thumb even when the pointer has left it, and its loss ends
    // the drag.
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ pointer: event.clientY, scrollTop: viewport?.scrollTop ?? 0 });
  }

  function moveDrag(event: PointerEvent) {
    const start = drag();
    if (!start || !viewport) return;
    const way = viewport.clientHeight - (thumb()?.height ?? 0);
    // A view no taller than its thumb leaves no way to divide by.
    if (way <= 0) return;
    const largest = viewport.scrollHeight - viewport.clientHeight;
    // The pointer's path is scaled up to the content's. With 200 of 1000 pixels visible and a
    // thumb of 36.8, the way is 163.2, so 16.32 pixels of pointer scroll 80.
    viewport.scrollTop = start.scrollTop + ((event.clientY - start.pointer) * largest) / way;
  }

  return (
    <div
      {...root}
      classList={mergedClasses(local, "scroll-view")}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a section would be one more landmark in the page's outline */}
      <div
        {...handlers}
        ref={viewport}
        class="scroll-view__viewport"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: who has no pointer scrolls it by keyboard
        tabIndex={0}
        role="region"
        aria-label={local.label ?? t("ui.scrollView.ariaLabel")}
        onScroll={(event) => {
          // Keys, wheel and drags all end in a scroll event, so the thumb needs no other update
          // for them.
          updateThumb();
          local.onScroll?.(event);
        }}
        onKeyDown={onKeyDown}
      >
        {local.children}
      </div>
      <Show when={thumb()}>
        {(place) => (
          <div
            class="scroll-view__thumb"
            data-visible={isHovered() || drag() !== undefined}
            data-dragging={drag() !== undefined}
            style={{ height: `${place().height}px`, transform: `translateY(${place().top}px)` }}
            onPointerDown={startDrag}
            onPointerMove={moveDrag}
            onLostPointerCapture={() => setDrag(undefined)}
          />
        )}
      </Show>
    </div>
  );
}
