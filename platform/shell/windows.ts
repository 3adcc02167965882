/*
 * Opens the application's windows in the browser and answers what their pages ask for. Requests to
 * open run one after another: each notes what it expects, asks the browser for a page and is
 * settled when that page is attached and started, while uninvited pages are closed. Paused
 * requests are answered from files, from the shell's own pages or by relay, refused, or let
 * through. Configuring has to come first, as it registers the listeners on which all this rests.
 */
import type { Protocol } from "devtools-protocol";
import type { Browser } from "./browser";
import { BrowserGone, type Connection } from "./connection";
import { PAGE_ORIGIN, type PageMessage } from "./messages";
import { answerPageRequest, type PageAnswer } from "./page-files";
import type { MessageRouter } from "./page-messages";
import { grantedPermissions, PageWindow } from "./page-window";
import { relayRequest } from "./relay";
import type { PageOptions, ShellWindows, WindowOptions } from "./shell";

interface WindowsHost {
  readonly headless: boolean;
  browser(): Promise<Browser>;
  readonly messages: MessageRouter;
  openExternal(url: string): Promise<void>;
  onLastClosed(): void;
  isEnding(): boolean;
}

export interface Windows extends ShellWindows {
  open(options: WindowOptions): Promise<PageWindow>;
  all(): readonly PageWindow[];
  /** Adds a page of the shell's own, until the function that it returns is called. */
  serve(page: string, answer: (url: URL) => PageAnswer): () => void;
}

/**
 * The one opening under way. The page's arrival is reported by an event and not by the call that
 * asked for it, so the event handler settles the caller's promise through this.
 */
interface Expected {
  readonly url: string;
  readonly options: WindowOptions;
  resolve(window: PageWindow): void;
  reject(error: Error): void;
}

/** Time that the browser has to show a window that it was asked for. */
const OPEN_LIMIT = 60_000;

