/*
 * Hands addresses, files and folders to the desktop's own programs. Links and paths share one way
 * of opening, which settles with an error text, empty on success; links turn that text into a
 * notice and an exception, paths return it.
 */
import { spawn } from "node:child_process";
import { dirname, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { runProgram, startProgram } from "./programs";
import type { SystemServices } from "./shell";

/** Some openers return only when the program they started ends; by then it has long succeeded. */
const OPEN_LIMIT = 5_000;

/** The system's command that opens an address or a path with the program meant for it. */
function opener(target: string): [string, string[]] {
  if (process.platform === "darwin") return ["open", [target]];
  if (process.platform === "win32") return ["rundll32", ["url.dll,FileProtocolHandler", target]];
  return ["xdg-open", [target]];
}

function open(target: string): Promise<string> {
  const [program, args] = opener(target);
  return new Promise((settle) => {
    const child = spawn(program, args, {
      detached: true,
      stdio: ["ignore", "ignore", "pipe"],
      windowsHide: true,
    });
    let errors = "";
    // Letting go of the error pipe and of the child allows this process to end while the opener
    // still runs. A second call, such as an exit after the limit, settles nothing more.
    const done = (text: string) => {
      clearTimeout(limit);
      child.stderr.destroy();
      child.unref();
      settle(text);
    };
    const limit = setTimeout(() => done(""), OPEN_LIMIT);
    child.stderr.on("data", (chunk: Buffer) => {
      errors += chunk.toString("utf8");
    });
    child.on("error", (error) => done(error.message));
    // "exit" rather than "close", which would wait as long as a program started by the opener
    // holds the error pipe.
    child.on("exit", (code) =>
      done(code === 0 ? "" : errors.trim() || `${program} failed with code ${code}.`),
    );
  });
}

export function createSystemServices(
  notifyThroughPage: (title: string, body: string) => void,
): SystemServices {
  return {
    async openExternal(url) {
      // Parsing throws on text that is no absolute address, and the result begins with its scheme,
      // so it cannot be read as an option.
      const failure = await open(new URL(url).href);
      if (!failure) return;
      notifyThroughPage("Ce lien n’a pas pu être ouvert.", url);
      throw new Error(failure);
    },
    // An absolute path cannot be taken for an option: "-a.pdf" in /home becomes "/home/-a.pdf".
    openPath: (path) => open(resolve(path)),
    async showInFolder(path) {
      const file = resolve(path);
      if (process.platform === "darwin") return startProgram("open", ["-R", file]);
      if (process.platform === "win32") return startProgram("explorer", [`/select,${file}`]);
      // `dbus-send` splits an array at its commas, so those of the file's address are written as
      // %2C.
      const { code } = await runProgram("dbus-send", [
        "--session",
        "--print-reply",
        "--dest=org.freedesktop.FileManager1",
        "/org/freedesktop/FileManager1",
        "org.freedesktop.FileManager1.ShowItems",
        `array:string:${pathToFileURL(file).href.replaceAll(",", "%2C")}`,
        "string:",
      ]);
      // Without a file manager that answers, the folder opens with nothing selected.
      if (code !== 0) await open(dirname(file));
    },
    notify: notifyThroughPage,
  };
}
