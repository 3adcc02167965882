import { directoryHeader } from "../../../platform/agent-server/client";
import { waitForDesktopDbReady } from "../../foundation/database/company-database";
import { pause } from "../../foundation/pause";
import type { Platform } from "../../foundation/platform/platform";
import { type Fields, isRecord } from "../../foundation/values";
import type { McpToolResult } from "./answers";
import { type MutationContext, mcpActionArgs } from "./arguments";
import type { AuthFetcher } from "./auth-fetcher";
import { isDbConnectionError } from "./failures";

const ATTEMPTS = 3;
const WAIT_PER_ATTEMPT = 750;

/** The way to a folder's books. */
export interface BooksRoad {
  readonly fetch: AuthFetcher;
  readonly platform: Pick<Platform, "dbReady" | "reconnectMCP">;
  readonly sdk: { readonly directory: string; readonly url: string };
}

export const folderHeader = ({ sdk }: BooksRoad) => ({
  "x-ferrolin-directory": directoryHeader(sdk.directory),
});

/** Prepares another attempt of one request: the tool server is connected anew once, then it waits. */
export function recovery({ platform, sdk }: BooksRoad) {
  let reconnected = false;
  return async (attempt: number): Promise<void> => {
    if (!reconnected) {
      reconnected = true;
      await platform.reconnectMCP?.("vor-evovuz", { directory: sdk.directory }).catch(() => {});
    }
    await pause(WAIT_PER_ATTEMPT * attempt);
  };
}

interface ToolCall {
  readonly tool: string;
  readonly args?: Fields;
  readonly sessionId?: string | null;
  /** Id under which the page follows up the change itself. */
  readonly change?: string;
}

const failure = (status: number, body: unknown): McpToolResult =>
  isRecord(body) ? { status: "ERROR", ...body } : { status: "ERROR", error: `HTTP ${status}` };

/** Calls one accounting tool. Only what surely wasn't carried out is sent again. */
export async function callTool(
  road: BooksRoad,
  { tool, args = {}, sessionId, change }: ToolCall,
  attempts = ATTEMPTS,
): Promise<McpToolResult> {
  await waitForDesktopDbReady(road.platform);
  const recover = recovery(road);
  const headers = {
    ...folderHeader(road),
    "Content-Type": "application/json",
    ...(sessionId && { "x-tolvo-session-id": sessionId }),
  };
  const body = JSON.stringify({ tool, args, ...(change && { change }) });

  for (let attempt = 1; ; attempt++) {
    const address = `${road.sdk.url}/database/mcp-call`;
    const response = await road.fetch(address, { method: "POST", headers, body });
    if (response.ok) return response.json();
    const told: unknown = await response.json().catch(() => undefined);
    const reason = isRecord(told) && told.error ? String(told.error) : "";
    const again = response.status === 401 || isDbConnectionError(reason);
    if (!again || attempt >= attempts) return failure(response.status, told);
    await recover(attempt);
  }
}

type ActionResult = { readonly ok: boolean; readonly error?: unknown } & Fields;

export interface ToolCalls {
  /** Without a session of its own the call goes out for the one that the page works in. */
  mcpCall(
    tool: string,
    args?: Fields,
    options?: { readonly sessionId?: string | null },
  ): Promise<McpToolResult>;
  /** Never rejects: `ok` tells how it went. */
  mcpAction(
    tool: string,
    action: string,
    params?: Fields,
    context?: MutationContext,
  ): Promise<ActionResult>;
}

export function createToolCalls(
  road: BooksRoad,
  page: { boundSessionId(): string | null; currentChange(): string | undefined },
): ToolCalls {
  const mcpCall: ToolCalls["mcpCall"] = (tool, args, options = {}) => {
    const sessionId = "sessionId" in options ? options.sessionId : page.boundSessionId();
    const change = page.currentChange();
    return callTool(road, { tool, args, sessionId, ...(change && { change }) });
  };

  return {
    mcpCall,
    async mcpAction(tool, action, params, context) {
      try {
        const answer = await mcpCall(tool, mcpActionArgs(action, params, context));
        const refused = answer.status === "ERROR" || answer.status === "error";
        return refused ? { ok: false, error: "Échec", ...answer } : { ok: true, ...answer };
      } catch (error) {
        return { ok: false, error: String(error) };
      }
    },
  };
}