export function createWindows(host: WindowsHost): Windows {
  // By session id, the only thing by which a detach event names its page.
  const windows = new Map<string, PageWindow>();
  const ownPages = new Map<string, (url: URL) => PageAnswer>();
  let pages: PageOptions | undefined;
  let prepared: Promise<void> | undefined;
  let expected: Expected | undefined;
  let queue: Promise<unknown> = Promise.resolve();
  // Openings asked for and not yet settled. While there are any, having no window doesn't mean
  // that the last one was closed.
  let opening = 0;
  let lastId = 0;

  const configured = (): PageOptions => {
    if (!pages) throw new Error("Windows are opened before they were configured.");
    return pages;
  };

  const openOutside = (url: string) => {
    if (configured().isExternalUrl(url)) host.openExternal(url).catch(() => {});
  };

  /** An application without a window would go on unseen. */
  const endWhenAllClosed = () => {
    if (windows.size === 0 && opening === 0) host.onLastClosed();
  };

  // Listeners come before the commands, since events may follow as soon as a command takes effect.
  // A request that is paused with nobody listening would hang.
  const prepare = async (connection: Connection) => {
    connection.on("Fetch.requestPaused", (event) => {
      answer(connection, event).catch(() => {});
    });
    connection.on("Target.attachedToTarget", (event) => admit(connection, event));
    connection.on("Target.detachedFromTarget", ({ sessionId }) => {
      connection.release(sessionId);
      const window = windows.get(sessionId);
      if (!window) return;
      windows.delete(sessionId);
      window.markClosed();
      endWhenAllClosed();
    });
    const relayed = configured().interceptRequests.map((start) => ({ urlPattern: `${start}*` }));
    await Promise.all([
      connection.send("Browser.grantPermissions", {
        origin: PAGE_ORIGIN,
        permissions: [...grantedPermissions],
      }),
      connection.send("Fetch.enable", {
        patterns: [
          { urlPattern: `${PAGE_ORIGIN}/*` },
          { urlPattern: "*", resourceType: "Document" },
          ...relayed,
        ],
      }),
      connection.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "page" }, { exclude: true }],
      }),
    ]);
  };

  // A paused request waits until it is fulfilled, failed or continued, so each branch ends in one
  // of these. The order matters: the application's own addresses and the relayed ones begin with
  // https or http too, and would otherwise be taken for pages that lead away.
  const answer = async (
    connection: Connection,
    { requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent,
  ) => {
    const fulfil = ({ status, headers, body }: PageAnswer) =>
      connection.send("Fetch.fulfillRequest", {
        requestId,
        responseCode: status,
        responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
        body: Buffer.from(body).toString("base64"),
      });
    const { folder, interceptRequests } = configured();

    if (request.url.startsWith(`${PAGE_ORIGIN}/`)) {
      const url = new URL(request.url);
      // The path without its slash, so /index.html looks up index.html. A page of the shell's own
      // goes before a file of the same name.
      const ownPage = ownPages.get(url.pathname.slice(1));
      await fulfil(
        ownPage ? ownPage(url) : await answerPageRequest(folder, request.url, interceptRequests),
      );
    } else if (interceptRequests.some((start) => request.url.startsWith(start))) {
      await fulfil(await relayRequest(request));
    } else if (resourceType === "Document" && leaves(request.url, frameId)) {
      await connection.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      // Goes outside only when the frame belongs to one of the windows; an uninvited page is
      // stopped without opening anything.
      if ([...windows.values()].some((window) => window.shows(frameId))) openOutside(request.url);
    } else {
      await connection.send("Fetch.continueRequest", { requestId });
    }
  };

  /** A window shows the application only; the frames in it may show what the page made itself. */
  const leaves = (url: string, frameId: string) =>
    /^(https?|file|ftp):/.test(url) ||
    [...windows.values()].some((window) => window.targetId === frameId);

  const admit = (
    connection: Connection,
    { sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent,
  ) => {
    const { targetId, url, openerId } = targetInfo;
    // The address must be the expected one, and the page mustn't have been opened by another page,
    // which could use the same address.
    if (!expected || expected.url !== url || openerId) {
      connection.send("Target.closeTarget", { targetId }).catch(() => {});
      return;
    }
    const { options, resolve, reject } = expected;
    // Cleared at once, so that a second page with this address isn't taken for the same window.
    expected = undefined;
    lastId += 1;
    const window = new PageWindow(lastId, targetId, connection, sessionId, options, {
      bridgeScript: configured().bridgeScript,
      headless: host.headless,
      onConsole: configured().onConsole,
      onWindowOpen: openOutside,
      onMessage: (caller, message) => {
        take(caller, message).catch((error) => configured().onConsole("error", String(error)));
      },
    });
    // Stored before the start, because the page may be detached during it; the detach handler
    // could otherwise not mark the window as closed.
    windows.set(sessionId, window);
    window.start().then(
      () => resolve(window),
      // Its user may close a window before it is complete.
      (error) => (window.closed ? resolve(window) : reject(error)),
    );
  };

  const take = async (caller: PageWindow, message: PageMessage) => {
    if (message.type === "request" || message.type === "send") {
      const reply = await host.messages.dispatch(caller, message);
      if (reply) caller.deliver(reply);
    } else if (message.type === "file-path") {
      // A failure becomes null, so the page gets an answer either way and doesn't wait for ever.
      const value = await caller.filePath(message.id).catch(() => null);
      caller.deliver({ type: "answer", id: message.id, value });
    } else if (message.type === "zoom-gesture") {
      await configured().onZoomGesture(caller, message.direction);
    } else if (message.type === "open-external") {
      openOutside(message.url);
    }
  };

  const open = async (options: WindowOptions): Promise<PageWindow> => {
    const url = `${PAGE_ORIGIN}/${options.page}`;
    let limit: NodeJS.Timeout | undefined;
    try {
      const browser = await host.browser();
      await browser.ready;
      await prepared;
      return await new Promise<PageWindow>((resolve, reject) => {
        // Set before the browser is asked, as the page may be attached before that call returns.
        expected = { url, options, resolve, reject };
        const late = () => reject(new Error(`The browser opened no window for ${options.page}.`));
        limit = setTimeout(late, OPEN_LIMIT);
        browser.openWindow(url, options.bounds).catch(reject);
        // Without effect once the window is open, since a settled promise ignores later calls; the
        // same holds for the time limit.
        browser.ended.then(() => reject(new BrowserGone()));
      });
    } catch (error) {
      // The caller is about to end too: it has nothing to go on with.
      if (host.isEnding() || error instanceof BrowserGone) return new Promise(() => {});
      throw error;
    } finally {
      clearTimeout(limit);
      // Drops what is left after a failure, so that a page which arrives too late is closed. The
      // queue makes sure that no other opening is waiting here.
      expected = undefined;
    }
  };

  return {
    configure(options) {
      pages = options;
      // Told while the browser starts, so that the first window needn't wait for it.
      prepared = host.browser().then(({ connection }) => prepare(connection));
      prepared.catch(() => {});
    },
    open(options) {
      // One after another: a new window is known only by being the one that was asked for.
      opening += 1;
      const opened = queue.then(() => open(options));
      // The queue goes on after a failure, which it swallows for itself only: the caller holds the
      // promise from before the catch and still gets the error.
      queue = opened
        .catch(() => {})
        .then(() => {
          opening -= 1;
          // Whoever asked for the first window tells why there is none.
          if (lastId > 0) endWhenAllClosed();
        });
      return opened;
    },
    all: () => [...windows.values()],
    serve(page, answer) {
      // Matched without a leading slash, and a second answer for the same page replaces the first.
      ownPages.set(page, answer);
      return () => ownPages.delete(page);
    },
  };
}
