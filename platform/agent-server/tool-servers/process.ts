import type { CallToolResult, Progress, Tool } from "@modelcontextprotocol/sdk/types.js";
import type { ToolProgram } from "./transport";

export interface ToolCall {
  readonly name: string;
  readonly args: Record<string, unknown>;
  readonly meta?: Record<string, unknown>;
}

/** The program went away, or stayed silent, before it answered: the call may have been executed. */
export class LostCall extends Error {}

/** One running tool server. */
export interface ToolProcess {
  readonly closed: boolean;
  readonly busy: boolean;
  /** Time of its last answer, by the clock that nobody sets. */
  readonly lastUsed: number;
  tools(): Promise<Tool[]>;
  /** `onProgress` hears of it while it takes long. */
  call(call: ToolCall, onProgress?: (progress: Progress) => void): Promise<CallToolResult>;
  /** Whether it answers within this time. */
  answers(within: number): Promise<boolean>;
  /** Ends once its running calls have. */
  retire(): void;
  close(): Promise<void>;
}

/** A long month-end may keep the books busy for minutes. */
const callLimit = 10 * 60_000;
const usualStartLimit = 10_000;
/** Of a list of tools; one without end would hold every turn up. */
const mostPages = 50;

export async function startToolProcess(
  program: ToolProgram,
  /** Gives the start up. */
  signal: AbortSignal,
): Promise<ToolProcess> {
  const [{ Client }, { ProcessTransport }, types] = await Promise.all([
    import("@modelcontextprotocol/sdk/client/index.js"),
    import("./transport"),
    import("@modelcontextprotocol/sdk/types.js"),
  ]);
  const { startLimit = usualStartLimit } = program;
  const client = new Client({ name: "tolvo", version: "1" });
  const transport = new ProcessTransport(program);
  const state = { closed: false, retired: false, running: 0, lastUsed: performance.now() };
  client.onclose = () => {
    state.closed = true;
  };
  const givenUp = AbortSignal.any([signal, AbortSignal.timeout(startLimit)]);
  // What never got to its work has nothing to end in order.
  const discard = () => transport.kill();
  givenUp.addEventListener("abort", discard);
  try {
    await client.connect(transport, { signal: givenUp });
  } catch (error) {
    await client.close();
    throw error;
  } finally {
    givenUp.removeEventListener("abort", discard);
  }

  const { McpError, ErrorCode } = types;
  const isLost = (error: unknown) =>
    !(error instanceof McpError) ||
    error.code === ErrorCode.ConnectionClosed ||
    error.code === ErrorCode.RequestTimeout;
  /** Whoever has just told it what the next call needs makes that call in the same moment. */
  const endWhenIdle = () =>
    setImmediate(() => {
      if (state.running === 0) void client.close();
    });

  return {
    get closed() {
      return state.closed;
    },
    get busy() {
      return state.running > 0;
    },
    get lastUsed() {
      return state.lastUsed;
    },

    async tools() {
      const tools: Tool[] = [];
      let cursor: string | undefined;
      for (let count = 0; count < mostPages; count += 1) {
        const page = await client.request(
          { method: "tools/list", params: { ...(cursor && { cursor }) } },
          types.ListToolsResultSchema,
          { timeout: startLimit },
        );
        tools.push(...page.tools);
        cursor = page.nextCursor;
        if (!cursor) break;
      }
      return tools;
    },

    async call({ name, args, meta }, onprogress) {
      state.running += 1;
      try {
        return await client.request(
          { method: "tools/call", params: { name, arguments: args, ...(meta && { _meta: meta }) } },
          types.CallToolResultSchema,
          { timeout: callLimit, ...(onprogress && { onprogress }) },
        );
      } catch (error) {
        if (isLost(error)) throw new LostCall("The tool server gave no answer");
        throw error;
      } finally {
        state.running -= 1;
        state.lastUsed = performance.now();
        if (state.retired) endWhenIdle();
      }
    },

    async answers(within) {
      if (state.closed) return false;
      return client.ping({ timeout: within }).then(
        () => true,
        () => false,
      );
    },

    retire() {
      state.retired = true;
      endWhenIdle();
    },

    close: () => client.close(),
  };
}
