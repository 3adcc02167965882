/*
 * Drives the page hooks with real clicks and keys, because they depend on click counts, focus and
 * selection as the browser produces them. Each test installs one hook, acts on a small page and
 * calls `stop()` at its end; the listeners sit on the document or window and would otherwise stay
 * on for the tests that follow.
 */
import { createSignal, For } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Link } from "../../kit/link/link";
import { show } from "../../kit/testing";
import {
  keepDoubleClicksTogether,
  openExternalLinks,
  selectOnlyWhatWasClicked,
  sendFormsByKey,
} from "./page-hooks";

test("a link opens outside the application, and the page stays", async () => {
  const openLink = vi.fn();
  const stop = openExternalLinks(openLink);
  show(() => <Link href="https://exemple.fr/cles">Créer une clé</Link>);
  await userEvent.click(page.getByRole("link", { name: "Créer une clé" }));
  // The hook looks for `a.external-link`, so this also holds `Link` to setting that class for such
  // an address.
  expect(openLink.mock.calls).toEqual([["https://exemple.fr/cles"]]);
  stop();
});

test("a double click presses one button, also where the next one takes its place", async () => {
  const stop = keepDoubleClicksTogether();
  const [steps, setSteps] = createSignal(["Identité", "Impôts", "Banque"]);
  const done = vi.fn();
  // `For` ties each form to its step: the next step brings a new form and a new button in the same
  // place, not the old button with other content.
  show(() => (
    <For each={steps().slice(0, 1)}>
      {(step) => (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            done(step);
            setSteps(([, ...next]) => next);
          }}
        >
          <button type="submit">Suivant</button>
        </form>
      )}
    </For>
  ));
  await userEvent.dblClick(page.getByRole("button"));
  // The first click sends "Identité" and swaps the button. The second has a click count of 2 and
  // meets a button other than the last one, so it is stopped before it can send "Impôts".
  expect(done.mock.calls).toEqual([["Identité"]]);
  await userEvent.click(page.getByRole("button"));
  expect(done.mock.calls).toEqual([["Identité"], ["Impôts"]]);
  stop();
});

test("all that is selected is the table that was clicked, and nothing where nothing was", async () => {
  const stop = selectOnlyWhatWasClicked();
  show(() => (
    <>
      <p>Lampes Corvaisier</p>
      <table>
        <tbody>
          <tr>
            <td>Loyer</td>
          </tr>
        </tbody>
      </table>
      <input aria-label="Montant" value="120" />
    </>
  ));
  const selected = () => getSelection()?.toString().trim();
  await userEvent.click(page.getByText("Lampes Corvaisier"));
  await userEvent.keyboard("{Control>}a{/Control}");
  // The paragraph lies in no table or message, so nothing counts as clicked: the key is still
  // taken from the browser, but selects nothing.
  expect(selected()).toBe("");
  await userEvent.click(page.getByText("Loyer"));
  await userEvent.keyboard("{Control>}a{/Control}");
  expect(selected()).toBe("Loyer");

  // In a field the hook steps aside and the browser selects the field's own text, so the 9
  // replaces 120.
  await userEvent.click(page.getByRole("textbox"));
  await userEvent.keyboard("{Control>}a{/Control}9");
  await expect.element(page.getByRole("textbox")).toHaveValue("9");
  stop();
});

test("Ctrl+Enter sends a form once from any field, with what is typed in it, and leaves the composer alone", async () => {
  const stop = sendFormsByKey();
  const sent = vi.fn();
  // Set on the native `change` event, which a textarea fires when it loses focus. "1/12" can
  // arrive only because the hook focuses the button before it clicks it.
  const [day, setDay] = createSignal("");
  show(() => (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        sent(day());
      }}
    >
      <textarea aria-label="Notes" onChange={({ currentTarget }) => setDay(currentTarget.value)} />
      <p contenteditable>Demande</p>
      <button type="submit">Créer</button>
    </form>
  ));
  await userEvent.click(page.getByLabelText("Notes"));
  // Enter goes down three times before it is let go; the repeats are swallowed without sending,
  // hence a single call.
  await userEvent.keyboard("1/12{Control>}{Enter>3/}{/Control}");
  expect(sent.mock.calls).toEqual([["1/12"]]);
  // This editable paragraph stands inside the form, yet the hook leaves it alone, so the count
  // stays at one.
  await userEvent.click(page.getByText("Demande"));
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  expect(sent).toHaveBeenCalledOnce();
  stop();
});
