/*
 * Opens a test window through `openState`, with the providers that a settings dialog needs, and
 * shows the given dialog in it. The hooks are read in `use`, and their results form the window's
 * `state`, through which a test can reach the dialogs, models, server and settings. The commands
 * are registered there too, before the dialog is shown.
 */
import type { JSX } from "solid-js";
import { CommandProvider, useCommand } from "../../foundation/commands/context";
import type { CommandOption } from "../../foundation/commands/registry";
import { UiI18nBridge } from "../../foundation/language/context";
import { SettingsProvider, useSettings } from "../../foundation/settings/context";
import { DialogProvider, useDialog } from "../../kit/dialog/stack";
import { LayoutProvider } from "../../state/layout/context";
import { ModelsProvider, useModels } from "../../state/models/context";
import { openState } from "../../state/testing/open-state";
import { useServer } from "../../sync/connections/context";
import "../../kit/styles/base.css";

/**
 * Taken from the function itself, so the inputs picked below follow its signature.
 */
type StateInput = Parameters<typeof openState>[0];

interface SettingsInput extends Pick<StateInput, "answers" | "platform" | "items" | "path"> {
  readonly host: HTMLElement;
  /** What the window's screens can do. */
  readonly commands?: readonly CommandOption[];
}

/** A window in which nothing is open but one dialog of the settings. */
export async function openSettings(
  dialog: () => JSX.Element,
  { commands = [], ...input }: SettingsInput,
) {
  const window = await openState({
    ...input,
    platform: {
      version: "1.4.2",
      // These are defaults: the caller's `platform` is spread after them and replaces those it
      // names.
      dbReady: () => true,
      getDefaultServer: async () => null,
      ...input.platform,
    },
    providers: [
      UiI18nBridge,
      DialogProvider,
      SettingsProvider,
      LayoutProvider,
      ModelsProvider,
      CommandProvider,
    ],
    use() {
      const command = useCommand();
      command.register(() => commands);
      return {
        dialog: useDialog(),
        models: useModels(),
        server: useServer(),
        settings: useSettings(),
      };
    },
  });
  // Goes through the same dialog stack that the test receives, so the test can later show another
  // dialog in this window.
  await window.state.dialog.show(dialog);
  return window;
}
