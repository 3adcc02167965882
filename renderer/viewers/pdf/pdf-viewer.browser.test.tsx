/*
 * Runs the viewer in a real browser, where object URLs, `embed` elements and messages between
 * frames exist. The tests hand it generated PDFs and watch the address of the `embed`, the
 * messages shown in its place and the moment it counts as ready. The last two tables check the
 * decoding of data URIs by itself.
 */
import { PDFDocument } from "@cantoo/pdf-lib";
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { show } from "../../kit/testing";
import { blobFromDataUri } from "./data-uri";
import { PdfViewer } from "./pdf-viewer";

/**
 * Null means that no display is on the page, whether the viewer still waits, holds the file back
 * or failed.
 */
const shown = () => document.querySelector("embed")?.getAttribute("src") ?? null;

async function pdf(passwords?: { userPassword: string; ownerPassword: string }) {
  const document = await PDFDocument.create();
  document.addPage();
  if (passwords) document.encrypt(passwords);
  return document.saveAsBase64({ dataUri: true });
}

test("a data URI is shown as a PDF whatever it calls itself, and let go of with the next one", async () => {
  const made = vi.spyOn(URL, "createObjectURL");
  const released = vi.spyOn(URL, "revokeObjectURL");
  const piece = await pdf();
  // With `equals: false` the signal notifies even for an unchanged string, so handing over the
  // same file really reaches the viewer and its memo has to absorb it.
  const [src, setSrc] = createSignal(piece.replace("application/pdf", "text/html"), {
    equals: false,
  });
  show(() => <PdfViewer src={src()} />);
  await vi.waitFor(() => expect(shown()).not.toBeNull());
  const address = made.mock.results[0]?.value;
  expect(shown()).toMatch(new RegExp(`^${address}#`));
  expect(made.mock.calls[0]?.[0]).toHaveProperty("type", "application/pdf");
  // The same file once more leaves its reader alone.
  setSrc(src());
  expect(released).not.toHaveBeenCalled();

  setSrc(`data:application/pdf;base64,${btoa("no PDF")}`);
  // Setting the signal updates the viewer at once, so the release can be checked without waiting.
  expect(released).toHaveBeenCalledExactlyOnceWith(address);
  expect(shown()).toBeNull();
  await expect.element(page.getByText(/est endommagé/)).toBeVisible();
  // An address that isn't a data URI is passed on without a look at its bytes, hence no waiting
  // here either.
  setSrc("blob:http://localhost/piece");
  expect(shown()).toMatch(/^blob:http:\/\/localhost\/piece/);
  setSrc("");
  expect(document.querySelector("[data-component=pdf-viewer]")?.textContent).toBe("");
});

test("a PDF that the display would ask a password for waits for the user", async () => {
  const closed = await pdf({ userPassword: "x", ownerPassword: "y" });
  show(() => <PdfViewer src={closed} />);
  const button = page.getByRole("button", { name: "Ouvrir quand même" });
  await expect.element(button).toBeVisible();
  expect(shown()).toBeNull();
  await button.click();
  await vi.waitFor(() => expect(shown()).not.toBeNull());
});

test("a display stays hidden until its own document is there, and says that it loads", async () => {
  const piece = await pdf();
  show(() => [<PdfViewer src="blob:http://localhost/piece" />, <PdfViewer src={piece} />]);
  await vi.waitFor(() => expect(document.querySelectorAll("embed")).toHaveLength(2));
  const [waiting, loaded] = document.querySelectorAll("embed");
  // A load event alone doesn't make a display ready. That takes a `documentLoaded` message from a
  // frame within the display of the same name, so the other viewer's message mustn't count for
  // this one.
  waiting?.dispatchEvent(new Event("load"));
  await expect.element(loaded ?? null).toHaveAttribute("data-ready");
  expect(waiting).not.toHaveAttribute("data-ready");
  const told = [waiting, loaded].map((one) => one?.parentElement?.textContent);
  expect(told).toEqual(["Chargement du PDF...", ""]);
});

// `JVBERg==` is `%PDF`. An empty type, or a header without a semicolon, falls back to
// `application/pdf`, and what follows a second comma is dropped.
test.each([
  ["data:application/pdf;base64,JVBERg==", "application/pdf", "%PDF"],
  ["data:;base64,JVBERg==", "application/pdf", "%PDF"],
  ["data:image/png,JVBERg==,x", "application/pdf", "%PDF"],
])("the bytes of %s", async (uri, type, text) => {
  const blob = blobFromDataUri(uri);
  expect([blob?.type, await blob?.text()]).toEqual([type, text]);
});

test.each(["", "data:application/pdf;base64", "data:application/pdf;base64,***"])(
  "%j has none",
  (uri) => expect(blobFromDataUri(uri)).toBeUndefined(),
);
