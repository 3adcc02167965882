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
