/*
 * Drives a real browser through the shell's windows and checks both sides: what a page sees, by
 * evaluating code in it, and what the shell does, through mocks and console lines. One browser and
 * one main window serve nearly all tests, so page globals, zoom and mock calls carry over from one
 * test to the next; tests clear or count them where it matters, and close further windows that
 * they open. The last test does without the browser and plays its events by hand, to get a timing
 * that a real one would seldom give.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { decode } from "fast-png";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startScreen } from "../../scripts/lib/screen.mjs";
import { type Browser, startBrowser } from "./browser";
import type { Connection, Session } from "./connection";
import { bundle } from "./fixtures/bundle";
import { createMessageRouter } from "./page-messages";
import type { PageWindow } from "./page-window";
import { askForPath } from "./path-form";
import { createWindows, type Windows } from "./windows";

const folder = mkdtempSync(join(tmpdir(), "tolvo-windows-"));
const messages = createMessageRouter();
const openExternal = vi.fn(async () => {});
const onZoomGesture = vi.fn();
/**
 * Lines of all windows in the order of arrival. A test that waits for a line notes the length
 * first and looks only at what came after it.
 */
const consoleLines: string[] = [];
let browser: Browser;
let windows: Windows;
let window: PageWindow;
let screen: Awaited<ReturnType<typeof startScreen>>;
let server: Server;
let closedServer: string;

beforeAll(async () => {
  // Names no origin: a page may not read its answers by itself.
  server = createServer((request, response) => {
    response.setHeader("content-type", "application/json");
    response.end(JSON.stringify({ path: request.url, key: request.headers["x-key"] ?? null }));
  });
  // Port 0 lets the system pick a free one; the real number is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  closedServer = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Real windows wherever a screen can be had: headless ones open another way.
  screen = await startScreen();
  if (screen) vi.stubEnv("DISPLAY", screen.display);
  // No system has it, as a container lacks that of the terminal from which one came.
  vi.stubEnv("LANG", "fr_XX.UTF-8");
  browser = await startBrowser({
    profile: join(folder, "profile"),
    headless: !screen,
    switches: [],
  });
  // Registered before any window is opened, because the event that ties a target to its session
  // comes once, when the page is attached.
  browser.connection.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    sessions.set(targetInfo.targetId, browser.connection.session(sessionId));
  });
  windows = createWindows({
    headless: !screen,
    messages,
    // The same running browser for each call, as configuring and opening both ask for it.
    browser: async () => browser,
    openExternal,
    onLastClosed: () => {},
    isEnding: () => false,
  });
  // Must come before the first window is opened: opening waits for the preparation that starts
  // here.
  windows.configure({
    folder: join(import.meta.dirname, "fixtures/pages"),
    bridgeScript: await bundle("bridge.ts", "browser"),
    interceptRequests: [`${closedServer}/relayed/`],
    // Web and mail addresses may go outside. Others, such as file: or chrome:, fail this test and
    // are dropped, on which the tests of addresses that lead nowhere rely.
    isExternalUrl: (url) => /^(https?|mailto):/.test(url),
    onConsole: (level, text) => consoleLines.push(`${level} ${text}`),
    onZoomGesture,
  });
  // Gives back its arguments as a list. Many tests also use it as a round trip: once its answer is
  // in the page, earlier messages have had their turn.
  messages.handle("echo", (_caller, ...values) => values);
  messages.handle("fail", () => {
    throw new Error("Le dossier est introuvable");
  });
  // Stays open to the end, and is what windows.all() holds between tests.
  window = await open();
});

