import { createSignal, onCleanup } from "solid-js";

/** Who is closer to the end than this reads the end. */
const NEAR_END_PX = 10;

/** From here on it is worth a button to get back. */
const FAR_FROM_END_PX = 400;

const CALM_MS = 100;

/** Something inside the pane that scrolls by itself, such as a long diff. */
const NESTED = "[data-scrollable]";

/** What unfolds in its place. */
const CLOSED = '[aria-expanded="false"]:not([aria-haspopup])';

/**
 * Keeps a pane at its end while its contents grow, until the user goes elsewhere. `onHold` is told when it
 * has to stay where it is.
 */
export function createAutoScroll(onHold: () => void) {
  const [userScrolled, setUserScrolled] = createSignal(false);
  const [isFar, setFar] = createSignal(false);
  let pane: HTMLElement | undefined;
  /** As last seen: what has another height moves by itself. */
  let seen = { top: 0, height: 0, contents: 0 };
  let measuring: ReturnType<typeof setTimeout> | undefined;
  /** While a button of the pointer is down. */
  let press: { readonly wasFollowing: boolean } | undefined;
  let isHolding = false;

  const room = ({ scrollHeight, clientHeight }: HTMLElement) => scrollHeight - clientHeight;
  const toGo = (element: HTMLElement) => room(element) - element.scrollTop;
  const isNearEnd = (element: HTMLElement) => toGo(element) < NEAR_END_PX;

  /** Some of the pane's text is marked. */
  function isSelecting() {
    const selection = getSelection();
    return selection?.type === "Range" && (pane?.contains(selection.anchorNode) ?? false);
  }
  /** Whoever wants to mark something presses first, and must not see it leave. */
  const isHeld = () => press !== undefined || isSelecting();

  const measureWay = () =>
    setFar(pane ? toGo(pane) > Math.max(FAR_FROM_END_PX, pane.clientHeight) : false);

  /** Where everything is in sight this leads back here, once. */
  function hold() {
    if (isHolding) return;
    isHolding = true;
    onHold();
    isHolding = false;
  }

  function leaveEnd() {
    if (userScrolled()) return;
    setUserScrolled(true);
    hold();
  }

  function pause() {
    if (pane && room(pane) > 1) leaveEnd();
  }

  function look({ scrollTop: top, clientHeight: height, scrollHeight: contents }: HTMLElement) {
    const before = seen;
    seen = { top, height, contents };
    const way = top - before.top;
    const grown = contents - before.contents;
    return {
      way,
      isSame: height === before.height && grown === 0,
      /**
       * By a step, or as something was closed: what changes above the reader moves both alike, but for a
       * rounded pixel.
       */
      isNearerEnd: way - grown > (grown === 0 ? 0 : 1),
    };
  }

  function toEnd() {
    if (!pane) return;
    pane.scrollTop = pane.scrollHeight;
    look(pane);
  }

  function resume() {
    if (isSelecting()) getSelection()?.empty();
    setUserScrolled(false);
    toEnd();
    // What is shown now may be as short as the room: then no scrolling tells it.
    measureWay();
  }

  function onScroll() {
    if (!pane) return;
    const { way, isSame, isNearerEnd } = look(pane);
    if (isNearerEnd && isNearEnd(pane) && !isHeld()) setUserScrolled(false);
    if (way < -1 && !isNearEnd(pane)) {
      if (isSame) pause();
      else resized();
    }
    measureWay();
  }

  // The first step of a wheel can be too short to count as going away.
  function onWheel({ deltaY, target }: WheelEvent) {
    if (deltaY < 0 && !(target instanceof Element && target.closest(NESTED))) pause();
  }

  // What is opened or was selected must not run away.
  function onClick({ target }: MouseEvent) {
    if (isSelecting()) return pause();
    const opener = target instanceof Element && target.closest(CLOSED);
    if (!opener || userScrolled()) return;
    leaveEnd();
    // It may stay closed: a call that runs has nothing to show yet.
    setTimeout(() => {
      if (opener.matches(CLOSED)) resume();
    });
  }

  /** What was opened at the end is closed again: the reader is back there without a step. */
  function followIfClosed() {
    if (!pane || !userScrolled()) return;
    if (look(pane).isNearerEnd && isNearEnd(pane) && !isHeld()) setUserScrolled(false);
  }

  /** The pane or its contents have another height. Nothing is measured before the page is laid out. */
  function resized() {
    if (!userScrolled() && isHeld()) {
      pause();
      hold();
    }
    if (!userScrolled()) toEnd();
    else
      measuring ??= setTimeout(() => {
        measuring = undefined;
        followIfClosed();
        measureWay();
      }, CALM_MS);
  }
  onCleanup(() => clearTimeout(measuring));

  function onPress() {
    press = { wasFollowing: !userScrolled() };
  }
  function onRelease() {
    const wasFollowing = press?.wasFollowing;
    press = undefined;
    if (wasFollowing && !isSelecting()) resume();
  }

  return {
    userScrolled,
    isFar,
    pause,
    resume,
    resized,
    /** Who sees everything has nowhere to go. */
    followIfWhole() {
      if (pane && room(pane) <= 1) setUserScrolled(false);
    },
    /** Looks after a pane until its owner goes. */
    watch(element: HTMLElement) {
      pane = element;
      const listening = new AbortController();
      const options = { signal: listening.signal, passive: true };
      element.addEventListener("scroll", onScroll, options);
      element.addEventListener("wheel", onWheel, options);
      element.addEventListener("click", onClick, { ...options, capture: true });
      element.addEventListener("pointerdown", onPress, options);
      for (const end of ["pointerup", "pointercancel"]) addEventListener(end, onRelease, options);
      const observer = new ResizeObserver(resized);
      observer.observe(element);
      onCleanup(() => {
        listening.abort();
        observer.disconnect();
        pane = undefined;
        setUserScrolled(false);
      });
    },
  };
}
