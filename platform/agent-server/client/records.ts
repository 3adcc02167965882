/** Times are milliseconds since 1970. A folder is kept exactly as the page wrote it. */

export interface Project {
  id: string;
  worktree: string;
  name?: string;
  vcs?: "git";
  sandboxes: string[];
  icon?: { color?: string; override?: string; url?: string };
}

export interface Session {
  id: string;
  projectID: string;
  directory: string;
  /** Only of a sub-agent's session. */
  parentID?: string;
  title: string;
  /** Kept and given back whole. */
  metadata?: Record<string, unknown>;
  revert?: { messageID: string };
  summary?: SessionSummary;
  time: { created: number; updated: number; archived?: number };
}

/** The size and the price of a conversation, or of a part of it. */
export interface Totals {
  readonly messages: number;
  readonly answers: number;
  /** In US dollars; unknown where a model has no known price. */
  readonly cost?: number;
}

/** What pages tell of a conversation that they haven't read whole. */
export interface SessionSummary extends Partial<Totals> {
  /** That were changed. */
  files: number;
}

/** A call that changed the books, wrote a file or asked the user, and the message that it answered. */
export interface SessionChange {
  parentID: string;
  part: ToolPart;
}

export type SessionStatus =
  | { type: "idle" }
  /** `waiting` says why the agent can't go on yet. */
  | { type: "busy"; waiting?: string }
  | { type: "retry"; attempt: number; message: string; next: number };

export interface ModelRef {
  providerID: string;
  modelID: string;
}

export interface UserMessage {
  id: string;
  sessionID: string;
  role: "user";
  time: { created: number };
  agent: string;
  model: ModelRef & { variant?: string };
  system?: string;
  summary?: { title?: string; body?: string; diffs: FileDiff[] };
}

export interface AssistantMessage {
  id: string;
  sessionID: string;
  role: "assistant";
  /** The user message that is answered. */
  parentID: string;
  agent: string;
  providerID: string;
  modelID: string;
  time: { created: number; completed?: number };
  /** In US dollars; 0 where the model has no known price. */
  cost: number;
  hasUnknownPrice?: true;
  tokens: {
    input: number;
    output: number;
    reasoning: number;
    cache: { read: number; write: number };
  };
  error?: MessageError;
}

export type Message = UserMessage | AssistantMessage;

export type MessageError =
  | {
      name: "APIError";
      data: {
        message: string;
        statusCode?: number;
        isRetryable?: boolean;
        responseBody?: string;
      };
    }
  | { name: "ProviderAuthError"; data: { message: string; providerID?: string } }
  | { name: "MessageAbortedError" | "UnknownError"; data: { message: string } };

interface PartPlace {
  id: string;
  messageID: string;
  sessionID: string;
}

interface PartTime {
  start: number;
  end?: number;
}

interface TextContent {
  type: "text";
  text: string;
  synthetic?: boolean;
  ignored?: boolean;
  metadata?: Record<string, unknown>;
  time?: PartTime;
}

interface FileContent {
  type: "file";
  /** "text/plain" for every mentioned file, whatever it really is. */
  mime: string;
  /** A data URL, or "file://" and a path, with `?start=&end=` for lines. It can name a folder. */
  url: string;
  filename?: string;
  source?: { type: "file"; path: string; text: TextRange };
}

interface AgentContent {
  type: "agent";
  name: string;
  source?: TextRange;
}

export interface TextRange {
  value: string;
  start: number;
  end: number;
}

export type TextPart = PartPlace & TextContent;
export type ReasoningPart = PartPlace & { type: "reasoning"; text: string; time?: PartTime };
export type FilePart = PartPlace & FileContent;
export type AgentPart = PartPlace & AgentContent;
/** Marks the user message of a compaction. */
type CompactionPart = PartPlace & { type: "compaction" };
export type ToolPart = PartPlace & {
  type: "tool";
  tool: string;
  toolCallId: string;
  state: ToolState;
};

export type Part = TextPart | ReasoningPart | FilePart | AgentPart | CompactionPart | ToolPart;

/** What a page sends with a prompt; the server adds the part's place. */
export type PromptPart = { id?: string } & (TextContent | FileContent | AgentContent);

export type ToolState =
  | { status: "pending"; input: Record<string, unknown>; raw: string }
  | {
      status: "running";
      input: Record<string, unknown>;
      title?: string;
      metadata?: Record<string, unknown>;
      time: { start: number };
    }
  | {
      status: "completed";
      input: Record<string, unknown>;
      output: string;
      title?: string;
      metadata: Record<string, unknown>;
      time: { start: number; end: number };
    }
  | {
      status: "error";
      input: Record<string, unknown>;
      error: string;
      /** What the model was told, where that is more than people read. */
      output?: string;
      metadata?: Record<string, unknown>;
      time: { start: number; end: number };
    };

export interface FileDiff {
  file: string;
  patch: string;
  additions: number;
  deletions: number;
  status: "added" | "deleted" | "modified";
  before?: string;
  after?: string;
}

export interface Todo {
  id: string;
  content: string;
  status: "pending" | "in_progress" | "completed" | "cancelled";
}

