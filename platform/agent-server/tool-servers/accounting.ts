import { EventEmitter, once } from "node:events";
import { setTimeout as wait } from "node:timers/promises";
import type { Progress } from "@modelcontextprotocol/sdk/types.js";
import type { FolderWatcher } from "../folder-watcher";
import type { ConversationStore } from "../store/conversations";
import { folderKey } from "../store/projects";
import { isRefusal, refusal, type ToolRecord, toRecord } from "./answer";
import type { BookChanges } from "./book-changes";
import { accountingServer, type ToolServerPool } from "./pool";
import { LostCall, type ToolCall, type ToolProcess } from "./process";
import { storedScope, withScope } from "./stored-scope";

const addressLimit = 3000;
/** A database that is open and yet doesn't answer is asked again so soon. */
const pause = 1000;

export interface AccountingCall {
  readonly directory: string;
  readonly sessionID: string | undefined;
  readonly actor: "USER" | "LLM";
  readonly tool: string;
  readonly args: Record<string, unknown>;
  /** The user was asked about this very call, and wants it. */
  readonly isAgreed?: boolean;
  /** What the user has written in the conversation himself. */
  readonly said?: string;
  /** What the caller calls the change, to know its news again. */
  readonly change?: string;
}

export type AccountingAnswer =
  { kind: "answered"; record: ToolRecord } | { kind: "unavailable" | "no address" | "lost" };

/** What a process was told last, and whether it took it. */
interface Told {
  readonly args: Record<string, unknown>;
  readonly done: Promise<boolean>;
}

/**
 * Calls of the accounting tool server. Its processes come and go: before it gets a call, each is told
 * the folder's database and the session's scope, as they are now.
 */
export class Accounting {
  /** With passwords in them: never written down. */
  private readonly addresses = new Map<string, string>();
  /** Named after the folder whose books may be open again. */
  private readonly openings = new EventEmitter().setMaxListeners(0);
  /** Of calls without a session, and of sessions without a record. */
  private readonly scopes = new Map<string, Record<string, unknown>>();
  private readonly told = new WeakMap<ToolProcess, Map<string, Told>>();

  constructor(
    private readonly pool: ToolServerPool,
    private readonly changes: BookChanges,
    private readonly conversations: Pick<ConversationStore, "session" | "arrangeSession">,
    private readonly folders: FolderWatcher | undefined,
    /** The company's own folder: a workspace has no books of its own. */
    private readonly root: (directory: string) => string,
  ) {}

  async connect(folder: string): Promise<void> {
    const directory = this.root(folder);
    const process = await this.pool.slot(directory, accountingServer).connect();
    this.told.get(process)?.delete("address");
    // A database that doesn't answer yet must not hold the page up.
    await Promise.race([
      this.tellAddress(process, directory),
      wait(addressLimit, undefined, { ref: false }),
    ]);
  }

  async call(asked: AccountingCall): Promise<AccountingAnswer> {
    const { directory: workspace, sessionID, tool, args } = asked;
    const directory = this.root(workspace);
    const call = { ...asked, directory, ...(workspace !== directory && { workspace }) };
    const folder = folderKey(directory);
    const setsAddress = tool === "set_database";
    if (!setsAddress && !this.addresses.has(folder)) return { kind: "no address" };

    let process: ToolProcess;
    try {
      process = await this.pool.slot(directory, accountingServer).running();
    } catch {
      return { kind: "unavailable" };
    }
    this.folders?.watch(workspace);
    if (!setsAddress) {
      await this.tellAddress(process, directory);
      if (tool !== "set_work_context") await this.tellScope(process, call);
    }

    const progress = this.changes.followProgress(tool);
    const answer = await send(process, call, progress.tell).finally(progress.end);
    const done = answer.kind === "answered" && !isRefusal(answer.record);
    if (setsAddress) {
      if (done && typeof args.dsn === "string") this.addresses.set(folder, args.dsn);
      else this.addresses.delete(folder);
      this.remember(process, "address", args, done);
      if (this.isOpen(directory)) this.openings.emit(folder);
    }
    if (done && tool === "set_work_context") {
      const key = scopeKey(directory, sessionID);
      this.scopes.set(key, args);
      if (sessionID) this.keepScope(sessionID, answer.record);
      this.remember(process, key, this.scope(directory, sessionID) ?? args, true);
    }
    if (done) this.changes.follow(workspace, tool, answer.record, call.change);
    // A page looks after its own calls; nobody else would tell it of the agent's.
    else if (call.actor === "LLM" && isOutcomeUnknown(answer)) this.changes.tellChanged(tool);
    return answer;
  }

