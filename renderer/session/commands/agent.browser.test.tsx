/*
 * Checks in a browser that the shortcut alone doesn't allow everything. It opens a dialog, which
 * Escape closes without effect; the dialog's button switches the state on, and one click on the
 * button that then shows switches it off.
 */
import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { PromptInput } from "../../composer/prompt-input";
import { openDesk } from "../testing/open-desk";

test("everything is allowed only after a second word, and one press ends it", async () => {
  const Prompt = (props: ParentProps) => (
    <>
      <PromptInput />
      {props.children}
    </>
  );
  await openDesk("ses_1", { screens: Prompt });
  await userEvent.click(page.getByRole("textbox"));
  const allowed = page.getByRole("button", { name: "Tout est autorisé" });
  const slip = "{Control>}{Shift>}a{/Shift}{/Control}";
  await userEvent.keyboard(slip);
  await expect.element(page.getByRole("dialog", { name: /^Tout autoriser/ })).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // The button stands for the state itself: its absence shows that Escape allowed nothing.
  await expect.element(allowed).not.toBeInTheDocument();

  await userEvent.keyboard(slip);
  await userEvent.click(page.getByRole("button", { name: "Tout autoriser" }));
  await userEvent.click(allowed);
  await expect.element(allowed).not.toBeInTheDocument();
});
