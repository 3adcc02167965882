import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DraftController } from "../forms/draft-controller";
import { show } from "../kit/testing";
import { saveByEnter } from "./draft-bar";
import { keepFocus } from "./keep-focus";

test("keys go on where a field was that Enter saved and the answer took away", async () => {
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