  /** Whether the folder's company is the one that the user works on. */
  isOpen(directory: string): boolean {
    return Boolean(this.addresses.get(folderKey(this.root(directory))));
  }

  /** Returns when it may be worth while to repeat a call that found no database. */
  async reopened(directory: string, signal: AbortSignal): Promise<void> {
    const end = this.isOpen(directory)
      ? AbortSignal.any([signal, AbortSignal.timeout(pause)])
      : signal;
    await once(this.openings, folderKey(this.root(directory)), { signal: end }).catch(() => {});
    signal.throwIfAborted();
  }

  /** Nobody is going to open the folder's books: whoever waits for them hears it. */
  giveUp(directory: string): void {
    this.openings.emit(folderKey(this.root(directory)));
  }

  private async tellAddress(process: ToolProcess, directory: string): Promise<void> {
    const dsn = this.addresses.get(folderKey(directory));
    if (dsn) await this.tell(process, "address", { name: "set_database", args: { dsn } });
  }

  private async tellScope(process: ToolProcess, { directory, sessionID }: AccountingCall) {
    const args = this.scope(directory, sessionID);
    if (!args) return;
    await this.tell(process, scopeKey(directory, sessionID), {
      name: "set_work_context",
      args,
      ...(sessionID && { meta: { "tolvo/session": sessionID } }),
    });
  }

  /** Also pages learn of the agent's choice from the session's record, whenever they show it. */
  private keepScope(sessionID: string, answer: ToolRecord): void {
    const session = this.conversations.session(sessionID);
    const metadata = session && withScope(session, answer);
    if (!metadata || same(storedScope(session), storedScope({ metadata }))) return;
    this.conversations.arrangeSession(sessionID, { metadata });
  }

  /** What is stored with the session, else with its parent, else what was chosen without a record. */
  private scope(
    directory: string,
    sessionID: string | undefined,
  ): Record<string, unknown> | undefined {
    const session = sessionID === undefined ? undefined : this.conversations.session(sessionID);
    return (
      storedScope(session) ??
      (session?.parentID
        ? this.scope(directory, session.parentID)
        : this.scopes.get(scopeKey(directory, sessionID)))
    );
  }

  /** Once, until it is something else; again when it was refused, as while the database starts. */
  private async tell(process: ToolProcess, key: string, call: ToolCall): Promise<void> {
    const known = this.toldTo(process);
    const last = known.get(key);
    const telling =
      last && same(last.args, call.args)
        ? last
        : {
            args: call.args,
            done: process.call(call).then(
              (result) => !isRefusal(toRecord(result)),
              () => false,
            ),
          };
    known.set(key, telling);
    if (!(await telling.done) && known.get(key) === telling) known.delete(key);
  }

  private remember(process: ToolProcess, key: string, args: Told["args"], done: boolean): void {
    if (done) this.toldTo(process).set(key, { args, done: Promise.resolve(true) });
    else this.toldTo(process).delete(key);
  }

  private toldTo(process: ToolProcess): Map<string, Told> {
    const known = this.told.get(process) ?? new Map();
    this.told.set(process, known);
    return known;
  }
}

async function send(
  process: ToolProcess,
  call: AccountingCall & { readonly workspace?: string },
  onProgress: (progress: Progress) => void,
): Promise<AccountingAnswer> {
  const { tool: name, args, sessionID, actor, isAgreed, said, workspace } = call;
  const meta = {
    "tolvo/actor": actor,
    ...(isAgreed && { "tolvo/agreed": true }),
    ...(said && { "tolvo/said": said }),
    ...(sessionID && { "tolvo/session": sessionID }),
    ...(workspace && { "tolvo/folder": workspace }),
  };
  try {
    return {
      kind: "answered",
      record: toRecord(await process.call({ name, args, meta }, onProgress)),
    };
  } catch (error) {
    if (error instanceof LostCall) return { kind: "lost" };
    // The server refused the call as such, an unknown tool for instance.
    return {
      kind: "answered",
      record: refusal(error instanceof Error ? error.message : "L’action a été refusée."),
    };
  }
}

/** Whether it may have been carried out all the same. */
function isOutcomeUnknown(answer: AccountingAnswer): boolean {
  return (
    answer.kind === "lost" ||
    (answer.kind === "answered" && answer.record.code === "unknown_outcome")
  );
}

function same(left: Told["args"] | undefined, right: Told["args"] | undefined): boolean {
  return JSON.stringify(left) === JSON.stringify(right);
}

function scopeKey(directory: string, sessionID: string | undefined): string {
  return `scope ${sessionID ?? folderKey(directory)}`;
}
