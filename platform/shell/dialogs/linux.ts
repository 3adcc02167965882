/*
 * Turns picker and message requests into command lines for zenity or kdialog, and reads the answer
 * from the exit code and the printed text. A picker gives one path per printed line, and an empty
 * list for any exit code but 0. A message gives an index into the request's buttons.
 */
import { statSync } from "node:fs";
import { homedir } from "node:os";
import { runProgram } from "../programs";
import type { DialogProgram, MessageRequest, PickerRequest } from "./requests";

/**
 * A closing newline would otherwise add an empty path.
 */
const lines = (text: string) => text.split("\n").filter((line) => line !== "");

/** A folder to begin in ends with a slash, or dialogs take it for a name in the one above. */
export function startPath(path: string): string {
  // A file yet to be saved doesn't exist: with this option statSync gives undefined instead of
  // throwing, and the path stays as it is.
  const isFolder = statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
  return isFolder && !path.endsWith("/") ? `${path}/` : path;
}

/** "*.[pP][dD][fF]": scanners and telephones write ".Pdf" too, and these dialogs know no other case. */
const patterns = (extensions: readonly string[]) =>
  extensions
    .map(
      (name) =>
        `*.${name.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`,
    )
    .join(" ");

export function zenity(program: string): DialogProgram {
  return {
    async pick({ kind, title, defaultPath, multiple, extensions }: PickerRequest) {
      const args = ["--file-selection", `--title=${title}`];
      if (kind === "folders") args.push("--directory");
      if (kind === "save") args.push("--save", "--confirm-overwrite");
      // Zenity's own separator is "|", which a file name may contain.
      if (multiple) args.push("--multiple", "--separator=\n");
      if (defaultPath) args.push(`--filename=${startPath(defaultPath)}`);
      if (extensions?.length) args.push(`--file-filter=Fichiers | ${patterns(extensions)}`);
      const { code, output } = await runProgram(program, args);
      return code === 0 ? lines(output) : [];
    },
    async ask({ message, detail, buttons }: MessageRequest) {
      const [first = "OK", ...others] = buttons;
      const text = [
        "--title=Tolvo",
        `--text=${[message, detail].filter(Boolean).join("\n\n")}`,
        "--no-markup",
      ];
      // The last button takes the cancel role. It must be taken off before the extra buttons are
      // built from what remains: A, B, C gives ok A, cancel C, extra B.
      const last = others.pop();
      const args =
        last === undefined
          ? ["--info", `--ok-label=${first}`]
          : ["--question", `--ok-label=${first}`, `--cancel-label=${last}`];
      const more = others.map((label) => `--extra-button=${label}`);
      const { code, output } = await runProgram(program, [...args, ...text, ...more]);
      if (code === 0) return 0;
      // An extra button prints its label and exits with a code other than 0: for A, B, C the
      // output B is found at 0 and gives 1. Cancelling prints no label and gives 2.
      const extra = others.indexOf(output.trim());
      return extra >= 0 ? extra + 1 : buttons.length - 1;
    },
  };
}

export function kdialog(program: string): DialogProgram {
  return {
    async pick({ kind, title, defaultPath, multiple, extensions }: PickerRequest) {
      // The filter follows the start by position, so the start can't be left out.
      const start = defaultPath ? startPath(defaultPath) : homedir();
      const filter = extensions?.length ? [`Fichiers (${patterns(extensions)})`] : [];
      const action = {
        folders: ["--getexistingdirectory", start],
        files: ["--getopenfilename", start, ...filter],
        save: ["--getsavefilename", start],
      }[kind];
      const several = multiple && kind === "files" ? ["--multiple", "--separate-output"] : [];
      const { code, output } = await runProgram(program, ["--title", title, ...several, ...action]);
      return code === 0 ? lines(output) : [];
    },
    async ask({ message, detail, buttons }: MessageRequest) {
      const text = [message, detail].filter(Boolean).join("\n\n");
      if (buttons.length < 2) {
        await runProgram(program, ["--msgbox", text]);
        return 0;
      }
      const [yes = "", no = "", cancel] = buttons;
      const labels = ["--yes-label", yes, "--no-label", no];
      const action =
        cancel === undefined
          ? ["--yesno", text]
          : ["--cancel-label", cancel, "--yesnocancel", text];
      const { code } = await runProgram(program, [...labels, ...action]);
      // The exit codes 0, 1 and 2 for yes, no and cancel already are the indexes. Any code beyond
      // the buttons, or none, counts as the last one: with two buttons, 2 becomes 1.
      return code === null || code >= buttons.length ? buttons.length - 1 : code;
    },
  };
}
