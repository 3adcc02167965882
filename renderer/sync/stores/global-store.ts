import type {
  AuthMethod,
  Config,
  PathInfo,
  Project,
  Todo,
} from "../../../platform/agent-server/client";
import type { ProviderList } from "../requests/provider-list";

/** The page's mirror of what a server holds for all folders. */
export interface ServerGlobalStore {
  readonly ready: boolean;
  project: Project[];
  session_todo: Record<string, Todo[]>;
  provider_auth: Record<string, AuthMethod[]>;
  readonly path: PathInfo;
  readonly provider: ProviderList;
  readonly config: Config;
  /** Set while a change of the configuration is being carried out. */
  reload?: "pending";
}

export const noPath: PathInfo = { state: "", config: "", worktree: "", directory: "", home: "" };
