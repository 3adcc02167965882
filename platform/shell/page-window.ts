import { EventEmitter } from "node:events";
import { setTimeout as pause } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { Connection, Session } from "./connection";
import { consoleLine } from "./console-line";
import {
  BINDING,
  decode,
  encode,
  PAGE_ORIGIN,
  type PageMessage,
  RECEIVER,
  type ShellMessage,
} from "./messages";
import { PageZoom } from "./page-zoom";
import { placeOnScreen } from "./placement";
import type { Bounds, ShellWindow, WindowOptions } from "./shell";

interface PageWindowHost {
  readonly bridgeScript: string;
  /** Nobody sees what the browser asks. */
  readonly headless: boolean;
  onMessage(window: PageWindow, message: PageMessage): void;
  onConsole(level: "info" | "warn" | "error", text: string): void;
  /** A document in the page asked for a window of its own, which never opens. */
  onWindowOpen(url: string): void;
}

type WindowEvent = "focus" | "blur" | "closed" | "moved";

/** The browser announces no moves: windows are looked at in this interval. */
const WATCH_INTERVAL = 1_000;
/** A zoomed page doesn't notice a new window size by itself. */
const ZOOMED_WATCH_INTERVAL = 150;
/** A page that dies again so soon would go on doing so: then the browser says it, with a button to try once more. */
const REVIVAL_PAUSE = 30_000;
/** Time that a busy page has to send what was typed last, and to say whether something isn't saved. */
const LEAVE_LIMIT = 3_000;

/** One application window and the page in it. */
export class PageWindow implements ShellWindow {
  /** "kept" once a user was asked whether to leave the page, and stays. */
  readonly #events = new EventEmitter<Record<WindowEvent | "kept", []>>();
  readonly #browser: Connection;
  readonly #page: Session;
  readonly #zoom: PageZoom;
  readonly #frames = new Set<string>();
  /** The page's own script context; messages of any other are not heard. */
  #context: number | undefined;
  #windowId: number | undefined;
  #bounds: Bounds;
  #watch: NodeJS.Timeout | undefined;
  #closed = false;
  #focused = false;
  #revived = Number.NEGATIVE_INFINITY;
  #notePaint = () => {};
  readonly painted = new Promise<void>((resolve) => {
    this.#notePaint = resolve;
  });

  constructor(
    readonly id: number,
    readonly targetId: string,
    browser: Connection,
    sessionId: string,
    readonly options: WindowOptions,
    readonly host: PageWindowHost,
  ) {
    this.#browser = browser;
    this.#page = browser.session(sessionId);
    this.#zoom = new PageZoom(this.#page, () => this.#windowBounds());
    this.#bounds = options.bounds;
    this.#events.setMaxListeners(0);
  }

  get closed(): boolean {
    return this.#closed;
  }

  get focused(): boolean {
    return this.#focused;
  }

  shows(frameId: string): boolean {
    return frameId === this.targetId || this.#frames.has(frameId);
  }

