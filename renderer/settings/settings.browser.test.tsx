/*
 * Drives the settings dialogs in a real browser by keyboard, mouse and their French texts, then
 * checks the state behind them. Each test opens its dialog through open(), which also clears it
 * away, and passes in the commands, server answers or platform functions that it needs.
 */
import type { JSX } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Model } from "../../platform/agent-server/client";
import { show } from "../kit/testing";
import { Toast } from "../kit/toast/toast";
import DialogSettings from "./dialog/dialog-settings";
import DialogManageModels from "./models/manage-models";
import DialogSelectServer from "./servers/select-server";
import { openSettings } from "./testing/open-settings";

/**
 * The host is left out of the accepted input because this function creates and removes it.
 */
async function open(
  dialog: () => JSX.Element,
  input: Omit<Parameters<typeof openSettings>[1], "host"> = {},
) {
  const host = document.body.appendChild(document.createElement("div"));
  const window = await openSettings(dialog, { ...input, host });
  // Registered before the test goes on, so that the window is closed and its host removed even if
  // an expectation fails midway.
  onTestFinished(() => {
    window.close();
    host.remove();
  });
  return { ...window, ...window.state };
}

/**
 * Shortcut buttons are named "title : keys", so they are looked up by a pattern for the start of
 * the name: the keys change during a test.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name });

test("a shortcut counts as soon as it is pressed, and takes nobody else's keys", async () => {
  show(() => <Toast.Region />);
  const close = vi.fn();
  const { settings, dialog } = await open(() => <DialogSettings defaultTab="shortcuts" />, {
    commands: [
      { id: "tab.close", title: "Fermer l’onglet", keybind: "mod+w", onSelect: close },
      { id: "input.focus", title: "Écrire", keybind: "ctrl+l" },
    ],
  });
  const keys = button(/^Fermer l’onglet/);
  await userEvent.click(keys);
  // Ctrl+L belongs to input.focus, so it is refused and the recording goes on. Escape then ends
  // it, and the old keys are still there.
  await userEvent.keyboard("{Control>}l{/Control}");
  await expect.element(page.getByText("Ctrl+L est déjà assigné à Écrire.")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(keys).toHaveTextContent("Ctrl+W");

  await userEvent.click(keys);
  await userEvent.keyboard("{Alt>}y{/Alt}");
  await expect.element(keys).toHaveTextContent("Alt+Y");
  // The focus stays only if the row keeps its element when the keys change.
  await expect.element(keys).toHaveFocus();
  expect(close).not.toHaveBeenCalled();

  dialog.close();
  await vi.waitFor(() => expect(dialog.active).toBeUndefined());
  // Presses the old keys and then the new ones: exactly one call means that Alt+Y runs the command
  // and Ctrl+W no longer does.
  await userEvent.keyboard("{Control>}w{/Control}{Alt>}y{/Alt}");
  expect(close).toHaveBeenCalledTimes(1);
  expect(settings.keybinds.get("tab.close")).toBe("alt+y");
});

test("a shortcut is cleared, found by its keys, and comes back with all others", async () => {
  await open(() => <DialogSettings defaultTab="shortcuts" />, {
    commands: [{ id: "tab.close", title: "Fermer l’onglet", keybind: "mod+w" }],
  });
  // The search looks at the shown keys as well as the titles, so the palette is found by its keys
  // while the command on Ctrl+W drops out.
  await page.getByRole("searchbox").fill("maj+p");
  await expect.element(button(/^Rechercher/)).toBeVisible();
  expect(button(/^Fermer l’onglet/).query()).toBeNull();
  // Brings back the row that the search had hidden, as it is clicked next.
  await userEvent.click(button("Effacer"));
  const keys = button(/^Fermer l’onglet/);
  await userEvent.click(keys);
  // Backspace is stored as "none", which overrides the command's own mod+w until the reset.
  await userEvent.keyboard("{Backspace}");
  await expect.element(keys).toHaveTextContent("Non attribué");
  await userEvent.click(button("Rétablir les raccourcis par défaut"));
  await expect.element(keys).toHaveTextContent("Ctrl+W");
});

const model = (id: string, pdf = true): Model => ({
  id,
  name: id,
  capabilities: {
    input: { text: true, image: true, audio: false, video: false, pdf },
    reasoning: false,
  },
  limit: { context: 1 },
});
/**
 * Three models go in, but the test below waits for two options: the one without pdf input isn't
 * offered.
 */
