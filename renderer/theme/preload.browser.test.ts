/*
 * Runs the preload script in an iframe and checks the attributes, styles and storage it leaves
 * behind. Each case fills localStorage, starts a frame and reads the result from the frame's
 * document. The frame and the test page share one storage, which is therefore cleared around each
 * test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";

const script = new URL("./preload.js", import.meta.url).href;
const css = "--background-base: rgb(1, 2, 3);\n  --text-base: #000000;";
let frame: HTMLIFrameElement;

beforeEach(() => {
  localStorage.clear();
});

afterEach(() => {
  frame.remove();
  localStorage.clear();
});

/** Runs the script in a fresh page and tells what the page looks like then. */
async function start(stored: Record<string, string>) {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  frame = document.createElement("iframe");
  // A srcdoc document has the origin of its parent, which lets the script see the entries stored
  // above and the test read contentDocument.
  frame.srcdoc = `<!doctype html><html><head><script src="${script}"></script></head></html>`;
  // The listener is added before the frame is attached, so the event cannot be missed; it fires
  // after the script in the head has run.
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
  document.body.append(frame);
  await loaded;
  const page = frame.contentDocument;
  const root = page?.documentElement;
  return {
    theme: root?.dataset.theme,
    scheme: root?.dataset.colorScheme,
    background: root && getComputedStyle(root).getPropertyValue("--background-base"),
    painted: Boolean(page?.getElementById("fe-theme-preload")),
  };
}

test.each([
  ["nothing chosen", {}, "tolvo", true],
  ["a chosen theme", { "ferrolin-theme-id": "nord" }, "nord", true],
  [
    "the built-in theme, whose colours are not cached",
    { "ferrolin-theme-id": "fe-2" },
    "fe-2",
    false,
  ],
  ["the old id of the built-in theme", { "ferrolin-theme-id": "fe-1" }, "fe-2", false],
])("%s", async (_case, stored, theme, painted) => {
  // Styles are stored in each case, so an unpainted page shows that the script passed them over or
  // dropped them.
  const page = await start({
    "ferrolin-theme-css-light": css,
    "ferrolin-color-scheme": "dark",
    ...stored,
  });
  expect(page).toEqual({
    theme,
    scheme: "light",
    painted,
    background: painted ? "rgb(1, 2, 3)" : "",
  });
  // The stored "dark" is overwritten, not just ignored.
  expect(localStorage.getItem("ferrolin-color-scheme")).toBe("light");
});

test("a migrated theme drops the styles of its old id; without styles nothing is painted", async () => {
  await start({ "ferrolin-theme-id": "fe-1", "ferrolin-theme-css-light": css });
  expect({ ...localStorage }).toEqual({
    "ferrolin-theme-id": "fe-2",
    "ferrolin-color-scheme": "light",
  });
  // The next start replaces the variable, and afterEach would then remove only the second frame.
  frame.remove();
  expect(await start({ "ferrolin-theme-id": "nord" })).toMatchObject({
    theme: "nord",
    painted: false,
  });
});
