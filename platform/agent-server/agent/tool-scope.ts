/*
 * Gives a running tool its access to files and permissions, bound to one session and one abort
 * signal. A path that the model gave is first located, then held against fixed refusals when
 * writing, and then put to the user's permissions where needed. Tools get a place back only after
 * all that has passed, and report what they wrote through wrote.
 */
import { existsSync } from "node:fs";
import { dirname, isAbsolute, join } from "node:path";
import { tellMissingFolder } from "../../accounting/records/refusals";
import { isFolder, isOfGit } from "../../files";
import type { Session } from "../client/records";
import type { AgentHost } from "../host";
import { ofTheBooks, readingPlace } from "../workspaces/reading-place";
import { isHidden, locate, meantPath } from "./paths";
import type { Permissions } from "./permissions";
import type { ToolScope } from "./tools/tool";

export function toolScope(
  host: AgentHost,
  permissions: Permissions,
  session: Session,
  signal: AbortSignal,
  update: ToolScope["update"],
): ToolScope {
  const { directory } = session;
  const require: ToolScope["require"] = (asked) => permissions.require(session, asked, signal);

  async function placeToWrite(given: string) {
    const { inside, ...place } = await locate(directory, [directory], meantPath(directory, given));
    // One that was moved away would be made anew, with this file alone.
    if (!existsSync(directory)) throw new Error(tellMissingFolder(directory));
    // These refusals come before the permission is asked for, so no consent can lift them.
    if (isOfGit(place.path)) {
      throw new Error(
        "Le dossier « .git » appartient à git : aucun fichier ne s’y écrit. Laissez-le tel quel.",
      );
    }
    // Named a second time from the root of the books, because the session's folder may lie
    // elsewhere and give the same file another name. Either name is enough to refuse.
    const { name } = await locate(host.config.root(directory), [], place.path);
    if (ofTheBooks.test(place.name) || ofTheBooks.test(name)) {
      throw new Error("Ce fichier appartient aux livres : seuls les outils comptables l’écrivent.");
    }
    // Elsewhere a file may be a program's, or start one: each is judged for itself.
    if (!inside) permissions.check("external_directory", [place.path]);
    // Added for places outside the folder alone: a standing permission doesn't spare the question
    // there, and the empty list offers none for later.
    const each = { evenIfAllowed: true, always: [] };
    await require({ permission: "edit", patterns: [place.name], ...(!inside && each) });
    return place;
  }

  async function placeToRead(given: string, isImport: boolean) {
    const root = host.config.root(directory);
    const meant = readingPlace(directory, root, meantPath(directory, given));
    const folders = host.config.readable(directory);
    const { inside, ...place } = await locate(meant.directory, folders, meant.path);
    // Files let in during this session. An import of one of them asks no more, while a plain read
    // outside the readable folders goes through require again.
    const opened = permissions.openedFiles(session.id);
    if (!inside && !(isImport && opened.has(place.path))) {
      const asked = { permission: "external_directory", patterns: [place.path] };
      // Who lets the agent read a bill for good means those beside it, but no settings and no keys.
      const always = !isHidden(place.path) && { always: [await neighbours(place.path)] };
      await require({ ...asked, ...always });
      // Reached only when require didn't throw, so a refused file is not remembered.
      opened.add(place.path);
    }
    return place;
  }

  return {
    session,
    signal,
    update,
    require,
    locate: (given, access) =>
      access === "write" ? placeToWrite(given) : placeToRead(given, access === "import"),
    endCommands: () => permissions.endCommands(),
    // Commands are ended for every write. An absolute name is not relative to the session's
    // folder, so no event goes out for it.
    wrote({ name }, event) {
      permissions.endCommands();
      if (isAbsolute(name)) return;
      const properties = { file: name, event };
      host.publish({ directory, payload: { type: "file.watcher.updated", properties } });
    },
  };
}

/** All files of a folder, or of that of a file. */
async function neighbours(path: string): Promise<string> {
  return join((await isFolder(path)) ? path : dirname(path), "*");
}
