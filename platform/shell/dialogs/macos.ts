/*
 * Shows pickers and messages on macOS by one JavaScript that osascript runs. The request travels
 * as a JSON argument, so its texts need no quoting inside the script, and the result comes back as
 * printed JSON. Its kind decides whether the script asks a question or picks paths.
 */
import { runProgram } from "../programs";
import type { DialogProgram } from "./requests";

/**
 * Cancelling a picker throws, which ends as "null". Alerts place their last button rightmost and
 * count from 1: Save, Cancel is shown as Cancel, Save with default 2, so Save stays the default.
 * The index is then looked up in the unreversed list.
 */
const script = `
function run([text]) {
  const request = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  try {
    return JSON.stringify(request.kind === "message" ? ask(app, request) : pick(app, request));
  } catch (error) {
    return "null";
  }
}
function ask(app, { message, detail, buttons }) {
  const shown = [...buttons].reverse();
  const options = { buttons: shown, defaultButton: shown.length };
  if (detail) options.message = detail;
  return buttons.indexOf(app.displayAlert(message, options).buttonReturned);
}
function pick(app, { kind, title, defaultPath, multiple, extensions }) {
  const options = { withPrompt: title };
  if (kind === "save") {
    if (defaultPath) {
      const cut = defaultPath.lastIndexOf("/");
      options.defaultName = defaultPath.slice(cut + 1);
      if (cut > 0) options.defaultLocation = Path(defaultPath.slice(0, cut));
    }
    return [app.chooseFileName(options).toString()];
  }
  if (defaultPath) options.defaultLocation = Path(defaultPath);
  if (multiple) options.multipleSelectionsAllowed = true;
  if (extensions && extensions.length > 0) options.ofType = extensions;
  const chosen = kind === "folders" ? app.chooseFolder(options) : app.chooseFile(options);
  return [].concat(chosen).map((path) => path.toString());
}
`;

async function ask(request: object): Promise<unknown> {
  const args = ["-l", "JavaScript", "-e", script, JSON.stringify(request)];
  const { code, output } = await runProgram("osascript", args);
  return code === 0 ? JSON.parse(output) : null;
}

export const macDialogs: DialogProgram = {
  pick: async (request) => ((await ask(request)) as string[] | null) ?? [],
  async ask(request) {
    const chosen = await ask({ ...request, kind: "message" });
    // A failed run gives null and an unknown label -1: both count as the last button.
    return typeof chosen === "number" && chosen >= 0 ? chosen : request.buttons.length - 1;
  },
};
