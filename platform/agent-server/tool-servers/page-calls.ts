/*
 * Answers pages' calls of accounting tools with an HTTP status and body. Each call runs as the
 * user's, and its answer becomes 200, 503 or 500 depending on whether it was delivered and may be
 * repeated. Routes add a step that turns a refusal, otherwise sent with status 200, into an error
 * status.
 */
import { noBooksOpen, unknownOutcome } from "../../accounting/records/refusals";
import { isRecord } from "../../unknown";
import type { Accounting, AccountingAnswer, AccountingCall } from "./accounting";
import { isRefusal } from "./answer";

/** What a page gets over HTTP. */
interface Reply {
  readonly status: number;
  readonly body: unknown;
}

/**
 * Calls of these may be repeated after the connection was lost, since running them twice does no
 * harm.
 */
const readers = new Set([
  "query",
  "view",
  "workflow_status",
  "work_contexts",
  "get_annotation_schema",
]);

/**
 * Pages send a call again when its answer has one of the English texts below. They stand only where
 * surely nothing was executed.
 */
export async function answerPage(
  accounting: Accounting,
  call: Omit<AccountingCall, "actor">,
): Promise<Reply> {
  const answer = await accounting.call({ ...call, actor: "USER" });
  return answer.kind === "answered" ? answered(answer.record) : undelivered(answer.kind, call);
}

/** For routes whose tools are not offered otherwise: a refusal is no data. */
export async function answerRoute(
  accounting: Accounting,
  call: Omit<AccountingCall, "actor">,
): Promise<Reply> {
  const reply = await answerPage(accounting, call);
  // A 503 passes unchanged, so that its text still makes the page send the call again.
  if (reply.status !== 200 || !isRecord(reply.body) || !isRefusal(reply.body)) return reply;
  const { code, message, error } = reply.body;
  const status = code === "not_found" ? 404 : code === "bad_request" ? 400 : 500;
  return { status, body: { error: message ?? error } };
}

function answered(record: Record<string, unknown>): Reply {
  const { written } = record;
  if (Buffer.isBuffer(written)) return { status: 200, body: written };
  // A refusal also goes out as 200: the page reads it from the record.
  if (record.retryable !== true) return { status: 200, body: record };
  return unavailable(`could not connect: ${record.message ?? record.error}`);
}

function undelivered(
  kind: Exclude<AccountingAnswer["kind"], "answered">,
  { tool, args }: Omit<AccountingCall, "actor">,
): Reply {
  if (kind === "unavailable") {
    return unavailable("vor-evovuz not connected: le serveur comptable ne démarre pas.");
  }
  if (kind === "no address") {
    return unavailable(`db_dsn missing: ${noBooksOpen}`);
  }
  // A lost call may have been carried out. Unless it only reads, it gets 500 and a code, without a
  // text that would have it sent twice.
  if (readers.has(tool) || args.read_only === true) return unavailable("transport closed");
  return { status: 500, body: { error: unknownOutcome, code: "unknown_outcome" } };
}

function unavailable(error: string): Reply {
  return { status: 503, body: { error } };
}
