/*
 * Tests in a real browser where the focus goes when the control in use disappears from a pane
 * under keepFocus. Each test mounts a small pane, works it by keys or clicks and then waits for
 * the focus to settle. The waiting is needed because keepFocus acts from a timer after the change
 * in the tree, not at once.
 */
import { createSignal, Show } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DraftController } from "../forms/draft-controller";
import { show } from "../kit/testing";
import { saveByEnter } from "./draft-bar";
import { keepFocus } from "./keep-focus";

test("keys go on where a field was that Enter saved and the answer took away", async () => {
  // Saving removes the field at once, while it has the focus. Général is then the last control
  // left before it, so the next one, Valider, is expected.
  const save = vi.fn(() => page.getByLabelText("TTC").element().remove());
  const controller = { isSaving: () => false, save } as unknown as DraftController;
  show(() => (
    <div ref={keepFocus} on:keydown={(event: KeyboardEvent) => saveByEnter(event, controller)}>
      <button type="button">Général</button>
      <input aria-label="TTC" />
      <button type="button">Valider</button>
    </div>
  ));
  await userEvent.type(page.getByLabelText("TTC"), "2700{Enter}");
  await vi.waitFor(() => expect(save).toHaveBeenCalledOnce());
  await expect.poll(() => document.activeElement?.textContent).toBe("Valider");
});

test("keys go on also from a button that a click had led to", async () => {
  const answer = () => page.getByText("Rapprocher").element().remove();
  // Focus moved by script after a click needn't count as :focus-visible. The Enter below makes
  // keepFocus hold this button all the same, through its keydown listener.
  const propose = () => (page.getByText("Rapprocher").element() as HTMLElement).focus();
  show(() => (
    <div ref={keepFocus}>
      <button type="button" onClick={propose}>
        Ajouter
      </button>
      <button type="button" onClick={answer}>
        Rapprocher
      </button>
      <button type="button">Valider</button>
    </div>
  ));
  await userEvent.click(page.getByText("Ajouter"));
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => document.activeElement?.textContent).toBe("Valider");
});

test("who saves by a click is back where he typed, or at what is still asked there", async () => {
  const [isAsked, ask] = createSignal(false);
  const [hasBar, setBar] = createSignal(true);
  show(() => (
    <div ref={keepFocus}>
      <div data-document-section-id="data" data-open-question={isAsked() ? "critical" : undefined}>
        <button type="button">Document</button>
        <input aria-label="TTC" />
      </div>
      <div data-document-section-id="vat">
        <button type="button">TVA déductible</button>
      </div>
      <Show when={hasBar()}>
        <button type="button" data-saves onClick={() => setBar(false)}>
          Sauvegarder
        </button>
      </Show>
    </div>
  ));
  // The bar goes with each save, so it has to be put back before the next one.
  const save = async () => {
    setBar(true);
    await userEvent.type(page.getByLabelText("TTC"), "1");
    await userEvent.click(page.getByText("Sauvegarder"));
  };
  await save();
  await expect.element(page.getByLabelText("TTC")).toHaveFocus();
  // From here on the row of the field is an open question, so its first control gets the focus
  // instead of the field that was typed in.
  ask(true);
  await save();
  await expect.element(page.getByText("Document")).toHaveFocus();
});
