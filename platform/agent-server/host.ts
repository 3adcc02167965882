import type {
  Agent,
  Config,
  Message,
  Part,
  Question,
  ServerEvent,
  Session,
  SessionStatus,
  Todo,
} from "./client/records";

/** What the running agent needs of the server around it. */
export interface AgentHost {
  readonly conversations: Conversations;
  readonly toolServers: ToolServers;
  readonly config: ConfigSource;
  /** Sent to every open stream after the change that it tells of is stored. */
  publish(event: ServerEvent): void;
  setStatus(sessionID: string, status: SessionStatus): void;
}

/** Stored conversations. Every write is durable, and told to the pages, when the call returns. */
export interface Conversations {
  /** Stores all that the work writes, or nothing of it; pages hear of it afterwards. */
  together<Result>(work: () => Result): Result;
  session(id: string): Session | undefined;
  createSession(input: {
    directory: string;
    parentID?: string;
    title?: string;
    metadata?: Record<string, unknown>;
  }): Session;
  updateSession(
    id: string,
    change: Partial<Pick<Session, "title" | "revert" | "summary">>,
  ): Session;
  /** All messages in conversation order, the oldest first. */
  messages(sessionID: string): { info: Message; parts: Part[] }[];
  /** An id above every earlier one of the session. */
  nextMessageID(sessionID: string): string;
  nextPartID(sessionID: string): string;
  saveMessage(message: Message): void;
  savePart(part: Part): void;
  /**
   * Streams text to the pages and stores it at the latest a second later. `part` is the part with
   * its whole text so far, the new text included.
   */
  appendText(part: Part, delta: string): void;
  removeMessage(sessionID: string, messageID: string): void;
  removePart(part: Part): void;
  saveTodos(sessionID: string, todos: Todo[]): void;
}

/** A tool of a tool server, as the model may see it. */
export interface OfferedTool {
  /** Bare for the accounting tools, `mcp-SERVER_TOOL` for the others. */
  readonly name: string;
  readonly description: string;
  readonly inputSchema: Record<string, unknown>;
}

export type ToolOutcome =
  | {
      readonly state: "completed";
      /** Text for the part and for the model. */
      readonly output: string;
      readonly title?: string;
      readonly metadata: Record<string, unknown>;
    }
  | {
      readonly state: "error";
      /** Text for the part. */
      readonly error: string;
      /** The whole answer, for the model. */
      readonly output: string;
      readonly metadata: Record<string, unknown>;
    };

export interface ToolServers {
  tools(directory: string): Promise<OfferedTool[]>;
  call(
    name: string,
    args: Record<string, unknown>,
    scope: {
      directory: string;
      sessionID: string;
      signal: AbortSignal;
      /** Puts a question to the user; without an answer when they put it aside. */
      ask(question: Question): Promise<string | undefined>;
      /** What the user has written in the conversation himself. */
      said(): string;
    },
  ): Promise<ToolOutcome>;
}

/** An agent as its file describes it. */
export interface AgentDefinition extends Agent {
  readonly prompt: string;
  /** The only tools that it gets, whole or as `tool:ACTION`; all when absent. */
  readonly tools?: readonly string[];
}

export interface ConfigSource {
  config(): Config;
  agents(): AgentDefinition[];
  /** Folder that the agent may work in, and folders that it may read besides. */
  readable(directory: string): string[];
  /** The company's own folder, for a workspace of it. */
  root(directory: string): string;
}