const models = { grand: model("grand"), petit: model("petit"), aveugle: model("aveugle", false) };
const answers = {
  "provider.list": () => ({
    all: [{ id: "atelier", name: "Atelier", source: "api", models }],
    connected: ["atelier"],
    default: {},
  }),
};

test("a provider's switch hides all its models, also those that a search hides", async () => {
  const { models } = await open(() => <DialogManageModels />, { answers });
  // Asks the stored visibility and not the options on screen, because the search for "grand" takes
  // "petit" out of the list.
  const shown = () =>
    ["grand", "petit"].filter((modelID) => models.visible({ providerID: "atelier", modelID }));
  await vi.waitFor(() => expect(page.getByRole("option").elements()).toHaveLength(2));
  await page.getByRole("combobox").fill("grand");
  const provider = page.getByRole("switch", { name: "Atelier" });
  (provider.element() as HTMLElement).focus();
  await userEvent.keyboard(" ");
  expect(shown()).toEqual([]);
  await userEvent.click(page.getByRole("option", { name: "grand" }));
  expect(shown()).toEqual(["grand"]);
  // One visible model isn't enough to turn the switch on again: "petit" is still hidden.
  await expect.element(provider).not.toBeChecked();
});

test("a server is kept once it has answered; its new address follows it everywhere", async () => {
  let healthy = false;
  let answer = () => {};
  // Holds back the health answer until answer() is called, so that the checking state can be seen.
  // Once resolved, later requests pass at once.
  const isReached = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const setDefaultServer = vi.fn(async () => {});
  const { server, dialog } = await open(() => <DialogSelectServer />, {
    answers: {
      async "/global/health"() {
        await isReached;
        // Read after the wait and anew for each request, so the same server can fail first and
        // succeed later.
        return { healthy, version: "1" };
      },
    },
    platform: { setDefaultServer },
  });
  await userEvent.click(button("Ajouter un serveur"));
  await page.getByLabelText("URL du serveur").fill("bureau.test");
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Vérification...")).toBeVisible();
  answer();
  await expect.element(page.getByText("Impossible de se connecter au serveur")).toBeVisible();
  await expect.element(page.getByLabelText("URL du serveur")).toHaveFocus();
  // The refused server wasn't added; the one entry is the server that the window started with.
  expect(server.list).toHaveLength(1);

  healthy = true;
  await vi.waitFor(async () => {
    await userEvent.keyboard("{Enter}");
    expect(server.key).toBe("http://bureau.test");
  });
  // Selecting the new server has closed the dialog, so it is opened again.
  await dialog.show(() => <DialogSelectServer />);
  await userEvent.click(button("Plus d'options"));
  await userEvent.click(page.getByRole("menuitem", { name: "Définir par défaut" }));
  await expect.element(page.getByText("Défaut", { exact: true })).toBeVisible();
  await userEvent.click(button("Plus d'options"));
  await userEvent.click(page.getByRole("menuitem", { name: "Modifier" }));
  await page.getByLabelText("URL du serveur").fill("http://bureau.test:81/");
  await userEvent.click(button("Enregistrer"));
  await vi.waitFor(() => expect(server.key).toBe("http://bureau.test:81"));
  // Still two entries: the edited server took the place of its old one. The default is set again
  // too, since it is kept by key and the key has changed with the address.
  expect(server.list).toHaveLength(2);
  expect(setDefaultServer.mock.lastCall).toEqual(["http://bureau.test:81"]);
});
