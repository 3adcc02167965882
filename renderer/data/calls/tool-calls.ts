/*
 * Posts accounting tool calls to the agent server and brings what comes back into one answer
 * shape. createToolCalls adds the page's session and change id and hands each call to callTool,
 * which waits while the books open and then loops over attempts. A refusal comes back as a value
 * with status ERROR, whereas a rejected fetch rejects the call; mcpAction folds both into ok:
 * false, and query throws on both.
 */
import { untrack } from "solid-js";
import type {
  ActionName,
  ActionToolName,
  EntityName,
  EntityParams,
  MutationContext,
  ToolAnswer,
  ToolArguments,
  ToolName,
  ToolParams,
  Written,
} from "../../../platform/accounting/calls";
import { noBooksOpen, type ToolRefusal } from "../../../platform/accounting/records/refusals";
import { directoryHeader } from "../../../platform/agent-server/client";
import { waitWhileOpening } from "../../foundation/database/company-database";
import { pause } from "../../foundation/pause";
import type { Platform } from "../../foundation/platform/platform";
import type { Sql } from "../../foundation/sql";
import { isRecord } from "../../foundation/values";
import { changeError, plainReason } from "../plain-reason";
import { answerOrThrow, isMcpError, type McpToolResult, mcpErrorText } from "./answers";
import type { AuthFetcher } from "./auth-fetcher";
import { isDbConnectionError } from "./failures";

/**
 * Counts the first sending too, so by default a request goes out at most three times.
 */
const ATTEMPTS = 3;
/**
 * In milliseconds, multiplied by the number of the attempt that failed: 750 after the first, 1500
 * after the second. The third is final and has no wait.
 */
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
  // Belongs to one request, as callTool makes a recovery for each call; the next call may
  // reconnect again.
  let reconnected = false;
  return async (attempt: number): Promise<void> => {
    if (!reconnected) {
      reconnected = true;
      // A failed reconnection is swallowed so that the next attempt still takes place and decides
      // the outcome.
      await platform.reconnectMCP?.("vor-evovuz", { directory: sdk.directory }).catch(() => {});
    }
    await pause(WAIT_PER_ATTEMPT * attempt);
  };
}

/** Only the user opens again what another window closed: no other attempt is of use. */
export const areBooksClosed = ({ platform }: BooksRoad, reason: string) =>
  untrack(platform.dbReady) === false && reason.includes(noBooksOpen);

interface ToolCall<Name extends ToolName, Action> {
  readonly tool: Name;
  readonly args: ToolArguments<Name, Action>;
  readonly sessionId?: string | null | undefined;
  /** Id under which the page follows up the change itself. */
  readonly change?: string | undefined;
}

/**
 * The order of the spreads matters. An error in the body replaces the HTTP status text, a message
 * in the body replaces the one derived from the error, and status comes last because isMcpError
 * compares with "ERROR" exactly. A body with status "error" and error "Montant faux" thus still
 * counts as a refusal.
 */
function failure(status: number, body: unknown): ToolRefusal {
  const told = { error: `HTTP ${status}`, ...(isRecord(body) ? body : {}) };
  return { message: plainReason(told.error), ...told, status: "ERROR" };
}

/** Calls one accounting tool. Only what surely wasn't carried out is sent again. */
export async function callTool<Name extends ToolName, const Action extends ActionName<Name>>(
  road: BooksRoad,
  { tool, args, sessionId, change }: ToolCall<Name, Action>,
  attempts = ATTEMPTS,
): Promise<McpToolResult<ToolAnswer<Name, Action>>> {
  await waitWhileOpening(road.platform);
  const recover = recovery(road);
  const headers = {
    ...folderHeader(road),
    "Content-Type": "application/json",
    ...(sessionId && { "x-tolvo-session-id": sessionId }),
  };
  // Serialized once, before the loop, so each attempt sends the same arguments under the same
  // change id.
  const body = JSON.stringify({ tool, args, ...(change && { change }) });

  for (let attempt = 1; ; attempt++) {
    const address = `${road.sdk.url}/database/mcp-call`;
    // A rejection here leaves the loop at once: without a response nobody knows whether the change
    // was carried out, and sending it again could apply it twice.
    const response = await road.fetch(address, { method: "POST", headers, body });
    // The HTTP status alone decides here. A refusal that the tool answers with a 2xx status is
    // returned as it is and not sent again.
    if (response.ok) return response.json();
    // A body that isn't JSON becomes undefined, which leaves the reason empty; then only a 401
    // allows another attempt.
    const told: unknown = await response.json().catch(() => undefined);
    const reason = isRecord(told) && told.error ? String(told.error) : "";
    const again = response.status === 401 || isDbConnectionError(reason);
    if (!again || attempt >= attempts || areBooksClosed(road, reason)) {
      return failure(response.status, told);
    }
    await recover(attempt);
  }
}

