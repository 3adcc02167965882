/*
 * Tries `keepLostFocus` in a real browser: the control that has the focus is removed, drawn anew,
 * disabled or hidden, and the test asks where the focus is afterwards. `showRows` draws the page
 * that several tests share, and takes from each what a press of a row's button does. The focus is
 * led on only after a delay, so the tests poll for where it arrives.
 */
import { createSignal, For, Show } from "solid-js";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../kit/testing";
import { keepLostFocus } from "./lost-focus";

/**
 * The body has no label, so a lost focus reads as null and matches none of the names.
 */
const focused = () => document.activeElement?.getAttribute("aria-label");

/** Rows with a link and a button, which does what the test is about. */
function showRows(press: (row: number, rows: Rows) => void) {
  // `For` matches rows by the identity of their records: a filtered list keeps the elements of the
  // rows left, while copied records get new elements under the same labels.
  const [all, setAll] = createSignal([{ id: 1 }, { id: 2 }, { id: 3 }]);
  const rows: Rows = {
    remove: (row) => setAll((before) => before.filter(({ id }) => id !== row)),
    // The books were read again: each record is another one.
    redraw: () => setAll((before) => before.map((row) => ({ ...row }))),
  };
  show(() => (
    <main ref={keepLostFocus}>
      <p>Texte</p>
      <For each={all()}>
        {({ id }) => (
          <div>
            <a href="#lien" aria-label={`Facture ${id}`}>
              {id}
            </a>
            <button type="button" aria-label={`Agir ${id}`} onClick={() => press(id, rows)} />
          </div>
        )}
      </For>
    </main>
  ));
}
interface Rows {
  remove: (row: number) => void;
  redraw: () => void;
}

// The order of Tab is Facture 1, Agir 1, Facture 2 and so on. Without row 2, Facture 3 comes next;
// without row 3 nothing follows, so the focus goes back to Agir 2.
test.each<[string, number, (row: number, rows: Rows) => void, string]>([
  ["the next row, when its own has gone", 2, (row, rows) => rows.remove(row), "Facture 3"],
  ["the row before, when the last has gone", 3, (row, rows) => rows.remove(row), "Agir 2"],
  ["the same control, when all rows are drawn anew", 2, (_, rows) => rows.redraw(), "Agir 2"],
])("keys go on from %s", async (_, row, press, next) => {
  showRows(press);
  // Focused by script and pressed by key, because a pointer press would mark the loss as meant.
  (page.getByRole("button", { name: `Agir ${row}` }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(focused).toBe(next);
});

test("a button that rests while its work runs has the focus again", async () => {
  const [isBusy, setBusy] = createSignal(false);
  const save = () => {
    setBusy(true);
    // Longer than the 300 ms between two looks: the first still finds the button disabled, and a
    // later one has to find it free.
    setTimeout(() => setBusy(false), 500);
  };
  show(() => (
    <main ref={keepLostFocus}>
      <button type="button" aria-label="Enregistrer" disabled={isBusy()} onClick={save} />
      <button type="button" aria-label="Supprimer" />
    </main>
  ));
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  // The loss is awaited first. Without this the next line could pass at once, while the button
  // still has the focus from the Tab.
  await expect.poll(() => document.activeElement).toBe(document.body);
  await expect.poll(focused).toBe("Enregistrer");
});

test("a click beside all controls leaves them", async () => {
  showRows(() => {});
  await userEvent.tab();
  expect(focused()).toBe("Facture 1");
  await userEvent.click(page.getByText("Texte"));
  // That nothing happens can't be polled for, so the test outlasts the 300 ms after which the
  // focus would be led on.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(document.activeElement).toBe(document.body);
});

test("keys go on in the tab that has come in the place of their own, and in a report from its top", async () => {
  const [shown, setShown] = createSignal("vue");
  const [isRead, setRead] = createSignal(false);
  show(() => (
    <main ref={keepLostFocus} id="review-panel">
      <Show when={shown() === "vue"}>
        <section data-slot="tabs-content">
          <button type="button" aria-label="PDF" onClick={() => setShown("pdf")} />
        </section>
      </Show>
      <section data-slot="tabs-content" aria-label="Document" hidden={shown() !== "pdf"}>
        <Show when={isRead()} fallback={<button type="button" onClick={() => setRead(true)} />}>
          <p style={{ height: "2000px" }}>Bilan</p>
          <button type="button" aria-label="Exporter" />
        </Show>
      </section>
    </main>
  ));
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  // The first panel has left together with its button, so the one now shown is entered as a whole:
  // the name read here is the section's own.
  await expect.poll(focused).toBe("Document");
  // Tab goes from the panel to its unnamed button. The press puts 2000px of text in its place,
  // which leaves "Exporter" out of sight, so the panel itself is expected to get the focus again.
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  await expect.poll(focused).toBe("Document");
});

test("a notice leads back to where one was in the page", async () => {
  showRows(() => {});
  // Drawn outside of `main`, so its focus isn't noted as a place, and Facture 1 stays the one to
  // return to.
  const notice = show(() => <button type="button" aria-label="Annuler" />);
  await userEvent.tab();
  notice.querySelector("button")?.focus();
  notice.replaceChildren();
  await expect.poll(focused).toBe("Facture 1");
});
