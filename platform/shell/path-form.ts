/*
 * Serves a small HTML form in a window of its own and resolves to the paths entered there. The
 * form submits to its own address as a query, so one callback draws it first, checks each
 * submission and shows it again with the problem. An accepted or cancelled entry closes the
 * window, and that closing ends the wait. A window closed without an accepted entry gives an empty
 * list.
 */
import { randomUUID } from "node:crypto";
import { existsSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, isAbsolute } from "node:path";
import { startPath } from "./dialogs/linux";
import type { PickerRequest } from "./dialogs/requests";
import type { PageAnswer } from "./page-files";
import type { Windows } from "./windows";

const FIELD = "chemin";
/**
 * Names the cancel button, so the query holds it only when that button submitted the form.
 */
const CANCEL = "annuler";

/** A small window that asks for a path, for systems without a dialog program. */
export async function askForPath(windows: Windows, request: PickerRequest): Promise<string[]> {
  const page = `chemin-${randomUUID()}`;
  let chosen: string[] = [];
  const stop = windows.serve(page, (url) => {
    const typed = url.searchParams.get(FIELD);
    // No field in the query means the first load: a field submitted empty arrives as an empty
    // string, not as null.
    if (typed === null) return form(request, startPath(request.defaultPath ?? homedir()), "");
    const isCancelled = url.searchParams.has(CANCEL);
    // A textarea submits its line ends as CRLF. Blank lines are dropped, but the other paths keep
    // their spaces: "/a", an empty line and "/b" give two paths.
    const paths = isCancelled ? [] : typed.split(/\r?\n/).filter((path) => path.trim() !== "");
    const problem = isCancelled ? "" : problemWith(request, paths);
    if (problem) return form(request, typed, problem);
    chosen = paths;
    window.then((opened) => opened.close()).catch(() => {});
    return form(request, typed, "");
  });
  const window = windows.open({
    page,
    bounds: { width: 560, height: request.multiple ? 320 : 250 },
    background: "#ffffff",
  });
  try {
    const opened = await window;
    // A window that has closed already won't emit the event again, so waiting for it then would
    // never end.
    if (!opened.closed) await new Promise<void>((resolve) => opened.on("closed", resolve));
    return chosen;
  } finally {
    stop();
  }
}

/**
 * Returns the text of the first problem, or an empty string when all paths will do.
 */
function problemWith(request: PickerRequest, paths: readonly string[]): string {
  if (paths.length === 0) return "Indiquez un chemin.";
  for (const path of paths) {
    if (!isAbsolute(path)) return `Indiquez le chemin complet\u00a0: ${path}`;
    // A file to be saved need not exist, but its folder must: for /home/a/new.txt, /home/a is
    // looked up.
    const wanted = request.kind === "save" ? dirname(path) : path;
    // A missing entry gives undefined here; other failures may still throw.
    const found = statSync(wanted, { throwIfNoEntry: false });
    if (!found) return `Introuvable\u00a0: ${wanted}`;
    if (request.kind !== "files" && !found.isDirectory())
      return `Ce n’est pas un dossier\u00a0: ${wanted}`;
    if (request.kind === "files" && found.isDirectory() && !request.directories) {
      return `C’est un dossier\u00a0: ${wanted}`;
    }
    if (request.kind === "save" && existsSync(path)) {
      return "Ce fichier existe déjà\u00a0: indiquez un autre nom.";
    }
  }
  return "";
}

/**
 * Replaces each character with its numeric reference, so a double quote becomes &#34;. Single
 * quotes stay as they are, so attributes filled with this must stand in double quotes.
 */
const escaped = (text: string) =>
  text.replaceAll(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`);

/** The look of the application's own dialogs: their styles are part of its pages. */
const styles = `
  body { font: 14px/22px Inter, system-ui, sans-serif; margin: 24px; color: #000; background: #fff }
  h1 { font-size: 16px; font-weight: 500; margin: 0 0 16px }
  label { display: block; margin-bottom: 6px; font-size: 12px; color: #6f6f76 }
  input, textarea { box-sizing: border-box; width: 100%; min-height: 36px; padding: 6px 12px; font: inherit;
    border: 1px solid rgb(0 0 0 / 15%); border-radius: 10px; resize: none }
  :is(input, textarea):focus { outline: none; border-color: #2563eb; box-shadow: 0 0 0 3px rgb(37 99 235 / 12%) }
  p { min-height: 22px; margin: 6px 0 10px; color: #c62a2f; overflow-wrap: anywhere }
  /* Enter presses the first one, which stands last. */
  div { display: flex; flex-direction: row-reverse; gap: 8px }
  button { font: inherit; font-weight: 500; min-height: 36px; padding: 4px 18px; border: 0; border-radius: 10px;
    background: #2563eb; color: #fff }
  button[name] { background: none; color: #434343 }
  button:hover { filter: brightness(.92) }
  button[name]:hover { background: rgb(0 0 0 / 4%); filter: none }
  button:focus-visible { outline: 2px solid #2563eb; outline-offset: 2px }
`;

function form(request: PickerRequest, value: string, problem: string): PageAnswer {
  // Enter submits from an input but starts a new line in a textarea, where several paths go one to
  // a line. The script below finds the field by its id, p.
  const field = request.multiple
    ? `<textarea id="p" name="${FIELD}" rows="4" autofocus>${escaped(value)}</textarea>`
    : `<input id="p" name="${FIELD}" value="${escaped(value)}" autofocus spellcheck="false">`;
  const hint = request.multiple ? "Un chemin complet par ligne" : "Chemin complet";
  const html = `<!doctype html>
<html lang="fr">
<meta charset="utf-8">
<title>${escaped(request.title)}</title>
<style>${styles}</style>
<h1>${escaped(request.title)}</h1>
<form>
  <label for="p">${hint}</label>
  ${field}
  <p role="alert">${escaped(problem)}</p>
  <div>
    <button>Choisir</button>
    <button id="c" name="${CANCEL}">Annuler</button>
  </div>
</form>
<script>
  addEventListener("keydown", (event) => event.key === "Escape" && c.click());
  p.setSelectionRange(p.value.length, p.value.length);
</script>
</html>`;
  return {
    status: 200,
    headers: { "content-type": "text/html; charset=utf-8" },
    body: Buffer.from(html),
  };
}
