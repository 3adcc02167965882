import type { SetStoreFunction, Store } from "solid-js/store";
import type {
  Agent,
  AnswerOf,
  Config,
  FileDiff,
  McpStatus,
  Message,
  Part,
  PathInfo,
  PermissionRequest,
  QuestionRequest,
  Session,
  SessionStatus,
  Todo,
} from "../../../platform/agent-server/client";
import type { ProviderList } from "../requests/provider-list";

export type VcsInfo = NonNullable<AnswerOf<"vcs.get">>;
type Command = AnswerOf<"command.list">[number];

/** What the user set of a project. */
export interface ProjectMeta {
  name?: string;
  icon?: { color?: string; override?: string };
  commands?: { start?: string };
}

type BySession<Value> = Record<string, Value>;

/** The page's mirror of one working folder. */
export interface DirectoryStore {
  project: string;
  projectMeta?: ProjectMeta;
  icon?: string;
  readonly provider_ready: boolean;
  readonly provider: ProviderList;
  config: Config;
  readonly path: PathInfo;
  status: "loading" | "partial" | "complete";
  agent: Agent[];
  command: Command[];
  session: Session[];
  /** Root sessions on the server, as far as known. */
  sessionTotal: number;
  session_status: BySession<SessionStatus>;
  readonly session_working: (sessionID: string) => boolean;
  session_diff: BySession<FileDiff[]>;
  todo: BySession<Todo[]>;
  permission: BySession<PermissionRequest[]>;
  question: BySession<QuestionRequest[]>;
  readonly mcp_ready: boolean;
  readonly mcp: Record<string, McpStatus>;
  readonly lsp_ready: boolean;
  readonly lsp: never[];
  vcs?: VcsInfo;
  /** How many root sessions the list keeps at least. */
  limit: number;
  message: BySession<Message[]>;
  part: Record<string, Part[]>;
  /** Text of the parts that are streaming in: the screens show it before the part's own. */
  part_text_accum_delta: Record<string, string>;
}

export type DirectoryReader = Store<DirectoryStore>;
export type DirectoryWriter = SetStoreFunction<DirectoryStore>;
export type DirectoryHandle = readonly [store: DirectoryReader, setStore: DirectoryWriter];