export interface PermissionRequest {
  id: string;
  sessionID: string;
  permission: string;
  patterns: string[];
  /** What "always" would allow, unless it is just the patterns; nothing where it can't be given. */
  always?: string[];
}

export interface Question {
  question: string;
  options: { label: string; description?: string }[];
  multiple?: boolean;
}

export interface QuestionRequest {
  id: string;
  sessionID: string;
  questions: Question[];
}

export interface McpStatus {
  status: "connected" | "disabled" | "failed" | "needs_auth" | "needs_client_registration";
  error?: string;
}

export interface Agent {
  name: string;
  mode: "primary" | "subagent" | "all";
  description?: string;
  hidden?: boolean;
  color?: string;
  model?: ModelRef;
  variant?: string;
}

export interface Provider {
  id: string;
  name: string;
  source: "env" | "api" | "config" | "custom";
  models: Record<string, Model>;
}

export interface Model {
  id: string;
  name: string;
  family?: string;
  release_date?: string;
  status?: "deprecated";
  cost?: { input: number; output: number };
  capabilities: {
    input: { text: boolean; image: boolean; audio: boolean; video: boolean; pdf: boolean };
    reasoning: boolean;
  };
  limit: { context: number; output?: number };
  variants?: Record<string, Record<string, unknown>>;
}

export interface AuthMethod {
  type: "api" | "oauth";
  label: string;
  prompts?: AuthPrompt[];
}

export interface AuthPrompt {
  type: "text" | "select";
  key: string;
  message: string;
  placeholder?: string;
  options?: { value: string; label: string; hint?: string }[];
  when?: { key: string; op: "eq" | "neq"; value: string };
}

export type PermissionAction = "allow" | "ask" | "deny";

export interface Config {
  /** "provider/model", or the two by name. */
  model?: string | ModelRef;
  permission?:
    | PermissionAction
    | Record<string, PermissionAction | Record<string, PermissionAction>>;
  snapshot?: boolean;
  plugin?: string[];
  disabled_providers?: string[];
  provider?: Record<string, ProviderEntry>;
  mcp?: Record<string, { command: string[]; enabled?: boolean }>;
}

export interface ProviderEntry {
  npm: "@ai-sdk/openai-compatible";
  name: string;
  env?: string[];
  models: Record<string, { name: string }>;
  options: { baseURL: string; headers?: Record<string, string> };
}

export interface FileEntry {
  name: string;
  path: string;
  type: "file" | "directory";
}

export type FileContents =
  | { type: "text"; content: string; mimeType?: string }
  | {
      type: "binary";
      content: string;
      encoding: "base64";
      mimeType: string;
      /** Of a workbook that nobody can read: why. */
      refusal?: string;
    };

export interface PathInfo {
  state: string;
  config: string;
  worktree: string;
  directory: string;
  home: string;
}

export interface ServerWideEvents {
  "server.connected": Record<string, never>;
  /** Heartbeat. */
  sync: Record<string, never>;
  "global.disposed": Record<string, never>;
  /**
   * The books, a view or a report changed; `path` is the written file's. `changes` are the names that
   * pages gave their own, when no other is among them.
   */
  "db.changed": { tool: string; path?: string; changes?: readonly string[] };
  /** A change of the books takes long: so many pieces were examined, of so many by now. Without them it has ended. */
  "db.progress": { tool: string; done?: number; of?: number };
  "project.updated": Project;
}

export interface FolderEvents {
  "server.instance.disposed": Record<string, never>;
  "session.created": { info: Session };
  "session.updated": { info: Session };
  "session.deleted": { info: Session };
  "session.status": { sessionID: string; status: SessionStatus };
  "session.idle": { sessionID: string };
  "session.error": { sessionID?: string; error?: string };
  "session.diff": { sessionID: string; diff: FileDiff[] };
  "todo.updated": { sessionID: string; todos: Todo[] };
  "message.updated": { info: Message };
  "message.removed": { sessionID: string; messageID: string };
  "message.part.updated": { part: Part };
  "message.part.delta": {
    sessionID: string;
    messageID: string;
    partID: string;
    field: "text";
    delta: string;
    /** Length of the text before it: a page that has read a later state knows what it holds already. */
    offset: number;
  };
  "message.part.removed": { sessionID: string; messageID: string; partID: string };
  "permission.asked": PermissionRequest;
  "permission.replied": { sessionID: string; requestID: string };
  "question.asked": QuestionRequest;
  "question.replied": { sessionID: string; requestID: string };
  "question.rejected": { sessionID: string; requestID: string };
  "vcs.branch.updated": { branch: string };
  "file.watcher.updated": { file: string; event: "add" | "change" | "unlink" };
  "worktree.ready": { message?: string };
  "worktree.failed": { message?: string };
}

type Payload<Events> = {
  [Type in keyof Events]: { type: Type; properties: Events[Type] };
}[keyof Events];

export type ServerWidePayload = Payload<ServerWideEvents>;
export type FolderPayload = Payload<FolderEvents>;

/** One item of the event stream. */
export type ServerEvent =
  | { directory?: undefined; payload: ServerWidePayload }
  | { directory: string; payload: FolderPayload };
