import type { Protocol } from "devtools-protocol";
import type { Session } from "./connection";

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * Zoom of one page. The browser's own zoom would hold for all windows of an origin, so the page is
 * given a smaller or larger size and its picture is scaled to the window.
 */
export class PageZoom {
  factor = 1;
  /** What the window's frame takes away from the page; readable only while the page isn't zoomed. */
  #frame: Size | undefined;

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
    const frame =
      windowState === "fullscreen" ? { width: 0, height: 0 } : await this.#measure(width, height);
    const scale = this.factor;
    await this.page.send("Emulation.setDeviceMetricsOverride", {
      width: Math.ceil((width - frame.width) / scale),
      height: Math.ceil((height - frame.height) / scale),
      deviceScaleFactor: 0,
      mobile: false,
      scale,
      dontSetVisibleSize: true,
    });
  }

  async #measure(width: number, height: number): Promise<Size> {
    if (this.#frame) return this.#frame;
    const { result } = await this.page.send("Runtime.evaluate", {
      expression: "({ width: innerWidth, height: innerHeight })",
      returnByValue: true,
    });
    const inner = result.value as Size;
    this.#frame = { width: width - inner.width, height: height - inner.height };
    return this.#frame;
  }
}
