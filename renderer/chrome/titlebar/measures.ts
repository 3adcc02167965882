type System = "macos" | "windows" | "linux" | undefined;

const HEIGHT = 40;
const MAC_BUTTONS = 84;
const WINDOWS_BUTTONS = 138;
/** Below this zoom the system's own buttons no longer shrink with the page. */
const LEAST_ZOOM = 0.25;

interface TitlebarMeasures {
  readonly minHeight?: number;
  /** Room for the buttons that the system draws over the page. */
  readonly left?: number;
  readonly right?: number;
  /** Keeps controls at their size on the screen while the page is made smaller. */
  readonly scale: number;
}

/** Sizes in units of the page for a page zoom, so that they stay right on the screen. */
export function titlebarMeasures(system: System, zoom: number): TitlebarMeasures {
  switch (system) {
    case "macos":
      return { minHeight: HEIGHT / zoom, left: MAC_BUTTONS / zoom, scale: 1 };
    case "windows": {
      const shown = Math.max(zoom, LEAST_ZOOM);
      return {
        minHeight: HEIGHT / Math.min(shown, 1),
        right: WINDOWS_BUTTONS / Math.max(shown, 1),
        scale: shown < 1 ? 1 / shown : 1,
      };
    }
    default:
      return { scale: 1 };
  }
}
