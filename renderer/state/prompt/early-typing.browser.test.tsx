import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import { keepEarlyTyping, takeEarlyTyping } from "./early-typing";

test("what is typed before there is a prompt waits for it once", async () => {
  keepEarlyTyping();
  await userEvent.keyboard("Bonn{Backspace}jour {Control>}k{/Control}!");
  expect(takeEarlyTyping()).toBe("Bonjour !");
  await userEvent.keyboard("a");
  expect(takeEarlyTyping()).toBe("");
});

test("keys that something else has taken come up in no later prompt", async () => {
  show(() => <input aria-label="Nom" />);
  keepEarlyTyping();
  await userEvent.keyboard("a");
  await userEvent.click(page.getByRole("textbox", { name: "Nom" }));
  await userEvent.keyboard("b");
  expect(takeEarlyTyping()).toBe("");
});
