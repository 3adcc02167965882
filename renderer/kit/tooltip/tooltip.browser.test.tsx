/*
 * Exercises the tooltip with real pointer, keyboard and focus, and reads its state from
 * `data-expanded` on the hint. Much of it is about the block: what sets it, and that both pointer
 * and focus have to leave before it falls. `Away` offers a place outside the trigger for either of
 * them.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { Tooltip, TooltipKeybind } from "./tooltip";

const hint = () => document.querySelector<HTMLElement>('[data-component="tooltip"]');
const away = () => userEvent.hover(page.getByTestId("away"));
const isShown = () => expect.poll(() => hint()?.hasAttribute("data-expanded")).toBe(true);
/**
 * A hint that is absent from the document counts as hidden too.
 */
const isHidden = () =>
  expect.poll(() => hint()?.hasAttribute("data-expanded") ?? false).toBe(false);

function Away() {
  return (
    <div data-testid="away" style={{ padding: "60px" }}>
      <button type="button">Ailleurs</button>
    </div>
  );
}

test("a pressed trigger keeps its hint away until pointer and focus have left it", async () => {
  show(() => (
    <>
      <Tooltip value="Enregistrer la pièce" openDelay={0}>
        <button type="button">E</button>
      </Tooltip>
      <Away />
    </>
  ));
  const trigger = page.getByRole("button", { name: "E", exact: true });

  await userEvent.hover(trigger);
  await isShown();
  // The hint lets the pointer through, so it takes no clicks from what lies under it.
  expect(getComputedStyle(hint() as Element).pointerEvents).toBe("none");
  await userEvent.click(trigger);
  await isHidden();

  // The click left the focus on the button, so taking away the pointer alone does not lift the
  // block.
  await away();
  await userEvent.hover(trigger);
  // Gives a hint that wrongly opens a frame to appear; without the wait the next check could pass
  // too early.
  await new Promise(requestAnimationFrame);
  await isHidden();

  // This moves pointer and focus out together, which lifts the block.
  await userEvent.click(page.getByRole("button", { name: "Ailleurs" }));
  await userEvent.hover(trigger);
  await isShown();
  await away();
  await isHidden();
});

test("keyboard focus shows the hint and describes the control; Enter hides it", async () => {
  show(() => (
    <TooltipKeybind title="Nouvelle session" keybind="Ctrl N">
      <button type="button">+</button>
    </TooltipKeybind>
  ));
  await userEvent.tab();
  await isShown();
  const trigger = page.getByRole("button", { name: "+" });
  await expect.element(trigger).toHaveAccessibleDescription("Nouvelle session Ctrl N");

  // Only Enter and Space count as using the control.
  await userEvent.keyboard("a");
  await isShown();
  await userEvent.keyboard("{Enter}");
  await isHidden();
});

test("stays away while something inside the trigger is open", async () => {
  const [isOpen, setOpen] = createSignal(true);
  show(() => (
    <>
      <Tooltip value="Actions" openDelay={0}>
        <button type="button" aria-expanded={isOpen()}>
          Menu
        </button>
      </Tooltip>
      <Away />
    </>
  ));
  const trigger = page.getByRole("button", { name: "Menu" });
  await userEvent.hover(trigger);
  await new Promise(requestAnimationFrame);
  await isHidden();

  await away();
  setOpen(false);
  // The mutation observer reports the closed menu a little later, and a pointer already back on
  // the trigger would keep the block. Each try therefore leaves and enters anew.
  await vi.waitFor(async () => {
    await away();
    await userEvent.hover(trigger);
    expect(hint()?.hasAttribute("data-expanded")).toBe(true);
  });
});

test("can be forced open, or be absent with its wrapper", async () => {
  const [isForced, force] = createSignal(true);
  const host = show(() => (
    <>
      <Tooltip value="Copié" forceOpen={isForced()}>
        <button type="button">Copier</button>
      </Tooltip>
      <Tooltip value="Jamais" inactive>
        <button type="button">Seul</button>
      </Tooltip>
    </>
  ));
  await isShown();
  await userEvent.hover(page.getByRole("button", { name: "Seul" }));
  await isShown();
  // While forced, the kit's requests do not touch the inner state. That is still closed, so ending
  // the force hides the hint.
  force(false);
  await isHidden();
  expect(page.getByRole("button", { name: "Seul" }).element().parentElement).toBe(host);
});
