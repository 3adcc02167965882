import { existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { isAbsolute, join } from "node:path";
import { downloadsFolder } from "../folders";
import { findProgram, startProgram } from "../programs";
import type { SystemDialogs } from "../shell";
import { kdialog, zenity } from "./linux";
import { macDialogs } from "./macos";
import type { DialogProgram, PickerRequest } from "./requests";
import { windowsDialogs } from "./windows";

/** The system's own dialogs; `askInWindow` serves where the system has no program for them. */
export function createDialogs(
  askInWindow: (request: PickerRequest) => Promise<string[]>,
): SystemDialogs {
  const pick = async (request: PickerRequest): Promise<string[]> => {
    const prepared = process.env.TOLVO_PICKER_ANSWERS;
    if (prepared) return takeAnswer(prepared);
    const program = dialogProgram();
    return program ? program.pick(request) : askInWindow(request);
  };
  return {
    chooseFolders: (options) => pick({ ...options, kind: "folders" }),
    chooseFiles: (options) => pick({ ...options, kind: "files" }),
    async saveFile({ title, defaultPath = "" }) {
      // A mere name would lead to the folder in which the application runs, which is no user's.
      const start = isAbsolute(defaultPath) ? defaultPath : join(folderToSaveIn(), defaultPath);
      const [path] = await pick({ title, defaultPath: start, kind: "save" });
      return path ?? null;
    },
    async message(request) {
      const program = dialogProgram();
      if (program) return program.ask(request);
      if (request.buttons.length === 1) showText(request.message);
      return request.buttons.length - 1;
    },
  };
}

function folderToSaveIn(): string {
  const downloads = downloadsFolder();
  return existsSync(downloads) ? downloads : homedir();
}

function dialogProgram(): DialogProgram | undefined {
  if (process.platform === "darwin") return macDialogs;
  if (process.platform === "win32") return windowsDialogs;
  const found = findProgram(["zenity"]);
  if (found) return zenity(found);
  const other = findProgram(["kdialog"]);
  return other ? kdialog(other) : undefined;
}

/** Every desktop has a program for texts, which serves where no answer is needed. */
function showText(message: string): void {
  const file = join(mkdtempSync(join(tmpdir(), "tolvo-message-")), "Tolvo.txt");
  writeFileSync(file, message);
  startProgram("xdg-open", [file]);
}

/** Tests answer pickers by a file: a JSON list whose first entry is the next answer. */
function takeAnswer(file: string): string[] {
  const [answer, ...rest] = JSON.parse(readFileSync(file, "utf8")) as (string | string[] | null)[];
  writeFileSync(file, JSON.stringify(rest));
  return answer == null ? [] : [answer].flat();
}
