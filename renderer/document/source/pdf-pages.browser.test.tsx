/*
 * Checks in a real browser that a displayed PDF follows its source and that its worker ends with
 * the view. The files are made on the spot as data URIs, and waitFor bridges the asynchronous
 * loading.
 */
import { PDFDocument } from "@cantoo/pdf-lib";
import { createSignal, Show } from "solid-js";
import { expect, test, vi } from "vitest";
import { show } from "../../kit/testing";
import { TolvoPdfPages } from "./pdf-pages";
import { PieceSource } from "./piece-source";

test("an invoice that is corrected while it is open shows its new paper", async () => {
  async function paper(total: string) {
    const file = await PDFDocument.create();
    file.addPage().drawText(total, { x: 50, y: 700 });
    return file.saveAsBase64({ dataUri: true });
  }
  const [pdf, setPdf] = createSignal(await paper("240 EUR"));
  const file = { pdf, state: () => undefined, content: () => undefined };
  const host = show(() => (
    <PieceSource file={file} filename="FA-1.pdf" place="FA-1.pdf" imported={undefined} />
  ));
  await vi.waitFor(() => expect(host.textContent).toContain("240 EUR"), 10_000);
  // Set only after the first paper was seen, so the second wait proves a replacement and not a
  // first display.
  setPdf(await paper("360 EUR"));
  await vi.waitFor(() => expect(host.textContent).toContain("360 EUR"), 10_000);
});

test("a piece that is left before its PDF is open gives the file back", async () => {
  // Spied on the prototype, to catch whichever worker the component takes. The real methods still
  // run.
  const begun = vi.spyOn(Worker.prototype, "postMessage");
  const ended = vi.spyOn(Worker.prototype, "terminate");
  const file = await PDFDocument.create();
  file.addPage();
  const src = await file.saveAsBase64({ dataUri: true });
  const [isThere, setThere] = createSignal(true);
  show(() => (
    <Show when={isThere()}>
      <TolvoPdfPages src={src} />
    </Show>
  ));
  // The view must leave after the worker got its first message, or there would be no loading to
  // break off.
  await vi.waitFor(() => expect(begun).toHaveBeenCalled());
  setThere(false);
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
});
