import { subscriptions } from "../../bridge/methods";
import type { ShellWindow, ShellWindows } from "../../platform/shell/shell";
import type { SettingsStores } from "../settings/stores";

const smallest = 0.2;
const largest = 10;
const step = 0.2;

const setting = "pinchZoomEnabled";

/** Zoom by trackpad and wheel, which the user switches on for all windows together. */
export interface PinchZoom {
  readonly enabled: boolean;
  setEnabled(enabled: boolean): Promise<void>;
  /** One gesture on a window's page: a step when pinch zoom is on, else back to full size. */
  gesture(window: ShellWindow, direction: "in" | "out"): Promise<void>;
}

export function createPinchZoom(windows: ShellWindows, stores: SettingsStores): PinchZoom {
  const isEnabled = () => stores.open().get(setting) === true;

  return {
    get enabled() {
      return isEnabled();
    },
    async setEnabled(enabled) {
      stores.open().set(setting, enabled);
      await Promise.all(
        windows.all().map((window) => {
          window.push(subscriptions.onPinchZoomEnabledChanged, enabled);
          return zoomTo(window, enabled ? window.zoomFactor() : 1);
        }),
      );
    },
    gesture(window, direction) {
      return zoomTo(window, isEnabled() ? steppedZoom(window.zoomFactor(), direction) : 1);
    },
  };
}

/** Zooms a page, and tells it. */
export async function zoomTo(window: ShellWindow, factor: number): Promise<void> {
  if (factor !== window.zoomFactor()) await window.setZoomFactor(factor);
  window.push(subscriptions.onZoomFactorChanged, factor);
}

export function steppedZoom(factor: number, direction: "in" | "out"): number {
  const next = factor + (direction === "in" ? step : -step);
  // Repeated steps of 0.2 would drift away from the round factors.
  return Math.round(Math.min(largest, Math.max(smallest, next)) * 100) / 100;
}