  /** To be called while the browser still holds the page back. */
  async start(): Promise<void> {
    const page = this.#page;
    page.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
      if (frameId === this.targetId && isDefault) {
        this.#context = context.origin === PAGE_ORIGIN ? context.id : undefined;
      }
    });
    page.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name !== BINDING || executionContextId !== this.#context) return;
      this.#take(decode(payload, fromBase64) as PageMessage);
    });
    page.on("Page.lifecycleEvent", ({ name }) => {
      if (name === "firstPaint") this.#notePaint();
    });
    page.on("Inspector.targetCrashed", () => this.#revive());
    page.on("Runtime.consoleAPICalled", (call) => this.host.onConsole(...consoleLine(call)));
    page.on("Page.frameAttached", ({ frameId }) => this.#frames.add(frameId));
    page.on("Page.frameDetached", ({ frameId }) => this.#frames.delete(frameId));
    page.on("Page.windowOpen", ({ url, userGesture }) => {
      if (userGesture) this.host.onWindowOpen(url);
    });
    page.on("Page.javascriptDialogOpening", ({ type }) => {
      const isLeaving = type === "beforeunload";
      // The browser itself asks whether to drop what was typed and not saved.
      if (isLeaving && !this.host.headless) return;
      // The application asks in its own words: all else that comes this way is a document's script.
      page.send("Page.handleJavaScriptDialog", { accept: isLeaving }).catch(() => {});
    });
    page.on("Page.javascriptDialogClosed", ({ result }) => {
      if (!result) this.#events.emit("kept");
    });
    page.on("Runtime.exceptionThrown", ({ exceptionDetails: { exception, text } }) => {
      this.host.onConsole("error", exception?.description ?? text);
    });

    const ready = [
      page.send("Inspector.enable"),
      page.send("Page.enable"),
      page.send("Page.setLifecycleEventsEnabled", { enabled: true }),
      page.send("Runtime.enable"),
      page.send("Runtime.addBinding", { name: BINDING }),
      page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: bridgeFor(sessionFrom(this.options.session) + this.host.bridgeScript),
      }),
      this.#paintBackground(),
      this.#place(),
    ];
    // The page is held back until now: everything above was sent before it runs.
    await Promise.all([...ready, page.send("Runtime.runIfWaitingForDebugger")]);
    this.#watchBounds();
  }

  async #paintBackground(): Promise<void> {
    const color = colourOf(this.options.background);
    if (color) await this.#page.send("Emulation.setDefaultBackgroundColorOverride", { color });
  }

  async #place(): Promise<void> {
    const { targetId, options } = this;
    const [{ windowId, bounds }, screens] = await Promise.all([
      this.#browser.send("Browser.getWindowForTarget", { targetId }),
      this.#page.send("Emulation.getScreenInfos").then(
        ({ screenInfos }) => screenInfos,
        // Older browsers don't tell them.
        () => [],
      ),
    ]);
    this.#windowId = windowId;
    const wanted = placeOnScreen(options.bounds, screens);
    const differs = Object.entries(wanted).some(
      ([name, value]) => value !== bounds[name as keyof typeof bounds],
    );
    if (differs) await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: wanted });
    // On a screen that it would fill, the system finds the room for its frame.
    const { width, height, maximised } = options.bounds;
    const isCut = wanted.width !== width || wanted.height !== height;
    if (maximised || isCut) await this.#setState("maximized");
  }

  #watchBounds(): void {
    const interval = this.#zoom.factor === 1 ? WATCH_INTERVAL : ZOOMED_WATCH_INTERVAL;
    this.#watch = setTimeout(async () => {
      await this.bounds().catch(() => {});
      if (!this.#closed) this.#watchBounds();
    }, interval);
  }

  async bounds(): Promise<Bounds> {
    if (this.#closed || this.#windowId === undefined) return this.#bounds;
    const next = boundsFrom(await this.#windowBounds(), this.#bounds);
    const moved = JSON.stringify(next) !== JSON.stringify(this.#bounds);
    this.#bounds = next;
    if (moved) {
      this.#events.emit("moved");
      await this.#zoom.refit();
    }
    return next;
  }

  async session(): Promise<Record<string, string>> {
    const { result } = await this.#page.send("Runtime.evaluate", {
      expression: "({ ...sessionStorage })",
      returnByValue: true,
    });
    return result.value ?? {};
  }

  zoomFactor(): number {
    return this.#zoom.factor;
  }

  async setZoomFactor(factor: number): Promise<void> {
    await this.#zoom.set(factor);
    clearTimeout(this.#watch);
    if (!this.#closed) this.#watchBounds();
  }

  async show(): Promise<void> {
    if ((await this.#windowBounds()).windowState === "minimized") await this.#setState("normal");
    await this.focus();
  }

  async focus(): Promise<void> {
    await this.#page.send("Page.bringToFront");
  }

  async reload(): Promise<void> {
    await this.#page.send("Page.reload");
  }

  /** Where memory is short, the system ends pages. What was typed in them is kept outside. */
  #revive(): void {
    this.host.onConsole("error", "The page's process has died.");
    const last = this.#revived;
    this.#revived = performance.now();
    if (this.#revived - last > REVIVAL_PAUSE) this.reload().catch(() => {});
  }

  async leave(): Promise<boolean> {
    if (this.#closed || !(await this.#holdsEntries())) return true;
    await this.show();
    const answer = new Promise<boolean>((resolve) => {
      this.#events.once("closed", () => resolve(true));
      this.#events.once("kept", () => resolve(false));
    });
    this.#page.send("Page.close").catch(() => {});
    return answer;
  }

  /** Asks the page as the browser would, which then asks its user. */
  async #holdsEntries(): Promise<boolean> {
    const expression = `dispatchEvent(new Event("beforeunload", { cancelable: true }))`;
    const told = this.#page.send("Runtime.evaluate", { expression, returnByValue: true });
    // A page that hangs has nothing left to save.
    const answer = await Promise.race([told, pause(LEAVE_LIMIT)]);
    return answer?.result.value === false;
  }

  async close(): Promise<void> {
    if (this.#closed) return;
    const closed = new Promise<void>((resolve) => this.#events.once("closed", resolve));
    // It sends what was typed last: once it closes, the browser leaves it half a second for that.
    await this.#holdsEntries().catch(() => {});
    if (!this.#closed) await this.#browser.send("Target.closeTarget", { targetId: this.targetId });
    await closed;
  }

  async minimise(): Promise<void> {
    await this.#setState("minimized");
  }

  async toggleMaximise(): Promise<void> {
    await this.#setState(
      (await this.#windowBounds()).windowState === "maximized" ? "normal" : "maximized",
    );
  }

  async toggleFullScreen(): Promise<void> {
    await this.#setState(
      (await this.#windowBounds()).windowState === "fullscreen" ? "normal" : "fullscreen",
    );
  }

  async #windowBounds(): Promise<Protocol.Browser.Bounds> {
    if (this.#windowId === undefined) return {};
    const windowId = this.#windowId;
    return (await this.#browser.send("Browser.getWindowBounds", { windowId })).bounds;
  }

  async #setState(windowState: Protocol.Browser.WindowState): Promise<void> {
    if (this.#windowId === undefined) return;
    const windowId = this.#windowId;
    await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState } });
  }

  async edit(command: string): Promise<void> {
    await this.#page.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
    await this.#page.send("Input.dispatchKeyEvent", { type: "keyUp" });
  }

  async readClipboardImage(): Promise<{ png: Uint8Array; width: number; height: number } | null> {
    const permissions = (more: Protocol.Browser.PermissionType[]) =>
      this.#browser.send("Browser.grantPermissions", {
        origin: PAGE_ORIGIN,
        permissions: [...grantedPermissions, ...more],
      });
    await permissions(["clipboardReadWrite"]);
    await this.#page.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    try {
      const { result, exceptionDetails } = await this.#page.send("Runtime.evaluate", {
        expression: `(${readImage})()`,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      });
      const image = result.value as { base64: string; width: number; height: number } | null;
      if (exceptionDetails || !image) return null;
      return { png: fromBase64(image.base64), width: image.width, height: image.height };
    } finally {
      await this.#page.send("Emulation.setFocusEmulationEnabled", { enabled: false });
      await permissions([]);
    }
  }

  push(channel: string, payload: unknown): void {
    this.deliver({ type: "push", channel, payload });
  }

  /** A message to a page that is gone or loading is lost, as for every page that doesn't listen. */
  deliver(message: ShellMessage): void {
    if (this.#closed || this.#context === undefined) return;
    this.#page
      .send("Runtime.callFunctionOn", {
        functionDeclaration: `(text) => ${RECEIVER}.receive(text)`,
        arguments: [{ value: encode(message, toBase64) }],
        executionContextId: this.#context,
        silent: true,
      })
      .catch(() => {});
  }

  /** The place on disk of a file object that the page holds out under a number. */
  async filePath(id: number): Promise<string | null> {
    const { result } = await this.#page.send("Runtime.callFunctionOn", {
      functionDeclaration: `(id) => ${RECEIVER}.file(id)`,
      arguments: [{ value: id }],
      ...(this.#context === undefined ? {} : { executionContextId: this.#context }),
    });
    if (!result.objectId) return null;
    const { path } = await this.#page.send("DOM.getFileInfo", { objectId: result.objectId });
    return path || null;
  }

  async notify(title: string, body: string): Promise<void> {
    await this.#page.send("Runtime.evaluate", {
      expression: `void new Notification(${JSON.stringify(title)}, ${JSON.stringify({ body })})`,
    });
  }

  on(event: WindowEvent, listener: () => void): () => void {
    this.#events.on(event, listener);
    return () => this.#events.off(event, listener);
  }

  /** To be called once the browser says that the page is gone. */
  markClosed(): void {
    this.#closed = true;
    this.#focused = false;
    clearTimeout(this.#watch);
    this.#events.emit("closed");
  }

  #take(message: PageMessage): void {
    if (message.type === "ready" || message.type === "focus") {
      if (this.#focused === message.focused) return;
      this.#focused = message.focused;
      this.#events.emit(message.focused ? "focus" : "blur");
      return;
    }
    this.host.onMessage(this, message);
  }
}

