/*
 * Runs the context tab in a real browser inside a made session page. One test unmounts and
 * remounts the tab to check its scroll position, then opens a raw message; the other loads only
 * part of a conversation and reads the figures from the page.
 */
import { createSignal, Show } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { madeConversation } from "../testing/made-conversation";
import { madeSession, openSessionPage } from "../testing/session-page";
import { SessionContextTab } from "./context-tab";

test("the tab comes back where it was left, and opens a message as the store holds it", async () => {
  const host = document.body.appendChild(document.createElement("div"));
  // A fixed height makes the contents overflow; otherwise the pane couldn't scroll to 700.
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

  // The listener has to be in place before scrollTo, since the event arrives later and would
  // otherwise be missed.
  const scrolled = new Promise((done) => pane()?.addEventListener("scroll", done));
  pane()?.scrollTo(0, 700);
  await scrolled;
  // The place is kept with the next frame.
  await new Promise(requestAnimationFrame);
  setShown(false);
  // Waiting until the old pane is gone ensures that the next poll reads the position of the new
  // one.
  await expect.poll(pane).toBeNull();
  setShown(true);
  await expect.poll(() => pane()?.scrollTop).toBe(700);

  await userEvent.click(page.getByText("assistant").nth(20));
  await expect.element(page.getByText('"parts": [')).toBeVisible();
});

test("of a conversation that isn't loaded whole, its session's record tells the size", async () => {
  const host = document.body.appendChild(document.createElement("div"));
  const { messages, part } = madeConversation(4);
  // Inside this test the name hides the imported browser page, so the figures are read through the
  // host instead.
  const page = messages.map((info) => ({ info, parts: part[info.id] }));
  const { close } = await openSessionPage(
    {
      host,
      sessions: [madeSession({ summary: { files: 0, messages: 5_000, answers: 3_100 } })],
      answers: {
        "session.messages": () => Response.json(page, { headers: { "x-next-cursor": "9" } }),
      },
    },
    () => <SessionContextTab />,
  );
  onTestFinished(() => {
    close();
    host.remove();
  });
  const figures = () =>
    Object.fromEntries(
      [...host.querySelectorAll('[data-slot="context-figures"] > div')].map((row) => [
        row.querySelector("dt")?.textContent,
        row.querySelector("dd")?.textContent,
      ]),
    );
  await expect.poll(figures).toMatchObject({
    Messages: "5\u202f000",
    "Messages utilisateur": "1\u202f900",
    "Messages assistant": "3\u202f100",
    "Coût total": "—",
  });
});