/**
 * The refusal's fields are optional on failure, because a call that threw has only an error text
 * to give.
 */
type ActionResult<Told> =
  | (Told & { readonly ok: true })
  | (Partial<ToolRefusal> & { readonly ok: false; readonly error: string });

/** As `mcpCall`, with the reason that the history of the books shows. */
type CallAction = <Name extends ActionToolName, const Action extends ActionName<Name>>(
  tool: Name,
  action: Action,
  params: ToolParams<Name, Action>,
  context?: MutationContext,
) => Promise<McpToolResult<ToolAnswer<Name, Action>>>;

type CallEntity = <Entity extends EntityName, const Action extends ActionName<"entity_action">>(
  action: Action,
  entity: Entity,
  params: EntityParams<Entity>[Action],
  context?: MutationContext,
) => Promise<McpToolResult<ToolAnswer<"entity_action", Action>>>;

export interface ToolCalls {
  /** Without a session of its own the call goes out for the one that the page works in. */
  mcpCall<Name extends ToolName, const Action extends ActionName<Name>>(
    tool: Name,
    args: ToolArguments<Name, Action>,
    options?: { readonly sessionId?: string | null },
  ): Promise<McpToolResult<ToolAnswer<Name, Action>>>;
  /** Never rejects: `ok` tells how it went. */
  mcpAction<
    Name extends ActionToolName,
    const Action extends ActionName<Name>,
    Data extends object,
  >(
    tool: Name,
    action: Action,
    params: Written<Data, ToolParams<Name, Action>>,
    context?: MutationContext,
  ): Promise<ActionResult<ToolAnswer<Name, Action>>>;
  callAction: CallAction;
  callEntity: CallEntity;
  /** Rows of a statement; fails when the books refuse it. */
  query<Row extends object>(statement: Sql<Row>): Promise<readonly Row[]>;
}

type RunQuery = (
  tool: "query",
  args: { readonly sql: string },
) => Promise<McpToolResult<{ readonly rows: readonly object[] }>>;

/** The rows are what their statement says: only a test on real books can check that. */
export const queryRows = async <Row extends object>(run: RunQuery, statement: Sql<Row>) =>
  answerOrThrow(await run("query", { sql: statement })).rows as readonly Row[];

/**
 * Gives a call its action and the context shown in the history. Other context fields, such as
 * blocking_ref, pass through unchanged.
 */
const withReason = (action: string, { reason, basis, ...more }: MutationContext = {}): object => ({
  action,
  context: {
    ...more,
    reason: reason ?? `Action ${action} depuis l'application`,
    basis: basis ?? { kind: "ui_click" },
  },
});

export function createToolCalls(
  road: BooksRoad,
  page: { boundSessionId(): string | null; currentChange(): string | undefined },
): ToolCalls {
  const mcpCall: ToolCalls["mcpCall"] = (tool, args, options = {}) => {
    // Tests for the key, not its value: a null or undefined session that is passed explicitly
    // sends none, and only a missing key falls back to the bound one.
    const sessionId = "sessionId" in options ? options.sessionId : page.boundSessionId();
    return callTool(road, { tool, args, sessionId, change: page.currentChange() });
  };
  const callAction: CallAction = (tool, action, params, context) => {
    const args: object = { ...withReason(action, context), params };
    return mcpCall(tool, args as ToolArguments<typeof tool, typeof action>);
  };
  const callEntity: CallEntity = (action, entity, params, context) => {
    const args: object = { ...withReason(action, context), entity, params };
    return mcpCall("entity_action", args as ToolArguments<"entity_action", typeof action>);
  };

  return {
    mcpCall,
    callAction,
    callEntity,
    query: (statement) => queryRows(mcpCall, statement),
    async mcpAction(tool, action, params, context) {
      try {
        const known = params as ToolParams<typeof tool, typeof action>;
        const answer = await callAction(tool, action, known, context);
        return isMcpError(answer)
          ? { ...answer, ok: false, error: mcpErrorText(answer) }
          : { ...answer, ok: true };
      } catch (error) {
        // Reached when something threw rather than refused, such as a rejected fetch or a
        // successful response with unreadable JSON. The error goes through changeError first,
        // since the change may have been carried out.
        return { ok: false, error: plainReason(changeError(error)) };
      }
    },
  };
}
