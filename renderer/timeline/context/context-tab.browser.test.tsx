import { createSignal, Show } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { madeConversation } from "../testing/made-conversation";
import { openSessionPage } from "../testing/session-page";
import { SessionContextTab } from "./context-tab";

test("the tab comes back where it was left, and opens a message as the store holds it", async () => {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.height = "500px";
  const [isShown, setShown] = createSignal(true);
  const { close } = await openSessionPage({ host, conversation: madeConversation(60) }, () => (
    <Show when={isShown()}>
      <SessionContextTab />
    </Show>
  ));
  onTestFinished(() => {
    close();
    host.remove();
  });
  const pane = () => host.querySelector(".scroll-view__viewport");
  await expect.element(page.getByText("30", { exact: true }).first()).toBeVisible();

  pane()?.scrollTo(0, 700);
  await expect.poll(() => pane()?.scrollTop).toBe(700);
  await new Promise((done) => setTimeout(done, 100));
  setShown(false);
  await expect.poll(pane).toBeNull();
  setShown(true);
  await expect.poll(() => pane()?.scrollTop).toBe(700);

  await userEvent.click(page.getByText("assistant").nth(20));
  await expect.element(page.getByText('"parts": [')).toBeVisible();
});
