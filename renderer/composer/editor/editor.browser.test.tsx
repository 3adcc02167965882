import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { promptText } from "../../state/prompt/parts";
import { openComposer } from "../testing/open-composer";

async function open(session = "ses_1") {
  const host = document.body.appendChild(document.createElement("div"));
  const composer = await openComposer({ host, session });
  onTestFinished(() => {
    composer.close();
    host.remove();
  });
  const { prompt } = composer.state;
  await vi.waitFor(() => expect(prompt.ready()()).toBe(true));
  const field = page.getByRole("textbox", { name: /Demandez/ });
  await userEvent.click(field);
  return { ...composer, prompt, field, text: () => promptText(prompt.current()) };
}

test("typing", async () => {
  const { text } = await open();
  await userEvent.keyboard("Bonjour");
  expect(text()).toBe("Bonjour");
});
