import { createFerrolinClient, directoryHeader } from "../../platform/agent-server/client";
import { log } from "../logs/logger";
import { basicAuthorization } from "./health";

const toolServer = "vor-evovuz";
const timeLimit = 5_000;
/** An agent at work gets a while to end its action. */
const removalLimit = 15_000;

/** What the main process itself asks of the agent server; a failure is noted and holds up nobody. */
export interface AgentServerRequests {
  /** Pages and tool servers take over what changed in the server's surroundings. */
  renew(): Promise<void>;
  /** Connects a company's folder to its database. */
  openBooks(directory: string, dsn: string): Promise<void>;
  /** A company that was left keeps its tool server for a while: whoever returns waits for the database alone. */
  leaveBooks(directory: string): Promise<void>;
  /** Ends the tool server of a company whose database is closed. */
  closeBooks(directory: string): Promise<void>;
  /** Ends and removes the conversations about a company that was deleted. */
  forgetConversations(directory: string): Promise<void>;
}

export function agentServerRequests(url: string, password: string): AgentServerRequests {
  const headers = { authorization: basicAuthorization(password) };
  const client = createFerrolinClient({ baseUrl: url, headers, throwOnError: true });
  const ask = async (
    what: string,
    request: (signal: AbortSignal) => Promise<unknown>,
    limit = timeLimit,
  ) => {
    try {
      await request(AbortSignal.timeout(limit));
    } catch (error) {
      log.warn(`agent server: ${what} failed`, { error });
    }
  };
  const setDatabase = async (directory: string, dsn: string, signal: AbortSignal) => {
    const response = await fetch(new URL("/database/mcp-call", url), {
      method: "POST",
      headers: {
        ...headers,
        "content-type": "application/json",
        "x-ferrolin-directory": directoryHeader(directory),
      },
      body: JSON.stringify({ tool: "set_database", args: { dsn } }),
      signal,
    });
    await response.body?.cancel();
    if (!response.ok) throw new Error(`The agent server answered ${response.status}`);
  };
  return {
    renew: () => ask("renewal", (signal) => client.global.dispose({}, { signal })),
    openBooks: (directory, dsn) =>
      ask("opening of books", (signal) => setDatabase(directory, dsn, signal)),
    leaveBooks: (directory) =>
      ask("leaving of books", (signal) => setDatabase(directory, "", signal)),
    closeBooks: (directory) =>
      ask("closing of books", (signal) =>
        client.mcp.disconnect({ name: toolServer, directory }, { signal }),
      ),
    forgetConversations: (directory) =>
      ask("removal of conversations", async (signal) => {
        // Theirs are among the company's afterwards.
        const { data: workspaces } = await client.worktree.list({ directory }, { signal });
        for (const workspace of workspaces) {
          const worktreeRemoveInput = { directory: workspace };
          const remove = (signal: AbortSignal) =>
            client.worktree.remove({ directory, worktreeRemoveInput }, { signal });
          await ask("removal of a workspace", remove, removalLimit);
        }
        const [shown, archived] = await Promise.all([
          client.session.list({ directory, roots: true }, { signal }),
          client.session.list({ directory, roots: true, archived: true }, { signal }),
        ]);
        for (const { id: sessionID } of [...shown.data, ...archived.data]) {
          const remove = (signal: AbortSignal) => client.session.delete({ sessionID }, { signal });
          await ask("removal of a conversation", remove, removalLimit);
        }
      }),
  };
}
