import type { Bounds, Shell, ShellWindow } from "../../platform/shell/shell";
import { log } from "../logs/logger";
import type { SettingsStores } from "../settings/stores";

export interface AppWindows {
  createMainWindow(): Promise<ShellWindow>;
  createLoadingWindow(): Promise<ShellWindow>;
  /** Paints every window opened from now on, so that none begins with a flash of white. */
  setBackgroundColor(color: string): void;
}

const usualBounds: Bounds = { width: 1280, height: 800 };

/** The windows, opened where and as the last one was left, also in an earlier run. */
export function createAppWindows(windows: Shell["windows"], stores: SettingsStores): AppWindows {
  const state = () => stores.open("window-state.json");
  const background = () => {
    const color = state().get("background");
    return typeof color === "string" ? { background: color } : {};
  };
  return {
    async createMainWindow() {
      const bounds = rememberedBounds(state().get("bounds"));
      const window = await windows.open({
        page: "index.html",
        bounds,
        ...background(),
      });
      window.on("moved", () => {
        window
          .bounds()
          .then((bounds) => state().set("bounds", bounds))
          .catch((error: unknown) => log.warn("window's place not kept", { error }));
      });
      return window;
    },
    createLoadingWindow: () =>
      windows.open({
        page: "loading.html",
        bounds: { width: 640, height: 480 },
        resizable: false,
        ...background(),
      }),
    setBackgroundColor(color) {
      if (state().get("background") !== color) state().set("background", color);
    },
  };
}

function rememberedBounds(stored: unknown): Bounds {
  const { x, y, width, height, maximised } = (stored ?? {}) as Partial<
    Record<keyof Bounds, unknown>
  >;
  if (typeof width !== "number" || typeof height !== "number") return usualBounds;
  const place = typeof x === "number" && typeof y === "number" ? { x, y } : {};
  return { ...place, width, height, maximised: maximised === true };
}
