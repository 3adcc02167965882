import { randomUUID } from "node:crypto";
import { existsSync, statSync } from "node:fs";
import { dirname, isAbsolute } from "node:path";
import type { PickerRequest } from "./dialogs/requests";
import type { PageAnswer } from "./page-files";
import type { Windows } from "./windows";

const FIELD = "chemin";
const CANCEL = "annuler";

/** A small window that asks for a path, for systems without a dialog program. */
export async function askForPath(windows: Windows, request: PickerRequest): Promise<string[]> {
  const page = `chemin-${randomUUID()}`;
  let chosen: string[] = [];
  const stop = windows.serve(page, (url) => {
    const typed = url.searchParams.get(FIELD);
    if (typed === null) return form(request, request.defaultPath ?? "", "");
    const isCancelled = url.searchParams.has(CANCEL);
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
    if (!opened.closed) await new Promise<void>((resolve) => opened.on("closed", resolve));
    return chosen;
  } finally {
    stop();
  }
}

function problemWith(request: PickerRequest, paths: readonly string[]): string {
  if (paths.length === 0) return "Indiquez un chemin.";
  for (const path of paths) {
    if (!isAbsolute(path)) return `Indiquez le chemin complet\u00a0: ${path}`;
    const wanted = request.kind === "save" ? dirname(path) : path;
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

const escaped = (text: string) =>
  text.replaceAll(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`);

function form(request: PickerRequest, value: string, problem: string): PageAnswer {
  const field = request.multiple
    ? `<textarea id="p" name="${FIELD}" rows="4" autofocus>${escaped(value)}</textarea>`
    : `<input id="p" name="${FIELD}" value="${escaped(value)}" autofocus spellcheck="false">`;
  const hint = request.multiple ? "Un chemin complet par ligne" : "Chemin complet";
  const html = `<!doctype html>
<html lang="fr">
<meta charset="utf-8">
<title>${escaped(request.title)}</title>
<style>
  body { font: 15px/1.5 system-ui, sans-serif; margin: 24px; color: #1f2328; background: #fff }
  h1 { font-size: 18px; margin: 0 0 16px }
  label { display: block; margin-bottom: 4px }
  input, textarea { box-sizing: border-box; width: 100%; padding: 8px; font: inherit }
  p { min-height: 1.5em; margin: 4px 0 12px; color: #b42318; overflow-wrap: anywhere }
  button { font: inherit; padding: 8px 20px }
</style>
<h1>${escaped(request.title)}</h1>
<form>
  <label for="p">${hint}</label>
  ${field}
  <p role="alert">${escaped(problem)}</p>
  <button>Choisir</button>
  <button id="c" name="${CANCEL}">Annuler</button>
</form>
<script>addEventListener("keydown", (event) => event.key === "Escape" && c.click())</script>
</html>`;
  return {
    status: 200,
    headers: { "content-type": "text/html; charset=utf-8" },
    body: Buffer.from(html),
  };
}
