import { decode64 } from "../../foundation/base64";
import type { Platform } from "../../foundation/platform/platform";
import { ServerScope, SessionStateKey } from "../../foundation/storage/keys";
import { removePersisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { legacySessionKey } from "../live-state";

/** As many sessions keep their tabs and view. */
export const MAX_SESSION_KEYS = 50;

/** The sessions to forget: those used or stored longest ago, never the one to keep. */
export function pruneSessionKeys(input: {
  keep: string | undefined;
  max: number;
  used: ReadonlyMap<string, number>;
  view: readonly string[];
  tabs: readonly string[];
}): string[] {
  const { keep, max, used, view, tabs } = input;
  if (!keep) return [];
  const score = (key: string) => (key === keep ? Number.POSITIVE_INFINITY : (used.get(key) ?? 0));
  // Those that this window hasn't used lie in the order in which they were stored.
  const newestFirst = [...new Set([...view, ...tabs])].reverse();
  return newestFirst.sort((a, b) => score(b) - score(a)).slice(max);
}

/** What a session keeps in the store of its folder; older releases kept it under the legacy name. */
const records = [
  { name: "terminal", legacy: "terminal", version: "v1" },
  { name: "file-view", legacy: "file", version: "v1" },
];

/** Removes what a forgotten session has stored. Its prompt and comments stay: they are the user's own text. */
export function removeSessionRecords(
  stateKey: string,
  platform: Pick<Platform, "platform" | "storage">,
): void {
  const scope = SessionStateKey.scope(stateKey);
  const [segment, sessionID] = SessionStateKey.route(stateKey).split("/");
  if (!segment) return;
  for (const { name, legacy, version } of records) {
    // Files are viewed in a folder, everything else on a route.
    const directory = name === "file-view" ? decode64(segment) : segment;
    if (!directory) continue;
    removePersisted(Persist.serverScoped(scope, directory, sessionID, name), platform);
    if (scope !== ServerScope.local) continue;
    removePersisted({ key: legacySessionKey(directory, legacy, sessionID, version) }, platform);
  }
}
