/*
 * Shows `FileMedia` in a real browser with files of many kinds and checks what stands on the page:
 * a picture, a player's failure, a drawing, a card or the caller's text. Reads are answered by
 * hand where their order matters, and the callbacks are watched along with the page.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { unreadable } from "../../../platform/unreadable.mjs";
import { show } from "../../kit/testing";
import { FileMedia, type MediaOptions } from "./file-media";
import type { MediaValue } from "./media-value";

const DOT =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
const picture = (content = DOT, mimeType = "image/png"): MediaValue => ({
  type: "binary",
  content,
  encoding: "base64",
  mimeType,
});

/**
 * The returned function replaces the options as a whole: what the next call leaves out is gone,
 * not kept from before. The component stays mounted, so its state lives through the change.
 */
function showMedia(start: Partial<MediaOptions>) {
  const [media, setMedia] = createSignal<MediaOptions>({ mode: "auto", ...start });
  show(() => <FileMedia media={media()} fallback={() => <p>Le texte</p>} />);
  return (next: Partial<MediaOptions>) => setMedia({ mode: "auto", ...next });
}

test("a picture is read when nobody holds it; only the last one asked for counts", async () => {
  const answers = new Map<string, (value: MediaValue | undefined) => void>();
  // Each promise stays open until the test calls the function stored under its path, which lets
  // the second file answer before the first.
  const readFile = (path: string) =>
    new Promise<MediaValue | undefined>((resolve) => answers.set(path, resolve));
  const onLoad = vi.fn();
  const change = showMedia({ path: "a.png", readFile, onLoad });
  await expect.element(page.getByText("Loading image...")).toBeVisible();
  change({ path: "b.png", readFile, onLoad });
  answers.get("b.png")?.(picture());
  await expect.element(page.getByAltText("b.png")).toBeInTheDocument();
  await vi.waitFor(() => expect(onLoad).toHaveBeenCalledOnce());
  // The first file answers late, and with nothing. Were that answer not dropped, an error would
  // take the place of the second picture.
  answers.get("a.png")?.(undefined);
  await expect.element(page.getByAltText("b.png")).toBeInTheDocument();
});

// Each case ends in another branch. A failed read leaves no address and gets the plain message;
// the damaged picture has an address that the browser refuses, and gets the message for damaged
// files. A sound refused in the same way keeps the plain message. The zip content has no kind of
// its own and falls to the card.
test.each<[string, Partial<MediaOptions>, string]>([
  ["deleted", { path: "a.png", deleted: true }, "Removed image file."],
  ["nothing to read", { path: "a.mp3" }, "audio preview unavailable."],
  [
    "a failed read",
    { path: "a.png", readFile: () => Promise.reject(new Error()) },
    "Unable to load image.",
  ],
  ["a damaged picture", { path: "a.png", current: picture("AAAA") }, unreadable.damaged],
  [
    "a sound that is none",
    { path: "a.wav", current: picture("AAAA", "audio/wav") },
    "Unable to load audio.",
  ],
  [
    "binary content",
    { path: "data/export.bin", current: picture(DOT, "application/zip") },
    "data/export.bin is binary.",
  ],
  ["any other file", { path: "notes.txt" }, "Le texte"],
])("%s", async (_, media, text) => {
  showMedia(media);
  await expect.element(page.getByText(text)).toBeVisible();
});

test("a drawing stands under its source; one that can't be read is told once it comes", async () => {
  const onError = vi.fn();
  const source = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  const current = { type: "text", content: source, mimeType: "image/svg+xml" } as const;
  const change = showMedia({ path: "logo.svg", current, onError });
  await expect.element(page.getByText("Le texte")).toBeVisible();
  await expect.element(page.getByTitle("logo.svg")).toBeInTheDocument();
  expect(onError).not.toHaveBeenCalled();
  // With the type of plain text the content no longer counts as a drawing: the frame goes, the
  // source stays, and the failure is told once.
  change({ path: "logo.svg", current: { ...current, mimeType: "text/plain" }, onError });
  await expect.element(page.getByTitle("logo.svg")).not.toBeInTheDocument();
  await expect.element(page.getByText("Le texte")).toBeVisible();
  expect(onError).toHaveBeenCalledExactlyOnceWith({ kind: "svg" });
});

test("a drawing that nothing can draw leaves the page alive", async () => {
  // Level 0 is one rectangle and each further level uses the one before ten times, so level 8 asks
  // for 10^8 rectangles from a short text.
  const levels = Array.from({ length: 9 }, (_, level) => {
    const part = level ? `<use href="#l${level - 1}"/>`.repeat(10) : '<rect width="9" height="9"/>';
    return `<g id="l${level}">${part}</g>`;
  });
  const content = `<svg xmlns="http://www.w3.org/2000/svg"><defs>${levels.join("")}</defs><use href="#l8"/></svg>`;
  showMedia({ path: "a.svg", current: { type: "text", content, mimeType: "image/svg+xml" } });
  const start = performance.now();
  // Thirty frames of the page itself must pass within three seconds, whatever the drawing is doing
  // in its frame.
  for (let frame = 0; frame < 30; frame += 1) await new Promise(requestAnimationFrame);
  expect(performance.now() - start).toBeLessThan(3_000);
});
