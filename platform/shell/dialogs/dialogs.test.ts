/*
 * Checks what the dialogs pass to the desktop's programs and what they make of the answers.
 * standIn puts a fake program in place of the real one, with a prepared output or exit code, and
 * returns a function that lists the recorded calls. The last test needs no program, as its answers
 * come from a file.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { standIn } from "../fixtures/stand-in";
import { createDialogs } from ".";

const dialogs = createDialogs(async () => []);

test("texts reach the dialog program as they are, and its lines are paths", async () => {
  const calls = standIn("zenity", { output: "/a b/1.pdf\n/a b/2.pdf\n" });
  // Quotes, a substitution and something like an option: the title must arrive as one unchanged
  // argument, which a shell in between would break.
  const title = "Pièces $(touch x) `id` --save";
  const options = { multiple: true, extensions: ["pdf"], defaultPath: tmpdir() };
  const chosen = await dialogs.chooseFiles({ title, ...options });
  expect(chosen).toEqual(["/a b/1.pdf", "/a b/2.pdf"]);
  // The slash after the folder makes zenity open it instead of preselecting it by name. The filter
  // spells each letter in both cases, so "A.PDF" matches as well.
  expect(calls()[0]?.args).toEqual([
    "--file-selection",
    `--title=${title}`,
    "--multiple",
    "--separator=\n",
    `--filename=${tmpdir()}/`,
    "--file-filter=Fichiers | *.[pP][dD][fF]",
  ]);
});

test("a mere name is saved among the user's downloads", async () => {
  const calls = standIn("zenity", { output: "/a/b.zip\n" });
  const home = mkdtempSync(join(tmpdir(), "tolvo-home-"));
  onTestFinished(() => rmSync(home, { recursive: true }));
  mkdirSync(join(home, "Téléchargements"));
  // The folder's name comes from this file, with $HOME filled in, and so follows the user's
  // language.
  writeFileSync(join(home, "user-dirs.dirs"), 'XDG_DOWNLOAD_DIR="$HOME/Téléchargements"');
  vi.stubEnv("HOME", home);
  vi.stubEnv("XDG_CONFIG_HOME", home);
  await dialogs.saveFile({ title: "Exporter", defaultPath: "b.zip" });
  expect(calls()[0]?.args).toContain(`--filename=${home}/Téléchargements/b.zip`);
});

test("a closed dialog chooses nothing, and the last button of a question", async () => {
  // Exit code 1 is how zenity reports a cancelled dialog. For three buttons that gives index 2,
  // the last one.
  standIn("zenity", { code: 1 });
  expect(await dialogs.chooseFolders({ title: "Dossier" })).toEqual([]);
  expect(await dialogs.saveFile({ title: "Enregistrer" })).toBeNull();
  expect(await dialogs.message({ message: "?", buttons: ["Oui", "Peut-être", "Non"] })).toBe(2);
});

test("without a dialog program, what needs no answer opens as a text", async () => {
  const calls = standIn("xdg-open");
  // The folder of the stand-in alone, and the runtime that it is written for.
  vi.stubEnv("PATH", process.env.PATH?.split(delimiter)[0]);
  await dialogs.message({ message: "Il manque un navigateur.", buttons: ["OK"] });
  // message may return before the opened program has recorded its call.
  await vi.waitFor(() => expect(calls()).toHaveLength(1));
  const [file = ""] = calls()[0]?.args ?? [];
  expect(readFileSync(file, "utf8")).toBe("Il manque un navigateur.");
  rmSync(dirname(file), { recursive: true });
});

test("prepared answers are taken one after another", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-answers-"));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  const file = join(folder, "answers.json");
  // One entry for each dialog, in the order of the calls below. Null stands for a cancelled
  // dialog, which gives an empty list where several paths could be chosen.
  writeFileSync(file, JSON.stringify(["/a", null, ["/b", "/c"]]));
  vi.stubEnv("TOLVO_PICKER_ANSWERS", file);
  expect(await dialogs.saveFile({ title: "" })).toBe("/a");
  expect(await dialogs.chooseFolders({ title: "" })).toEqual([]);
  expect(await dialogs.chooseFiles({ title: "" })).toEqual(["/b", "/c"]);
});
