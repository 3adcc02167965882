/*
 * Runs the window's services together in a real browser: language, settings, commands and dialogs,
 * nested as the screens need them. Each test draws a small screen through one helper, acts on it
 * as a user would, and reads the result from the page. What the services store lives in
 * localStorage, which joins two screens of one test and would join the tests too if it weren't
 * emptied between them.
 */
import type { JSX } from "solid-js";
import { render } from "solid-js/web";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { DialogProvider, useDialog } from "../kit/dialog/stack";
import { CommandProvider, useCommand } from "./commands/context";
import { LanguageProvider, useLanguage } from "./language/context";
import { PlatformProvider } from "./platform/context";
import { SettingsProvider, useSettings } from "./settings/context";
import { pagePlatform } from "./testing/page-platform";

// A language or shortcut stored by one test would otherwise be the starting state of the next.
beforeEach(() => localStorage.clear());

/** Draws a screen inside the window's own services, and takes it away with the test. */
function open(Screen: () => JSX.Element) {
  // Each call has its own host and its own providers, so two open screens stand for two windows
  // that share nothing but the page and its storage.
  const host = document.body.appendChild(document.createElement("div"));
  const close = render(
    () => (
      <PlatformProvider value={pagePlatform}>
        <LanguageProvider locale="en">
          <DialogProvider>
            <SettingsProvider>
              <CommandProvider>
                <Screen />
              </CommandProvider>
            </SettingsProvider>
          </DialogProvider>
        </LanguageProvider>
      </PlatformProvider>
    ),
    host,
  );
  // Solid's cleanup runs first, while the host is still in the document.
  return () => {
    close();
    host.remove();
  };
}

test("a language is changed without a reload, in all windows, and stays chosen", async () => {
  const Screen = () => {
    const { t, setLocale } = useLanguage();
    return (
      <button type="button" onClick={() => setLocale("fr")}>
        {t("common.cancel")}
      </button>
    );
  };
  // The click lands in the first window only; two "Annuler" buttons afterwards prove that the
  // second one followed through storage.
  const close = open(Screen);
  const closeOther = open(Screen);
  await page.getByRole("button", { name: "Cancel" }).first().click();
  await expect.poll(() => page.getByRole("button", { name: "Annuler" }).elements()).toHaveLength(2);
  closeOther();
  expect(document.documentElement.lang).toBe("fr");
  expect(document.cookie).toContain("fe_locale=fr");
  close();

  // The helper passes "en" again, so French here can only come from what the first part stored.
  const closeNext = open(Screen);
  await expect.element(page.getByRole("button", { name: "Annuler" })).toBeVisible();
  closeNext();
});

// A null section must neither hide the defaults, such as autoSave being true, nor break the
// setters that write into it.
test("settings stored as null have their defaults, and can be changed", async () => {
  localStorage.setItem("settings.v3", '{"general":null,"keybinds":null}');
  const Screen = () => {
    const { general, keybinds } = useSettings();
    keybinds.set("tab.close", "alt+y");
    general.setShowSearch(true);
    return (
      <output>{`${general.autoSave()} ${general.showSearch()} ${keybinds.get("tab.close")}`}</output>
    );
  };
  // An output element has the role "status", by which these tests find it.
  const close = open(Screen);
  await expect.element(page.getByRole("status")).toHaveTextContent("true true alt+y");
  close();
});

test("shortcuts run commands, but not while the user types or answers a dialog", async () => {
  const ran = vi.fn();
  const Screen = () => {
    const command = useCommand();
    const settings = useSettings();
    const dialog = useDialog();
    command.register(() => [
      { id: "tab.close", keybind: "alt+x", onSelect: () => ran("close") },
      { id: "session.next", keybind: "j", onSelect: () => ran("next") },
      { id: "terminal.other", keybind: "k", onSelect: () => ran("never") },
    ]);
    // The user's choice replaces the command's own alt+x, in the label as well as in what the keys
    // do.
    settings.keybinds.set("tab.close", "alt+y");
    return (
      <>
        <input aria-label="Note" />
        <button type="button" onClick={() => dialog.show(() => <p>Une question</p>)}>
          Demander
        </button>
        <output>{["tab.close", "terminal.other"].map(command.keybind).join()}</output>
      </>
    );
  };
  const close = open(Screen);
  // The label of terminal.other is empty, so nothing follows the comma.
  await expect.element(page.getByRole("status")).toHaveTextContent(/^Alt\+Y,$/);

  // j runs "next" and alt+y runs "close"; k and the replaced alt+x run nothing.
  await userEvent.keyboard("jk{Alt>}xy{/Alt}");
  expect(ran.mock.calls.flat()).toEqual(["next", "close"]);

  // In a text field the plain j is typed and runs nothing, while a shortcut with Alt still works:
  // one more "close".
  await page.getByLabelText("Note").click();
  await userEvent.keyboard("j{Alt>}y{/Alt}");
  expect(ran.mock.calls.flat()).toEqual(["next", "close", "close"]);

  // With a dialog open even alt+y is silent, so the count stays at three.
  await page.getByRole("button", { name: "Demander" }).click();
  await expect.element(page.getByText("Une question")).toBeVisible();
  await userEvent.keyboard("{Alt>}y{/Alt}");
  expect(ran).toHaveBeenCalledTimes(3);
  // F5 is built by hand because the test must see whether its default, a reload, was prevented;
  // the dialog doesn't lift that.
  const reload = new KeyboardEvent("keydown", { key: "F5", bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(reload);
  expect(reload.defaultPrevented).toBe(true);
  close();
});
