/*
 * Builds an agent for tests around an in-memory database, a temporary folder and a model that
 * reads its answers from a script file. What the agent and the store publish lands in one list of
 * events, and next waits on that list. A test writes the answers first, then calls ask or run, and
 * looks at messages, tools or sent afterwards. It has to end with close, which also compares what
 * the agent reads with what was stored.
 */
import { deepEqual } from "node:assert/strict";
import {
  existsSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type {
  Config,
  FolderEvents,
  FolderPayload,
  Message,
  Part,
  ServerEvent,
  SessionStatus,
  ToolPart,
} from "../../client/records";
import type { AgentDefinition, AgentHost, ToolServers } from "../../host";
import { createProviders } from "../../providers";
import { ConversationStore } from "../../store/conversations";
import { openDatabase } from "../../store/database";
import { type AgentOperation, createAgent } from "../index";

/** The agent on a folder of its own, with answers written in advance and no server around it. */
export function openAgent() {
  // The temporary folder can lie behind a symbolic link, as on macOS; resolved here, its paths
  // equal those that other code has resolved.
  const root = realpathSync(mkdtempSync(join(tmpdir(), "agent-")));
  const directory = join(root, "société");
  const script = join(root, "script.json");
  const calls = join(root, "calls.jsonl");
  const events: FolderPayload[] = [];
  const listeners = new Set<() => void>();
  // The event is recorded before the listeners are called, because they search the list and are
  // not handed the event. Events without a directory wake them too but are not kept.
  const publish = (event: ServerEvent) => {
    if (event.directory !== undefined) events.push(event.payload);
    for (const listener of listeners) listener();
  };
  const database = openDatabase({ path: ":memory:" });
  const conversations = new ConversationStore(database, publish);
  // Read through functions further down, so that a later configure reaches the agent without
  // opening it again.
  let config: Config = {};
  const agents: AgentDefinition[] = [
    { name: "comptable", mode: "primary", prompt: "Tu tiens les comptes." },
    { name: "lecteur", mode: "subagent", description: "Lit une pièce", prompt: "Tu lis." },
  ];
  const toolServers: ToolServers = {
    tools: async () => [],
    // No tools are offered by default, so a call that arrives here makes itself known by an error.
    call: async (name) => {
      throw new Error(`Unexpected call of ${name}`);
    },
  };
  const host: AgentHost = {
    conversations,
    toolServers,
    config: {
      config: () => config,
      agents: () => agents,
      readable: (folder) => [folder, join(root, "pièces")],
      root: (folder) => folder,
    },
    publish,
    setStatus: (sessionID, status: SessionStatus) =>
      publish({
        directory,
        payload: { type: "session.status", properties: { sessionID, status } },
      }),
  };
  // Of the machine's own environment, PATH alone is passed on.
  const providers = createProviders({
    config: () => config,
    enable: () => {},
    credentials: join(root, "auth.json"),
    env: { PATH: process.env.PATH, OPENAI_API_KEY: "secret", FERROLIN_TEST_PROVIDER: script },
  });
  const agent = createAgent(host, providers);
  const { id: sessionID } = conversations.createSession({ directory });

  /** Waits for the next event of this type; earlier ones don't count. */
  const next = <Type extends keyof FolderEvents>(
    type: Type,
    matches: (properties: FolderEvents[Type]) => boolean = () => true,
  ) => {
    // The position is taken when next is called, not when its promise is awaited. With five events
    // on record, the search begins at index 5, so call it before the action that causes the event.
    const from = events.length;
    return new Promise<FolderEvents[Type]>((resolve) => {
      const look = () => {
        const found = events
          .slice(from)
          .flatMap((event) => (event.type === type ? [event.properties as FolderEvents[Type]] : []))
          .find(matches);
        if (!found) return;
        // A Set may lose an entry while it is being looped over, so a listener can remove itself
        // from within publish.
        listeners.delete(look);
        resolve(found);
      };
      listeners.add(look);
    });
  };

  // A sessionID in the arguments replaces the default one, which lets a test address another
  // session.
  const run = (name: AgentOperation, args: Record<string, unknown> = {}) =>
    agent.operations[name]({ args: { sessionID, ...args }, directory });

  return {
    root,
    directory,
    sessionID,
    agent,
    conversations,
    toolServers,
    events,
    next,
    run,
    configure: (next: Config) => {
      config = next;
    },
    // Replaces the whole script: answers of an earlier call that were not used are gone. The path
    // in calls goes along because sent reads that file.
    answers: (...answers: unknown[]) => writeFileSync(script, JSON.stringify({ answers, calls })),
    script: (content: Record<string, unknown>) => writeFileSync(script, JSON.stringify(content)),
    /** Sends a prompt, and waits for the end of the turn. */
    async ask(text: string, args: Record<string, unknown> = {}) {
      // Listening starts before the prompt is sent, since the turn may become idle before run
      // returns.
      const ended = next(
        "session.status",
        (change) => change.sessionID === sessionID && change.status.type === "idle",
      );
      await run("session.prompt", { parts: [{ type: "text", text }], ...args });
      await ended;
      // Gives callbacks that are already queued at the idle event a chance to run before the test
      // goes on.
      await new Promise(setImmediate);
    },
    messages: (id = sessionID) => conversations.messages(id),
    last(): Message | undefined {
      return conversations.messages(sessionID).at(-1)?.info;
    },
    tools: (id = sessionID): ToolPart[] =>
      conversations
        .messages(id)
        .flatMap(({ parts }) => parts.filter((part: Part) => part.type === "tool")),
    /** What the model was sent, call by call. */
    sent: (): { prompt: { role: string; content: unknown }[]; tools?: string[] }[] =>
      existsSync(calls)
        ? readFileSync(calls, "utf8")
            .trim()
            .split("\n")
            .map((line) => JSON.parse(line))
        : [],
    // The agent stops first, so that it writes nothing during the comparison or after the database
    // is closed.
    async close() {
      await agent.stop();
      // What the agent reads of a conversation is what was stored of it.
      const [read, stored] = [conversations.messages(sessionID), conversations.page(sessionID)];
      // The strict comparison tells an undefined property from an absent one; the trip through
      // JSON drops the undefined ones.
      deepEqual(JSON.parse(JSON.stringify(read)), stored.messages);
      database.close();
      rmSync(root, { recursive: true });
    },
  };
}

export type TestAgent = ReturnType<typeof openAgent>;
