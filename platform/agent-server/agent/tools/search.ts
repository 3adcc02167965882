/*
 * Gives the model three ways to look around: the entries of one folder, files by name pattern and
 * lines by regular expression. Each tool first goes through `locateFolder`, which settles the
 * place and then asks for permission under the tool's name. `glob` and `grep` share `files`, which
 * turns a pattern into places and drops what lies outside the folder, and `listed`, which caps the
 * answer. `grep` runs its expression in a separate script context, because a timeout can stop it
 * there.
 */
import { readdir, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, join } from "node:path";
import { createContext, Script } from "node:vm";
import { z } from "zod";
import { readableLines, readDocument } from "../../documents/read-document";
import { locate, type Place } from "../paths";
import { builtIn, shorten, type ToolScope } from "./tool";

/**
 * Without these, one dependency folder could fill the 200 results.
 */
const skipped = ["**/node_modules/**", "**/.git/**", "**/.trash/**"];
const most = 200;

export const list = builtIn({
  name: "list",
  description:
    "Liste le dossier `path`, par défaut le dossier de travail. Les dossiers finissent par « / ».",
  input: z.object({ path: z.string().optional() }),
  parallel: true,
  asksItself: true,
  // Folders get their slash before sorting. An empty folder joins to an empty string, which is why
  // the fallback sentence follows `||`.
  async run({ path = "." }, scope) {
    const { path: folder, name: title } = await locateFolder(path, "list", scope);
    const entries = await readdir(folder, { withFileTypes: true });
    const names = entries.map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name));
    return { title, output: shorten(names.sort().join("\n") || "Ce dossier est vide.", "") };
  },
});

export const glob = builtIn({
  name: "glob",
  description:
    "Cherche des fichiers par leur nom, par exemple `**/*.pdf`, les plus récents d’abord.",
  input: z.object({ pattern: z.string().min(1), path: z.string().optional() }),
  parallel: true,
  asksItself: true,
  async run({ pattern, path = "." }, scope) {
    const place = await locateFolder(path, "glob", scope);
    const found = await Promise.all(
      (await files(place, pattern, scope)).map(async ({ path, name }) => {
        // A file that vanishes between the search and this call counts as from 1970 and sorts
        // last, instead of failing the whole search.
        const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: 0 }));
        return { name, mtimeMs };
      }),
    );
    found.sort((a, b) => b.mtimeMs - a.mtimeMs);
    return { title: pattern, output: listed(found.map(({ name }) => name)) };
  },
});

export const grep = builtIn({
  name: "grep",
  description:
    "Cherche une expression régulière dans les textes d’un dossier. `include` limite la recherche, par exemple `*.csv`.",
  input: z.object({
    pattern: z.string().min(1),
    path: z.string().optional(),
    include: z.string().optional(),
  }),
  parallel: true,
  asksItself: true,
  async run({ pattern, path = ".", include = "*" }, scope) {
    const place = await locateFolder(path, "grep", scope);
    const matches = matcher(pattern);
    const found: string[] = [];
    const wanted = include.includes("/") ? include : `**/${include}`;
    for (const { path, name } of await files(place, wanted, scope)) {
      // The files are read one after another, so a stopped turn is noticed before the next one is
      // opened.
      scope.signal.throwIfAborted();
      // Whatever can't be read, or isn't text, is passed over: one bad file must not end the
      // search.
      const document = await readDocument(path).catch(() => undefined);
      if (document?.kind !== "text") continue;
      const lines = readableLines(document.text);
      for (const index of matches(lines)) {
        // Indexes start at 0 and line numbers at 1. The cut at 500 characters keeps a file written
        // as one long line from filling the answer.
        found.push(`${name}:${index + 1}: ${lines[index]?.trim().slice(0, 500)}`);
      }
      // The test is "more than", not "as many as": `listed` needs a 201st entry to know that
      // something was left out. The last file may push far more, which `listed` cuts.
      if (found.length > most) break;
    }
    return { title: pattern, output: listed(found) };
  },
});

async function locateFolder(path: string, permission: string, scope: ToolScope): Promise<Place> {
  // The place comes first, since the permission is asked for its resolved name and not for what
  // the model typed.
  const place = await scope.locate(path, "read");
  await scope.require({ permission, patterns: [place.name] });
  return place;
}

async function files(
  { path, name }: Place,
  pattern: string,
  { session, signal }: ToolScope,
): Promise<Place[]> {
  // Refuses `..` only as a whole step of the path: `../a` and `a/..` are turned down, `a..b`
  // passes. The permission covers the folder alone, so a pattern must not leave it.
  if (/(^|[\\/])\.\.([\\/]|$)/.test(pattern) || pattern.startsWith("/")) {
    throw new Error("Donnez le dossier dans `path`, et un motif relatif à ce dossier.");
  }
  // Inside this function the name means the library's search, not the tool exported above.
  const { glob } = await import("tinyglobby");
  const found = await glob(pattern, {
    cwd: path,
    ignore: skipped,
    followSymbolicLinks: false,
    signal,
  });
  // Patterns know many ways to write "..", and may name a link. For each file the user can't be asked.
  const below = found.filter(
    (file) => !file.startsWith("../") && !isAbsolute(file) && !basename(file).startsWith("."),
  );
  const within = new Set<string>();
  // Locating is done once per distinct folder: a hundred files in `a/b` cost one call. A folder
  // that turns out to lie elsewhere takes all its files with it.
  for (const folder of new Set(below.map((file) => dirname(file)))) {
    const { inside } = await locate(session.directory, [path], join(path, folder));
    if (inside) within.add(folder);
  }
  return below
    .filter((file) => within.has(dirname(file)))
    .map((file) => ({ path: join(path, file), name: name === "." ? file : `${name}/${file}` }));
}

function listed(found: string[]): string {
  const rest = found.length > most ? `\n\n[Et d’autres : précisez la recherche.]` : "";
  return (found.slice(0, most).join("\n") || "Rien trouvé.") + rest;
}

/** Some expressions take for ever on some texts; only a script can be stopped then. */
function matcher(pattern: string): (lines: string[]) => number[] {
  let expression: RegExp;
  try {
    expression = new RegExp(pattern);
  } catch {
    throw new Error(`« ${pattern} » n’est pas une expression régulière.`);
  }
  // The expression has no flags, so `test` keeps no position between lines and the same object can
  // serve every file.
  const context = createContext({ expression, lines: [] as string[] });
  const script = new Script(
    "lines.flatMap((line, index) => (expression.test(line) ? [index] : [])).join()",
  );
  return (lines) => {
    // Context and script are made once per search; only the lines change from file to file. The
    // two seconds therefore count for each file, not for the whole search.
    context.lines = lines;
    let found: unknown;
    try {
      found = script.runInContext(context, { timeout: 2000 });
    } catch {
      throw new Error("Cette recherche est trop longue. Simplifiez l’expression.");
    }
    // The script hands back one string: `0,4` becomes [0, 4]. No match gives an empty string,
    // which splits into one empty piece that is dropped here. The piece `0` is a non-empty string
    // and stays, so a match on the first line isn't lost.
    return String(found)
      .split(",")
      .flatMap((index) => (index ? [Number(index)] : []));
  };
}