/** What pages may do without asking; the browser refuses everything else. */
export const grantedPermissions: readonly Protocol.Browser.PermissionType[] = [
  "clipboardSanitizedWrite",
  "notifications",
];

/** The binding shows itself in every frame: only the application's own page may keep it. */
function bridgeFor(script: string): string {
  return `if (self !== top || origin !== ${JSON.stringify(PAGE_ORIGIN)}) delete self.${BINDING};
else { ${script}
}`;
}

/** A page that is loaded anew has gone on from there. */
const sessionFrom = (session = {}) => `if (performance.navigation.type === 0) {
  Object.assign(sessionStorage, ${JSON.stringify(session)});
}
`;

const readImage = `async () => {
  for (const item of await navigator.clipboard.read()) {
    const type = item.types.find((type) => type.startsWith("image/"));
    if (!type) continue;
    const blob = await item.getType(type);
    const { width, height } = await createImageBitmap(blob);
    const url = await new Promise((resolve) => {
      const reader = new FileReader();
      reader.onload = () => resolve(reader.result);
      reader.readAsDataURL(blob);
    });
    return { base64: url.slice(url.indexOf(",") + 1), width, height };
  }
  return null;
}`;

function boundsFrom(bounds: Protocol.Browser.Bounds, last: Bounds): Bounds {
  if (bounds.windowState === "maximized") return { ...last, maximised: true };
  if (bounds.windowState !== "normal") return last;
  const { left, top, width = last.width, height = last.height } = bounds;
  return {
    ...(left === undefined ? {} : { x: left }),
    ...(top === undefined ? {} : { y: top }),
    width,
    height,
  };
}

/** Colours reach us as page styles write them; only plain hexadecimal ones can be painted early. */
function colourOf(text: string | undefined): Protocol.DOM.RGBA | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(text ?? "")?.[1];
  if (!digits) return undefined;
  const full = digits.length === 3 ? digits.replaceAll(/./g, "$&$&") : digits;
  const value = Number.parseInt(full, 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}

const toBase64 = (bytes: Uint8Array) => Buffer.from(bytes).toString("base64");
const fromBase64 = (text: string): Uint8Array => Buffer.from(text, "base64");
