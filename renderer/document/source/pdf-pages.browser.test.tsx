import { PDFDocument } from "@cantoo/pdf-lib";
import { createSignal, Show } from "solid-js";
import { expect, test, vi } from "vitest";
import { show } from "../../kit/testing";
import { TolvoPdfPages } from "./pdf-pages";

test("a piece that is left before its PDF is open gives the file back", async () => {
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
  await vi.waitFor(() => expect(begun).toHaveBeenCalled());
  setThere(false);
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
});
