/*
 * Types real keys in a browser and reads what was kept for the prompt. The kept keys and their
 * listeners belong to the module, so each test starts them with keepEarlyTyping and ends by taking
 * the keys, which stops the listeners and leaves an empty record for the next test.
 */
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import { keepEarlyTyping, keepForDraft, takeEarlyKeys } from "./early-typing";

test("what is typed before there is a prompt waits for it once, and what follows a shortcut for that", async () => {
  keepEarlyTyping();
  // Backspace turns "Bonn" into "Bon" before "jour " follows. After Control+k, letters go to the
  // shortcut's own text.
  await userEvent.keyboard("Bonn{Backspace}jour {Control>}k{/Control}dup");
  const { typed, shortcut } = takeEarlyKeys();
  expect([typed, shortcut?.press.key, shortcut?.typed]).toEqual(["Bonjour ", "k", "dup"]);
  // The take above has ended the listeners, so this letter is kept nowhere.
  await userEvent.keyboard("a");
  expect(takeEarlyKeys()).toEqual({ typed: "" });
});

test("keys that something else has taken come up in no later prompt", async () => {
  show(() => <input aria-label="Nom" />);
  keepEarlyTyping();
  await userEvent.keyboard("a");
  // The input isn't contentEditable, so the click drops the "a" and ends the listening before "b".
  await userEvent.click(page.getByRole("textbox", { name: "Nom" }));
  await userEvent.keyboard("b");
  expect(takeEarlyKeys()).toEqual({ typed: "" });
});

/** The prompt, whose draft is still being read. */
function showPrompt() {
  const refuse = (event: InputEvent) => {
    event.preventDefault();
    keepForDraft(event);
  };
  show(() => (
    // biome-ignore lint/a11y/useSemanticElements: as the prompt is
    <div
      role="textbox"
      tabIndex={0}
      aria-label="Message"
      data-main-field
      contentEditable
      onBeforeInput={refuse}
    >
      …
    </div>
  ));
  return page.getByRole("textbox", { name: "Message" });
}

test("the letter that leads to the prompt before its draft is read is there once", async () => {
  const prompt = showPrompt();
  const lead = () => (prompt.element() as HTMLElement).focus();
  // The capturing listener on window runs before this one and skips the letter because the prompt
  // is already in the page. The focus then moves, and the prompt's beforeinput reports the "e";
  // kept by both, it would appear twice.
  document.addEventListener("keydown", lead);
  onTestFinished(() => document.removeEventListener("keydown", lead));
  keepEarlyTyping();
  await userEvent.keyboard("enregistre");
  expect(takeEarlyKeys().typed).toBe("enregistre");
});

test("who clicks into the prompt before its draft is read goes on with what he typed", async () => {
  keepEarlyTyping();
  await userEvent.keyboard("Bon");
  await userEvent.click(showPrompt());
  // Keydowns inside the prompt are skipped, so these letters arrive only through its beforeinput.
  await userEvent.keyboard("jj{Backspace}our");
  expect(takeEarlyKeys().typed).toBe("Bonjour");
  // In the next session, whose draft is read in its turn.
  await userEvent.keyboard("Oui");
  // keepForDraft needs no listener of the module, so it still records after the first take.
  expect(takeEarlyKeys().typed).toBe("Oui");
});

test("a shortcut that a command has answered isn't pressed once more, and what follows is for the prompt", async () => {
  const toggle = (event: KeyboardEvent) => event.key === "b" && event.preventDefault();
  document.addEventListener("keydown", toggle);
  onTestFinished(() => document.removeEventListener("keydown", toggle));
  keepEarlyTyping();
  await userEvent.keyboard("Bon{Control>}b{/Control}jour");
  // Whether the press was prevented is read only at the take, after toggle has run, and then "Bon"
  // and "jour" are joined.
  expect(takeEarlyKeys()).toEqual({ typed: "Bonjour" });
});
