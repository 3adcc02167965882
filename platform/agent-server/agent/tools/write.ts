/*
 * Writes a text file whole, or replaces one passage in it. Both tools locate the file for writing
 * first, which may ask the user, then refuse content that would be recognised as another kind of
 * document. Only after the write has succeeded do they report it through `scope.wrote` and return
 * a diff against the earlier text.
 */
import { existsSync } from "node:fs";
import { z } from "zod";
import { writeWhole } from "../../../files";
import { readDocument, typeOf } from "../../documents/read-document";
import { fileDiff } from "../file-diff";
import { builtIn } from "./tool";

export const write = builtIn({
  name: "write",
  description: "Écrit le fichier texte `filePath` en entier ; un fichier existant est remplacé.",
  input: z.object({ filePath: z.string().min(1), content: z.string() }),
  asksItself: true,
  async run({ filePath, content }, scope) {
    const place = await scope.locate(filePath, "write");
    const { path, name: title } = place;
    refusePaper(content);
    // Must be settled before the write, after which the file exists in either case.
    const exists = existsSync(path);
    const old = exists ? await readDocument(path).catch(() => undefined) : undefined;
    await writeWhole(path, content);
    scope.wrote(place, exists ? "change" : "add");
    // `undefined` stands for a new file; an existing one that wasn't readable as text counts as
    // empty in the diff.
    const before = old?.kind === "text" ? old.text : exists ? "" : undefined;
    return {
      title,
      output: "Le fichier est écrit.",
      metadata: { filediff: fileDiff(title, before, content) },
    };
  },
});

export const edit = builtIn({
  name: "edit",
  description:
    "Remplace dans le fichier texte `filePath` un passage, qui doit s’y trouver une seule fois, exactement ainsi (sans les numéros de ligne).",
  input: z.object({
    filePath: z.string().min(1),
    oldString: z.string().min(1),
    newString: z.string(),
  }),
  asksItself: true,
  async run({ filePath, oldString, newString }, scope) {
    const place = await scope.locate(filePath, "write");
    const { path, name: title } = place;
    const document = await readDocument(path);
    if (document.kind !== "text" || !document.utf8) {
      throw new Error("Seul un texte en UTF-8 peut être modifié.");
    }
    const before = document.text;
    // The model may send bare line feeds for a file with Windows line ends. Both passages are
    // converted, so that the old one is found and the new one doesn't mix line ends.
    const [old, replacement] = before.includes("\r\n")
      ? [withReturns(oldString), withReturns(newString)]
      : [oldString, newString];
    // The number of pieces tells how often the passage occurs: one piece means not at all, two
    // once, three or more several times. The schema rules out an empty passage, which would split
    // the text into single characters.
    const [start, end, ...others] = before.split(old);
    if (start === undefined || end === undefined) {
      throw new Error("Ce passage ne se trouve pas dans le fichier. Relisez-le.");
    }
    if (others.length > 0) {
      throw new Error("Ce passage se trouve plusieurs fois dans le fichier. Donnez-en davantage.");
    }
    // Joined by hand, because `String.replace` would give a meaning to `$&` or `$1` in the new
    // text.
    const after = start + replacement + end;
    refusePaper(after);
    await writeWhole(path, after);
    scope.wrote(place, "change");
    return {
      title,
      output: "Le fichier est modifié.",
      metadata: { filediff: fileDiff(title, before, after) },
    };
  },
});

/** A PDF of letters alone could pass for an invoice of the company, with whatever it says. */
function refusePaper(text: string): void {
  // Judged by the bytes, not by the file's name.
  if (!typeOf(Buffer.from(text))) return;
  throw new Error("Seuls des textes s’écrivent ainsi, ni PDF ni images.");
}

function withReturns(text: string): string {
  // The optional `\r` keeps an existing `\r\n` from turning into `\r\r\n`.
  return text.replace(/\r?\n/g, "\r\n");
}
