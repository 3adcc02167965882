import { dirname, isAbsolute, join } from "node:path";
import type { Session } from "../client/records";
import type { AgentHost } from "../host";
import { locate } from "./paths";
import type { Permissions } from "./permissions";
import type { ToolScope } from "./tools/tool";

/** Only the accounting tools write there: the books name these files. */
const ofTheBooks = /^(pieces|exports|\.trash)(\/|$)/i;

export function toolScope(
  host: AgentHost,
  permissions: Permissions,
  session: Session,
  signal: AbortSignal,
  update: ToolScope["update"],
): ToolScope {
  const { directory } = session;
  const require: ToolScope["require"] = (asked) => permissions.require(session, asked, signal);
  return {
    session,
    signal,
    update,
    require,
    async locate(path, access) {
      const [own = directory, ...others] = host.config.readable(directory);
      const folders = access === "write" ? [own] : [own, ...others];
      const { inside, ...place } = await locate(directory, folders, path);
      if (access === "write" && ofTheBooks.test(place.name)) {
        throw new Error(
          "Ce fichier appartient aux livres : seuls les outils comptables l’écrivent.",
        );
      }
      const opened = permissions.openedFiles(session.id);
      if (!inside && !(access === "import" && opened.has(place.path))) {
        const pattern = join(dirname(place.path), "*");
        await require({ permission: "external_directory", patterns: [pattern] });
        opened.add(place.path);
      }
      return place;
    },
    wrote({ name }, event) {
      if (isAbsolute(name)) return;
      const properties = { file: name, event };
      host.publish({ directory, payload: { type: "file.watcher.updated", properties } });
    },
  };
}
