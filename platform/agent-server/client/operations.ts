/*
 * Lists the server's operations once, as a table that gives the client both its run-time names and
 * its compile-time types. `createFerrolinClient` walks the keys, splits each at its dots into
 * nested groups and posts the arguments as JSON to `/api/` plus the name, except for
 * `global.health`, which has a path of its own. The argument and answer types are read back from
 * the table through `ArgsOf` and `AnswerOf`. Nothing checks an answer against its type at run
 * time, so an entry has to agree with what the server sends.
 */
import type {
  Agent,
  AuthMethod,
  Config,
  FileContents,
  FileDiff,
  FileEntry,
  McpStatus,
  Message,
  ModelRef,
  Part,
  PathInfo,
  PermissionRequest,
  Project,
  PromptPart,
  Provider,
  QuestionRequest,
  Session,
  SessionChange,
  SessionStatus,
  Todo,
} from "./records";

/** The types of one operation; at run time only its name counts. */
interface Signature<Args, Answer> {
  /**
   * Both fields are optional so that an empty object satisfies the type; they carry `Args` and
   * `Answer` for inference and hold no value.
   */
  readonly args?: Args;
  readonly answer?: Answer;
}

/**
 * A function rather than a constant, because each entry has to name its own two types; the object
 * it returns is always empty.
 */
function operation<Args, Answer>(): Signature<Args, Answer> {
  return {};
}

/**
 * With no required key, it lets `Call` make the whole argument object optional, so
 * `client.path.get()` compiles. Arguments whose keys are all optional, as in `session.list`, get
 * the same treatment.
 */
type Nothing = Record<never, never>;

/**
 * The required keys here make the argument object itself mandatory for both prompt operations. A
 * `directory` given beside them is taken out by the caller and sent as a header, so an operation
 * that needs a folder in its body has to nest it, as `worktree.remove` does.
 */
interface PromptArgs {
  sessionID: string;
  agent: string;
  model: ModelRef;
  variant?: string;
  parts: PromptPart[];
}

/**
 * Intersected with further arguments it stays flat: `SessionID & { messageID: string }` is sent as
 * one object with two keys.
 */
interface SessionID {
  sessionID: string;
}

/** Every call of the client library. `directory` may be added to the arguments of each. */
export const operations = {
  "global.health": operation<Nothing, { healthy: true; version: string }>(),
  "global.config.get": operation<Nothing, Config>(),
  "global.config.update": operation<{ config: Config }, null>(),
  "global.dispose": operation<Nothing, null>(),
  "path.get": operation<Nothing, PathInfo>(),
  "project.list": operation<Nothing, Project[]>(),
  "project.current": operation<Nothing, Project>(),
  "project.update": operation<
    { projectID: string; name?: string; icon?: { color?: string } },
    Project
  >(),
  "project.initGit": operation<Nothing, Project>(),
  "config.get": operation<Nothing, Config>(),
  "app.agents": operation<Nothing, Agent[]>(),
  "command.list": operation<Nothing, { name: string; description?: string }[]>(),
  "vcs.get": operation<Nothing, { branch: string } | null>(),
  "instance.dispose": operation<Nothing, null>(),

  "provider.list": operation<
    Nothing,
    { all: Provider[]; connected: string[]; default: Record<string, string> }
  >(),
  "provider.auth": operation<Nothing, Record<string, AuthMethod[]>>(),
  "provider.oauth.authorize": operation<
    { providerID: string; method: number; inputs?: Record<string, string> },
    { url: string; method: "code" | "auto"; instructions: string }
  >(),
  "provider.oauth.callback": operation<
    { providerID: string; method: number; code?: string },
    null
  >(),
  "auth.set": operation<{ providerID: string; auth: { type: "api"; key: string } }, null>(),
  "auth.remove": operation<{ providerID: string }, null>(),

  "session.list": operation<{ roots?: boolean; archived?: boolean; limit?: number }, Session[]>(),
  "session.get": operation<SessionID, Session>(),
  "session.status": operation<Nothing, Record<string, SessionStatus>>(),
  "session.create": operation<
    {
      model?: { id: string; providerID: string; variant?: string };
      metadata?: Record<string, unknown>;
    },
    Session
  >(),
  "session.update": operation<
    SessionID & {
      /**
       * A key left undefined is dropped by JSON.stringify, so it reaches the server as absent;
       * emptying a value takes an explicit one.
       */
      title?: string;
      metadata?: Record<string, unknown>;
      /** 0 brings the session back. */
      time?: { archived: number };
    },
    Session
  >(),
  "session.delete": operation<SessionID, true>(),
  "session.messages": operation<
    SessionID & { limit?: number; before?: string },
    { info: Message; parts: Part[] }[]
  >(),
  "session.diff": operation<SessionID, FileDiff[]>(),
  "session.changes": operation<SessionID, SessionChange[]>(),
  "session.todo": operation<SessionID, Todo[]>(),
  "session.promptAsync": operation<PromptArgs & { messageID?: string }, null>(),
  "session.prompt": operation<PromptArgs, null>(),
  "session.shell": operation<
    SessionID & { agent: string; model: ModelRef; command: string },
    null
  >(),
  "session.abort": operation<SessionID, null>(),
  "session.revert": operation<SessionID & { messageID: string }, Session>(),
  "session.unrevert": operation<SessionID, Session>(),
  "session.summarize": operation<SessionID & ModelRef, null>(),
  "session.fork": operation<SessionID & { messageID: string }, Session>(),

  "permission.list": operation<Nothing, PermissionRequest[]>(),
  "permission.respond": operation<
    SessionID & { permissionID: string; response: "once" | "always" | "reject" },
    null
  >(),
  "question.list": operation<Nothing, QuestionRequest[]>(),
  "question.reply": operation<{ requestID: string; answers: string[][] }, null>(),
  "question.reject": operation<{ requestID: string }, null>(),

  "mcp.status": operation<Nothing, Record<string, McpStatus>>(),
  "mcp.connect": operation<{ name: string }, null>(),
  "mcp.disconnect": operation<{ name: string }, null>(),
  "mcp.auth.authenticate": operation<{ name: string }, null>(),

  "file.read": operation<{ path: string }, FileContents>(),
  "file.list": operation<{ path: string }, FileEntry[]>(),
  /** What the folder would bring into its company's, were they merged. */
  "file.status": operation<Nothing, Pick<FileDiff, "file" | "status">[]>(),
  "find.files": operation<{ query: string; dirs?: "true" | "false" }, string[]>(),
  "worktree.list": operation<Nothing, string[]>(),
  "worktree.create": operation<Nothing, { directory: string; branch: string }>(),
  "worktree.remove": operation<{ worktreeRemoveInput: { directory: string } }, true>(),
  "worktree.reset": operation<{ worktreeResetInput: { directory: string } }, true>(),
} as const;

/**
 * A union of the literal names, which the client's `Group` type splits at the dots. It depends on
 * the table having no wider annotation: as a `Record<string, …>` its keys would be plain `string`
 * and the nested methods would lose their types.
 */
export type OperationName = keyof typeof operations;

type Signatures = typeof operations;
/**
 * Reading an optional field adds undefined to its type, and Exclude takes it off again:
 * `ArgsOf<"session.get">` is `SessionID`, not `SessionID | undefined`.
 */
export type ArgsOf<Name extends OperationName> = Exclude<Signatures[Name]["args"], undefined>;
/**
 * Null survives the Exclude, so `AnswerOf<"vcs.get">` is still `{ branch: string } | null` and
 * callers have to handle both.
 */
export type AnswerOf<Name extends OperationName> = Exclude<Signatures[Name]["answer"], undefined>;
