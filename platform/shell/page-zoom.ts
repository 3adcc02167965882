import type { Protocol } from "devtools-protocol";
import type { Session } from "./connection";

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Readable only while the page isn't zoomed. */
interface Unzoomed {
  /** What the window takes away from the page. */
  readonly frame: Size;
  /** Dots of the screen to a pixel. */
  readonly density: number;
}

/**
 * Zoom of one page. The browser's own zoom would hold for all windows of an origin, so the page is
 * given a smaller or larger size and its picture is scaled to the window.
 */
export class PageZoom {
  factor = 1;
  #unzoomed: Unzoomed | undefined;

  constructor(
    readonly page: Session,
    readonly windowBounds: () => Promise<Protocol.Browser.Bounds>,
  ) {}

  async set(factor: number): Promise<void> {
    if (!(factor > 0 && factor < Number.POSITIVE_INFINITY)) {
      throw new Error(`Invalid zoom factor: ${factor}`);
    }
    const wasZoomed = this.factor !== 1;
    this.factor = factor;
    if (factor !== 1) await this.#scale();
    else if (wasZoomed) await this.page.send("Emulation.clearDeviceMetricsOverride");
  }

  /** A zoomed page cannot see that its window changed size. */
  async refit(): Promise<void> {
    if (this.factor !== 1) await this.#scale();
  }

  async #scale(): Promise<void> {
    const { width = 0, height = 0, windowState } = await this.windowBounds();
    const unzoomed = await this.#measure(width, height);
    const frame = windowState === "fullscreen" ? { width: 0, height: 0 } : unzoomed.frame;
    const scale = this.factor;
    await this.page.send("Emulation.setDeviceMetricsOverride", {
      width: Math.ceil((width - frame.width) / scale),
      height: Math.ceil((height - frame.height) / scale),
      // Pages that are drawn dot by dot, such as papers, would be drawn small and stretched.
      deviceScaleFactor: scale * unzoomed.density,
      mobile: false,
      scale,
      dontSetVisibleSize: true,
    });
  }

  async #measure(width: number, height: number): Promise<Unzoomed> {
    if (this.#unzoomed) return this.#unzoomed;
    const { result } = await this.page.send("Runtime.evaluate", {
      expression: "({ width: innerWidth, height: innerHeight, density: devicePixelRatio })",
      returnByValue: true,
    });
    const inner = result.value as Size & { density: number };
    this.#unzoomed = {
      frame: { width: width - inner.width, height: height - inner.height },
      density: inner.density,
    };
    return this.#unzoomed;
  }
}
