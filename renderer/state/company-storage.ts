import { decode64 } from "../foundation/base64";
import { Persist, type PersistTarget } from "../foundation/storage/targets";
import { getSirenFromWorktree } from "./layout/company-folder";
import { legacySessionKey } from "./live-state";

/**
 * Where a company's text is kept that has to be found in each of its workspaces: they share the books, and
 * leave it their conversations when they go. Their folders have only its number in common.
 */
export function companyTarget(
  scope: string,
  directory: string,
  target: PersistTarget,
): PersistTarget {
  const siren = getSirenFromWorktree(directory);
  if (!siren) return target;
  const { storage } = Persist.serverWorkspace(scope, siren, target.key);
  const { storage: former = "", legacyStorageNames = [] } = target;
  return { ...target, storage, legacyStorageNames: [former, ...legacyStorageNames] };
}

/** Where the user's own text in a session is kept, or what begins the company's next one. */
export function sessionTextTarget(
  scope: string,
  { dir, id }: { readonly dir: string; readonly id?: string | undefined },
  name: "prompt" | "comments",
  version: string,
): PersistTarget {
  const legacy = legacySessionKey(dir, name, id, version);
  const target = Persist.serverScoped(scope, dir, id, name, [legacy]);
  return companyTarget(scope, decode64(dir) ?? "", target);
}

/** One text has one state in a window, by whichever folder the route leads to it. */
export const textKey = ({ storage, key }: PersistTarget) => `${storage}\n${key}`;