afterAll(async () => {
  server.close();
  await browser.close();
  screen?.stop();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** A window whose page has run its own code. */
async function open(session?: Record<string, string>): Promise<PageWindow> {
  // Earlier pages have logged the same words; without this mark their lines would end the wait at
  // once.
  const seen = consoleLines.length;
  const bounds = { width: 1000, height: 700 };
  // The session is left out altogether when none is given, instead of being passed as undefined.
  const opened = await windows.open({ page: "index.html", bounds, ...(session && { session }) });
  await vi.waitFor(() => expect(consoleLines.slice(seen).join()).toContain("page ready"));
  return opened;
}

/**
 * From target id to session. A PageWindow shows only its target id, while commands to its page go
 * through the session. The listener in beforeAll fills it.
 */
const sessions = new Map<string, Session>();

function pageOf({ targetId }: PageWindow): Session {
  const session = sessions.get(targetId);
  if (!session) throw new Error("No such page.");
  return session;
}

/**
 * Evaluates the expression as if the user had caused it, waits for a promise and gets the result
 * as plain JSON data. An expression whose value can't be sent that way therefore ends in undefined
 * or picks out fields. An exception in the page becomes an error of the test.
 */
async function inPage<Result = unknown>(target: PageWindow, expression: string): Promise<Result> {
  const { result, exceptionDetails } = await pageOf(target).send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
  return result.value as Result;
}

test("values cross both ways as they are", async () => {
  // Bytes are spread into a plain list, since the result returns to the test as JSON. Five values
  // go out and four come back: the undefined at the end is dropped.
  const answer = await inPage(
    window,
    `port.request("echo", "é", null, { list: [1, true] }, new Uint8Array([0, 255]), undefined)
      .then((values) => ({ values: values.slice(0, 3), bytes: [...values[3]], count: values.length }))`,
  );
  expect(answer).toEqual({ values: ["é", null, { list: [1, true] }], bytes: [0, 255], count: 4 });
});

test("a request fails with its handler's message, and without a handler too", async () => {
  const failure = (channel: string) =>
    inPage(window, `port.request("${channel}").catch((error) => error.message)`);
  expect(await failure("fail")).toBe("Le dossier est introuvable");
  expect(await failure("unknown")).toContain("unknown");
});

test("each listener of a page ends by itself", async () => {
  await inPage(
    window,
    `heard = []; const listen = (name) => port.subscribe("event", (value) => heard.push(name + value));
     listen("a")(); listen("b"); undefined`,
  );
  window.push("event", 1);
  // The first listener was ended as soon as it was added, so only the second hears the push. The
  // push went out before the answer to this request, so it has been heard by the time the list is
  // read.
  expect(await inPage(window, "port.request('echo').then(() => heard)")).toEqual(["b1"]);
});

test("the console's objects are told with their fields", async () => {
  await inPage(
    window,
    `console.warn("sync", { folder: "/a", tries: 2, last: null }, [1, "b"], new Map(), undefined);
     console.error(new Error("perdu"))`,
  );
  expect(consoleLines.at(-2)).toBe(
    'warn sync { folder: "/a", tries: 2, last: null } [1, "b"] Map(0) undefined',
  );
  expect(consoleLines.at(-1)).toContain("error Error: perdu\n    at ");
});

test("neither page code nor a frame in the page reaches the shell", async () => {
  const found = await inPage(
    window,
    `new Promise((resolve) => {
      const frame = document.createElement("iframe");
      frame.src = URL.createObjectURL(new Blob(["<p>x"], { type: "text/html" }));
      frame.onload = () => resolve([window, frame.contentWindow].map(
        (place) => "tolvoShellBinding" in place || (place !== window && "port" in place)));
      document.body.append(frame);
    })`,
  );
  // First the page, where only the binding's name would count, as port belongs there; then the
  // frame, where either name would.
  expect(found).toEqual([false, false]);
});

test("a page runs the scripts that stand in its file, and none that come later", async () => {
  const foreign = `{ const script = document.createElement("script");
    script.textContent = "var foreign = true";
    document.body.append(script); }
    [typeof own, typeof foreign]`;
  // typeof gives "undefined" for a variable that doesn't exist instead of throwing, so a blocked
  // script shows as a value and not as a failed evaluation.
  expect(await inPage(window, foreign)).toEqual(["boolean", "undefined"]);
});

test("a window without a place opens in the middle of the screen", async () => {
  const bounds = { width: 640, height: 480 };
  const centred = await windows.open({ page: "index.html", bounds });
  const available = await inPage<number[]>(window, "[screen.availWidth, screen.availHeight]");
  // Half of what is left on each axis: on a screen with 1280 by 1024 available, x is (1280 - 640)
  // / 2 = 320 and y is (1024 - 480) / 2 = 272.
  const [left, top] = [(available[0] ?? 0) - 640, (available[1] ?? 0) - 480].map(
    (rest) => rest / 2,
  );
  expect(await centred.bounds()).toEqual({ ...bounds, x: left, y: top });
  await centred.close();
});

test("windows share their storage, and each speaks for itself", async () => {
  const second = await open();
  const callers: number[] = [];
  messages.on("who", (caller) => callers.push(caller.id));
  // Both windows have the same origin, so what one stores the other reads. The message, however,
  // must come with the window that sent it.
  await inPage(second, "localStorage.setItem('siren', '123456789'); port.send('who')");
  expect(await inPage(window, "localStorage.getItem('siren')")).toBe("123456789");
  expect(callers).toEqual([second.id]);
  await second.close();
  expect(second.closed).toBe(true);
  expect(windows.all()).toEqual([window]);
});

test("a page begins with the session that its window is given, and goes on from there", async () => {
  const second = await open({ company: "123456789" });
  expect(await second.session()).toEqual({ company: "123456789" });
  const seen = consoleLines.length;
  // A reload keeps the page's sessionStorage. Were the given session written again on each load,
  // the old number would return here.
  await inPage(second, "sessionStorage.setItem('company', '987654321'); location.reload()");
  await vi.waitFor(() => expect(consoleLines.slice(seen).join()).toContain("page ready"));
  expect(await second.session()).toEqual({ company: "987654321" });
  // sessionStorage belongs to one window, so the main one has seen nothing of either number.
  expect(await window.session()).toEqual({});
  await second.close();
});

test.each([
  ["navigation", "location.href = 'https://example.com/a'", "https://example.com/a"],
  ["new window", "window.open('https://example.com/b')", "https://example.com/b"],
  ["mail link", click("mailto:aide@example.com"), "mailto:aide@example.com"],
  ["link", click("https://example.com/c"), "https://example.com/c"],
])("%s: opens outside, the page stays", async (_name, action, url) => {
  // The mock is shared by the whole file, and the check below compares its full list of calls.
  openExternal.mockClear();
  await inPage(window, `${action}; undefined`);
  // Compares the whole list, so an address that is opened twice fails as well as one that isn't
  // opened.
  await vi.waitFor(() => expect(openExternal.mock.calls).toEqual([[url]]));
  expect(await inPage(window, "location.href")).toBe("https://renderer.fe/index.html");
  expect(windows.all()).toHaveLength(1);
});

test("a page whose process died is loaded anew, and speaks as before", async () => {
  const other = await open();
  const seen = consoleLines.length;
  // Not awaited, and its failure is dropped: the process that would have to answer is the one that
  // dies.
  pageOf(other)
    .send("Page.crash")
    .catch(() => {});
  await vi.waitFor(() => expect(consoleLines.slice(seen).join()).toContain("page ready"));
  // An answer needs a working bridge in the new process and a shell that still knows the window,
  // so this covers both.
  expect(await inPage(other, `port.request("echo", "é")`)).toEqual(["é"]);
  await other.close();
});

test("a link of a document shown in the page opens outside", async () => {
  openExternal.mockClear();
  await inPage(
    window,
    `new Promise((resolve) => {
      shown = document.createElement("iframe");
      const text = "<a target=_blank href=https://example.com/d>x</a>";
      shown.src = URL.createObjectURL(new Blob([text], { type: "text/html" }));
      shown.onload = resolve;
      document.body.append(shown);
    }).then(() => {})`,
  );
  // A blob address has the origin of the page that made it, which lets the page reach into the
  // frame's document and click there.
  await inPage(window, "shown.contentDocument.links[0].click()");
  await vi.waitFor(() => expect(openExternal.mock.calls).toEqual([["https://example.com/d"]]));
  expect(windows.all()).toEqual([window]);
});

test("a shown document runs no script of its own, and no dialog holds the page up", async () => {
  const asked = vi.fn();
  // Listens before the document is shown, or a dialog that opens at once would go unnoticed.
  pageOf(window).on("Page.javascriptDialogOpening", asked);
  await inPage(window, showRedPdf("app.response('Mot de passe'); app.mailMsg(false, 'a@b.fr')"));
  await vi.waitFor(async () => {
    const { data } = await pageOf(window).send("Page.captureScreenshot");
    const { data: colours, channels } = decode(Buffer.from(data, "base64"));
    // The samples lie in one row, so a pixel starts at each multiple of the channel count: with 3
    // channels, index 6 is the red of the third pixel, 7 its green and 8 its blue.
    const isRed = (_: unknown, at: number) =>
      at % channels === 0 && colours[at] === 255 && colours[at + 1] === 0 && colours[at + 2] === 0;
    expect(colours.some(isRed)).toBe(true);
  });
  // Counts only after red was seen: the document's script has its turn before the drawing, so a
  // dialog would have come by now.
  expect(asked).not.toHaveBeenCalled();
  // The page's own prompt gives null at once. If it opened a dialog, this evaluation would hang.
  expect(await inPage(window, "prompt('Mot de passe')")).toBeNull();
});

test("what nobody saved leaves with its window only when the user says so", async () => {
  const second = await open();
  const page = pageOf(second);
  await inPage(second, "onbeforeunload = (event) => event.preventDefault(); undefined");
  // Browsers ask nobody who hasn't touched the page.
  await page.send("Input.dispatchKeyEvent", { type: "keyDown", key: "a", text: "a" });
  const answer = async (accept: boolean) => {
    // Unseen ones have nobody to ask.
    if (!screen) return;
    // Answering fails as long as no dialog is open, so the call is repeated until one is.
    await vi.waitFor(async () => {
      // So soon after its last question the browser may pass over the window's button.
      if (accept) page.send("Page.close").catch(() => {});
      await page.send("Page.handleJavaScriptDialog", { accept });
    });
  };
  // Not awaited yet: with a dialog open, it settles only after the answer below.
  const left = second.leave();
  await answer(false);
  // With a screen the user refused, which gives false. Without one nobody is asked, and the page
  // leaves.
  expect(await left).toBe(!screen);
  await answer(true);
  await vi.waitFor(() => expect(second.closed).toBe(true));
  // Nothing in the main window objects, so the answer is yes; it stays open all the same, and
  // later tests go on with it.
  expect(await window.leave()).toBe(true);
  expect(window.closed).toBe(false);
});

test.each(["file:///etc/passwd", "chrome://version", "javascript:void 0"])(
  "%s leads nowhere",
  async (url) => {
    openExternal.mockClear();
    await inPage(window, `${click(url)}; location.href = ${JSON.stringify(url)}; undefined`);
    // The address is read after a round trip to the shell, which gives a wrong navigation or a
    // report to the shell time to take effect.
    expect(await inPage(window, "port.request('echo').then(() => location.href)")).toBe(
      "https://renderer.fe/index.html",
    );
    expect(openExternal).not.toHaveBeenCalled();
  },
);

/** The document runs the script when it is opened, before it is drawn. */
function showRedPdf(script: string): string {
  // A page of 99 by 99 units filled with pure red, the colour that the screenshot is searched for.
  // The script stands in hexadecimal because parentheses, which it contains, delimit plain strings
  // in a PDF. The stream's 24 bytes are the 23 characters of its line and the line break, so
  // Length must change along with the drawing.
  const text = `%PDF-1.7
1 0 obj<</Type/Catalog/Pages 2 0 R/OpenAction<</S/JavaScript/JS<${Buffer.from(script).toString("hex")}>>>>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R>>endobj
4 0 obj<</Length 24>>stream
1 0 0 rg 0 0 99 99 re f
endstream endobj
trailer<</Root 1 0 R>>`;
  // JSON.stringify turns the document with its line breaks into a valid string literal. The
  // closing undefined keeps the expression's value sendable.
  return `pdf = document.createElement("iframe");
    pdf.src = URL.createObjectURL(new Blob([${JSON.stringify(text)}], { type: "application/pdf" }));
    document.body.append(pdf);
    undefined`;
}

function click(url: string): string {
  // The link is put into a page global without a declaration, so that the same code can run again
  // in the same page.
  return `link = Object.assign(document.createElement("a"), { href: ${JSON.stringify(url)} });
    document.body.append(link);
    link.click()`;
}

test("the main process asks servers that refuse pages, the listed ones only", async () => {
  // The header makes the browser ask the server for leave before a request to another origin. The
  // server names no origin, so a request that the shell doesn't relay ends in the catch.
  const ask = (path: string) =>
    inPage(
      window,
      `fetch("${closedServer}${path}", { headers: { "x-key": "k" } })
        .then((response) => response.json()).catch(() => "refused")`,
    );
  // The path starts with the listed prefix, so the main process asks in the page's place; query
  // and header must get through unchanged.
  expect(await ask("/relayed/x?q=1")).toEqual({ path: "/relayed/x?q=1", key: "k" });
  expect(await ask("/other")).toBe("refused");
});

test("zoom holds for one page and follows the window", async () => {
  const width = () => inPage<number>(window, "innerWidth");
  const density = () => inPage<number>(window, "devicePixelRatio");
  const full = await width();
  const usual = await density();
  await window.setZoomFactor(2);
  // Twice the zoom halves the width in page units and doubles the density: 1000 at density 1
  // becomes 500 at density 2. An odd width is rounded up, 985 to 493.
  expect([await width(), await density()]).toEqual([Math.ceil(full / 2), 2 * usual]);
  const { windowId } = await browser.connection.send("Browser.getWindowForTarget", {
    targetId: window.targetId,
  });
  await browser.connection.send("Browser.setWindowBounds", { windowId, bounds: { width: 800 } });
  // The window shrinks from 1000 to 800, so the page loses 200 unzoomed units: from a full width
  // of 1000, (1000 - 200) / 2 = 400 remain at factor 2.
  await vi.waitFor(async () => expect(await width()).toBe(Math.ceil((full - 200) / 2)));
  await window.setZoomFactor(1);
  await vi.waitFor(async () => expect(await width()).toBe(full - 200));
  await expect(window.setZoomFactor(0)).rejects.toThrow("Invalid zoom factor");
  // The refused factor must leave the last valid one in place.
  expect(window.zoomFactor()).toBe(1);
});

test("a pinch is reported unless the page handled it, and kept from the browser", async () => {
  // Pages get a pinch as a wheel event with the control key held; a negative deltaY means zooming
  // in.
  const pinch = () =>
    pageOf(window).send("Input.dispatchMouseEvent", {
      type: "mouseWheel",
      modifiers: 2,
      x: 50,
      y: 50,
      deltaX: 0,
      deltaY: -100,
    });
  // Being passive, this listener can't cancel the event itself. It only notes whether it could
  // still be cancelled, without which the browser's own zoom couldn't be held back.
  await inPage(
    window,
    "addEventListener('wheel', (e) => { kept = e.cancelable; }, { capture: true, passive: true })",
  );
  await pinch();
  await vi.waitFor(() => expect(onZoomGesture.mock.calls).toEqual([[window, "in"]]));
  expect(await inPage(window, "kept")).toBe(true);
  await inPage(window, "addEventListener('wheel', (e) => e.preventDefault(), { passive: false })");
  await pinch();
  // A wrong report would have reached the shell before the answer to this request, so the count
  // below can be trusted to be final.
  await inPage(window, "port.request('echo')");
  // Still the call of the first pinch, as the mock isn't cleared in between.
  expect(onZoomGesture).toHaveBeenCalledTimes(1);
});

test("keys by which the browser would close, empty or print a window do nothing there", async () => {
  // dispatchEvent gives false for a cancelled event, so the filter keeps the keys that were let
  // through. Control is held unless the third entry says otherwise, as for F7. Of the six, only
  // the plain reload remains.
  const pressed = `[["w"], ["F4"], ["p"], ["R", true], ["r"], ["F7", false, false]].filter(
    ([key, shiftKey, ctrlKey = true]) => document.body.dispatchEvent(new KeyboardEvent("keydown",
      { key, shiftKey, ctrlKey, cancelable: true, bubbles: true })))`;
  expect(await inPage(window, pressed)).toEqual([["r"]]);
});

test("the browser's own menu opens where it copies, saves or spells, and nowhere else", async () => {
  // Only the first paragraph is selected, so the two paragraphs differ in nothing but that. The
  // body is emptied before the result is returned, which keeps these elements out of later tests.
  const opened = `(() => {
    document.body.innerHTML = "<p>Loyer</p><p>TVA</p><input><img><button>Payer</button>";
    getSelection().selectAllChildren(document.querySelector("p"));
    const opened = [...document.body.children].filter((element) => element.dispatchEvent(
      new MouseEvent("contextmenu", { cancelable: true, bubbles: true, composed: true })));
    document.body.replaceChildren();
    return opened.map(({ localName, textContent }) => localName + textContent);
  })()`;
  expect(await inPage(window, opened)).toEqual(["pLoyer", "input", "img"]);
});

test("the path of a file from disk is known, a file made in the page has none", async () => {
  const path = join(folder, "facture n° 1.pdf");
  writeFileSync(path, "x");
  await inPage(
    window,
    "document.body.append(Object.assign(document.createElement('input'), { type: 'file' }))",
  );
  const page = pageOf(window);
  // Without returnByValue the result is a handle to the element, whose objectId the next command
  // needs; inPage would give a copy of the data instead.
  const { result } = await page.send("Runtime.evaluate", {
    expression: "document.querySelector('input')",
  });
  await page.send("DOM.setFileInputFiles", { files: [path], objectId: result.objectId ?? "" });
  const paths =
    "Promise.all([document.querySelector('input').files[0], new File(['x'], 'x')].map(port.filePath))";
  // Polled, because the page may see the chosen file a little later than the command is answered.
  await expect.poll(() => inPage(window, paths)).toEqual([path, null]);
});

test("pages may write the clipboard and notify, nothing more", async () => {
  const states = (names: string[]) =>
    inPage(
      window,
      `Promise.all(${JSON.stringify(names)}.map((name) =>
        navigator.permissions.query({ name }).then(({ state }) => state)))`,
    );
  expect(await states(["notifications", "clipboard-write"])).toEqual(["granted", "granted"]);
  // Draws a picture of 3 by 2 pixels and writes it as PNG; the unequal sides would show width and
  // height being swapped.
  const image = `(async () => {
    const canvas = new OffscreenCanvas(3, 2);
    canvas.getContext("2d").fillRect(0, 0, 3, 2);
    const png = await canvas.convertToBlob();
    await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
  })()`;
  await inPage(window, image);
  const read = await window.readClipboardImage();
  // The second byte of each PNG file is the letter P, which tells that encoded data came back and
  // not raw pixels.
  expect([read?.width, read?.height, read?.png[1]]).toEqual([3, 2, "P".charCodeAt(0)]);
  // The page itself may not read the clipboard, although the shell has just done so for its
  // window.
  expect(await states(["clipboard-read", "geolocation", "camera"])).toEqual([
    "denied",
    "denied",
    "denied",
  ]);
});

// Each row has a path that is refused, the message for it and a path that is accepted. A folder
// must exist, while a file to save must not: this test's own file serves as the one that is
// already there.
test.each([
  ["folders", "/nulle/part", "Introuvable\u00a0: /nulle/part", folder],
  [
    "save",
    import.meta.filename,
    "Ce fichier existe déjà\u00a0: indiquez un autre nom.",
    join(folder, "nouveau.zip"),
  ],
] as const)("without a dialog program a small window asks for the path (%s)", async (...given) => {
  const [kind, wrong, problem, right] = given;
  const chosen = askForPath(windows, { kind, title: "Choisir", defaultPath: folder });
  // The main window is the only other one open at this point, so any further window is the one
  // that asks.
  const dialog = await vi.waitUntil(() => windows.all().find((other) => other !== window));
  const submit = async (path: string) => {
    // Reading the value throws while the page has no input, so this waits until the form is there.
    await vi.waitFor(() => inPage(dialog, "document.querySelector('input').value"));
    await inPage(
      dialog,
      `document.querySelector("input").value = ${JSON.stringify(path)};
      document.querySelector("button").click()`,
    );
  };
  // The suggested folder ends in a slash, ready for a name to be typed after it.
  await vi.waitFor(async () =>
    expect(await inPage(dialog, "document.querySelector('input').value")).toBe(`${folder}/`),
  );
  await submit(wrong);
  await vi.waitFor(async () =>
    expect(await inPage(dialog, "document.querySelector('p')?.textContent")).toBe(problem),
  );
  // The same window takes the second try: a refused path leaves the question open, and the promise
  // settles only now.
  await submit(right);
  expect(await chosen).toEqual([right]);
});

test("Escape closes the window that asks for a path", async () => {
  const chosen = askForPath(windows, { kind: "files", title: "Choisir un fichier" });
  const dialog = await vi.waitUntil(() => windows.all().find((other) => other !== window));
  await vi.waitFor(() => inPage(dialog, "document.querySelector('input').value"));
  const key = { type: "keyDown", key: "Escape", windowsVirtualKeyCode: 27 } as const;
  // A press that comes before the window has the focus reaches nobody.
  const press = () =>
    pageOf(dialog)
      .send("Input.dispatchKeyEvent", key)
      .catch(() => {});
  // Pressed again every half second until the window reacts. The finally below stops this in case
  // of failure too, or the timer would go on into the next test.
  const pressing = setInterval(press, 500);
  await press();
  // An empty list stands for nothing chosen; closing the window is no error.
  expect(await chosen.finally(() => clearInterval(pressing))).toEqual([]);
});

test("an only window that its user closes before it is complete ends the application", async () => {
  const listeners = new Map<string, (event: object) => void>();
  // Calls the listener that the windows registered for this event, as the browser would.
  const tell = (event: string, payload: object) => listeners.get(event)?.(payload);
  // A connection whose session answers any command by reporting that the page is gone, so the
  // window closes in the middle of its start. Neither event names a session: both carry undefined,
  // under which the window is stored and found again.
  const connection = {
    on: (event: string, listener: () => void) => listeners.set(event, listener),
    send: async () => ({}),
    session: () => ({ on: () => {}, send: async () => tell("Target.detachedFromTarget", {}) }),
    release: () => {},
  } as unknown as Connection;
  const onLastClosed = vi.fn();
  const closing = createWindows({
    headless: true,
    messages,
    browser: async () => ({
      connection,
      ready: Promise.resolve(),
      ended: new Promise(() => {}),
      // Reports the new page with the address that was asked for and no opener, which is what
      // admits it as the expected window.
      openWindow: async (url) => tell("Target.attachedToTarget", { targetInfo: { url } }),
      close: async () => {},
    }),
    openExternal,
    onLastClosed,
    isEnding: () => false,
  });
  closing.configure({
    folder,
    bridgeScript: "",
    interceptRequests: [],
    isExternalUrl: () => false,
    onConsole: () => {},
    onZoomGesture,
  });
  // Resolves although the window is already closed, since a close by the user doesn't count as a
  // failure to open.
  await closing.open({ page: "index.html", bounds: { width: 640, height: 480 } });
  // Not called at the moment of closing, when the opening still counts as under way, but once it
  // is settled. Later detach events find no window any more, so it stays at one call.
  await vi.waitFor(() => expect(onLastClosed).toHaveBeenCalledOnce());
});
