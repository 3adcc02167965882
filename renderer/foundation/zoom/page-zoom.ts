/*
 * Turns keys and trackpad pinches into zoom factors, sends them over the bridge and offers the
 * confirmed factor as a signal. Two values are kept apart: `requestedZoom`, from which the next
 * step counts, and `webviewZoom`, which follows once the bridge agrees. Factors reported by the
 * main process set both. The listeners are never removed, so it is meant to be created once for a
 * page.
 */
import { createSignal } from "solid-js";
import type { Api } from "../../../bridge/api";

const MIN_ZOOM_LEVEL = 0.2;
const MAX_ZOOM_LEVEL = 10;
const KEYBOARD_STEP = 0.2;
const WHEEL_PINCH_THRESHOLD = 20;
const WHEEL_PINCH_STEP = 0.2;
/**
 * Milliseconds without a wheel event after which a pinch is over.
 */
const WHEEL_PINCH_END_DELAY = 160;
const PIXELS_PER_LINE = 16;

const clamp = (factor: number) => Math.min(MAX_ZOOM_LEVEL, Math.max(MIN_ZOOM_LEVEL, factor));

/**
 * Brings the delta to pixels, the unit of the pinch threshold: 3 lines count as 48.
 */
function normalizeWheelDelta(event: WheelEvent): number {
  if (event.deltaMode === WheelEvent.DOM_DELTA_LINE) return event.deltaY * PIXELS_PER_LINE;
  if (event.deltaMode === WheelEvent.DOM_DELTA_PAGE) return event.deltaY * window.innerHeight;
  return event.deltaY;
}

type ZoomBridge = Pick<
  Api,
  | "getZoomFactor"
  | "setZoomFactor"
  | "onZoomFactorChanged"
  | "getPinchZoomEnabled"
  | "setPinchZoomEnabled"
  | "onPinchZoomEnabledChanged"
>;

interface Pinch {
  active: boolean;
  startZoom: number;
  totalDelta: number;
  timeout?: ReturnType<typeof setTimeout>;
}

/** The page asks the main process for a factor and follows the one that it reports. */
export function createPageZoom(api: ZoomBridge, mac = /Mac/.test(navigator.userAgent)) {
  const [webviewZoom, setWebviewZoom] = createSignal(1);
  let requestedZoom = 1;
  // Set by the first request or report, so that a late answer to `getZoomFactor` can't overwrite
  // it.
  let isKnown = false;
  let pinchZoomEnabled = false;
  let pinch: Pinch | undefined;

  function showZoom(factor: number) {
    isKnown = true;
    requestedZoom = factor;
    setWebviewZoom(factor);
  }

  async function applyZoom(next: number) {
    isKnown = true;
    requestedZoom = next;
    // A refusal becomes `false`, because the key and wheel handlers don't wait for this promise
    // and its rejection would go unhandled.
    const confirmed = await api.setZoomFactor(next).then(
      () => true,
      () => false,
    );
    // A newer request decides what the page shows.
    if (requestedZoom !== next) return;
    if (confirmed) setWebviewZoom(next);
    else requestedZoom = webviewZoom();
  }

  const zoomIn = () => applyZoom(clamp(requestedZoom + KEYBOARD_STEP));
  const zoomOut = () => applyZoom(clamp(requestedZoom - KEYBOARD_STEP));
  const resetZoom = () => applyZoom(1);
  const keys: Record<string, () => void> = {
    "-": zoomOut,
    "=": zoomIn,
    "+": zoomIn,
    "0": resetZoom,
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // French keyboards have "à" on the key of the zero.
    const key = event.code === "Digit0" ? "0" : event.key;
    // Other keys find nothing here and keep what the browser does with them.
    const zoom = (mac ? event.metaKey : event.ctrlKey) ? keys[key] : undefined;
    if (!zoom) return;
    event.preventDefault();
    zoom();
  };

  function resetWheelPinch() {
    clearTimeout(pinch?.timeout);
    pinch = undefined;
  }

  // Browsers deliver a trackpad pinch as wheel events with `ctrlKey` set.
  const onWheel = (event: WheelEvent) => {
    if (!pinchZoomEnabled || !event.ctrlKey) return;
    event.preventDefault();
    pinch ??= { active: false, startZoom: requestedZoom, totalDelta: 0 };
    clearTimeout(pinch.timeout);
    pinch.timeout = setTimeout(resetWheelPinch, WHEEL_PINCH_END_DELAY);
    pinch.totalDelta += normalizeWheelDelta(event);
    if (pinch.active) {
      const steps = pinch.totalDelta / WHEEL_PINCH_THRESHOLD;
      // Counted from the start of the pinch, not from the last factor, so small deltas add up
      // without drift. Spreading the fingers gives a negative delta and so a larger factor.
      applyZoom(clamp(pinch.startZoom - steps * WHEEL_PINCH_STEP));
    } else if (Math.abs(pinch.totalDelta) >= WHEEL_PINCH_THRESHOLD) {
      // The event that crosses the threshold doesn't zoom itself; the sum starts again at zero so
      // that the page doesn't jump by a whole step.
      Object.assign(pinch, { active: true, startZoom: requestedZoom, totalDelta: 0 });
    }
  };

  function followPinchSwitch(enabled: boolean) {
    pinchZoomEnabled = enabled;
    // A pinch under way ends with the switch, and its timer with it.
    resetWheelPinch();
  }

  window.addEventListener("keydown", onKeyDown);
  // `preventDefault` has no effect in a passive listener, and browsers may treat wheel listeners
  // on the window as passive unless told otherwise.
  window.addEventListener("wheel", onWheel, { passive: false });
  api.onZoomFactorChanged((factor) => showZoom(clamp(factor)));
  // The window keeps its factor when the page is loaded anew.
  api.getZoomFactor().then(
    (factor) => {
      if (!isKnown) showZoom(factor);
    },
    () => {},
  );
  api.onPinchZoomEnabledChanged(followPinchSwitch);
  api.getPinchZoomEnabled().then(followPinchSwitch, () => {});

  return {
    webviewZoom,
    zoomIn,
    zoomOut,
    resetZoom,
    setPinchZoomEnabled(enabled: boolean) {
      followPinchSwitch(enabled);
      return api.setPinchZoomEnabled(enabled);
    },
  };
}
