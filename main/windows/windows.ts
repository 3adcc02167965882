import { setTimeout as pause } from "node:timers/promises";
import { ACTIVE_SIREN } from "../../bridge/companies";
import type { Bounds, Shell, ShellWindow } from "../../platform/shell/shell";
import { log } from "../logs/logger";
import type { SettingsStores } from "../settings/stores";

export interface AppWindows {
  createMainWindow(): Promise<ShellWindow>;
  /** One window; after a restart those that it kept. */
  createFirstWindows(): Promise<ShellWindow>;
  /** Has the next start open the windows of the company that is looked at, as they are now. */
  keepForRestart(): Promise<void>;
  /** They are open again, or there is none after all. */
  forgetRestart(): void;
  createLoadingWindow(): Promise<ShellWindow>;
  /** Paints every window opened from now on, so that none begins with a flash of white. */
  setBackgroundColor(color: string): void;
}

interface KeptWindow {
  readonly bounds: Bounds;
  /** Which company and conversation it shows, and answers that were begun. */
  readonly session: Record<string, string>;
}

const usualBounds: Bounds = { width: 1280, height: 800 };
/** A page that hangs must not keep the application from ending. */
const SESSION_LIMIT = 1_000;

/** The windows, opened where and as the last one was left, also in an earlier run. */
export function createAppWindows(windows: Shell["windows"], stores: SettingsStores): AppWindows {
  const state = () => stores.open("window-state.json");
  const background = () => {
    const color = state().get("background");
    return typeof color === "string" ? { background: color } : {};
  };
  const openMain = async (kept?: KeptWindow) => {
    const window = await windows.open({
      page: "index.html",
      bounds: rememberedBounds(state().get("bounds")),
      ...background(),
      ...kept,
    });
    window.on("moved", () => {
      window
        .bounds()
        .then((bounds) => state().set("bounds", bounds))
        .catch((error: unknown) => log.warn("window's place not kept", { error }));
    });
    return window;
  };
  return {
    createMainWindow: () => openMain(),
    async createFirstWindows() {
      const [first, ...others] = (state().get("restart") ?? []) as KeptWindow[];
      const window = await openMain(first);
      for (const kept of others) await openMain(kept);
      return window;
    },
    async keepForRestart() {
      // The one that the user looks at comes last, and so opens above the others.
      const open = windows.all().toSorted((a, b) => Number(a.focused) - Number(b.focused));
      const kept = await Promise.all(
        open.map(async (window): Promise<KeptWindow> => {
          const session = Promise.race([window.session(), pause(SESSION_LIMIT, {})]);
          return { bounds: await window.bounds(), session: await session };
        }),
      );
      // One company is open at a time: windows of others would take it from the one that is looked at.
      const company = kept.at(-1)?.session[ACTIVE_SIREN];
      state().set(
        "restart",
        kept.filter(({ session }) => session[ACTIVE_SIREN] === company),
      );
    },
    forgetRestart: () => state().delete("restart"),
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
