import { noBooksOpen, unknownOutcome } from "../../accounting/records/refusals";
import type { OfferedTool, ToolOutcome, ToolServers } from "../host";
import type { Accounting, AccountingAnswer, AccountingCall } from "./accounting";
import { refusal, textOf, toOutcome } from "./answer";
import { accountingServer, type ToolServerPool } from "./pool";
import {
  isAgreed,
  printedQuestion,
  refusedStatement,
  wantedChanges,
  whatIsKept,
} from "./printed-changes";
import { LostCall } from "./process";

interface Origin {
  readonly server: string;
  readonly tool: string;
}

type CallScope = Parameters<ToolServers["call"]>[2];

/** An open database that died is back within seconds, or not at all. */
const mostTries = 30;

/** It was imported before anybody could ask, and would wait among the pieces to be read. */
const removalOf = (id: string) =>
  ({
    actor: "USER",
    tool: "entity_action",
    args: {
      action: "DELETE",
      entity: "document",
      params: { id },
      context: { reason: "Relevé d’un compte qui n’est pas celui de la société" },
    },
  }) as const;

/** The tool servers as the model sees them. */
export class AgentTools implements ToolServers {
  private readonly origins = new Map<string, Origin>();
  /** By folder, the end of the last question about what the company's invoices print. */
  private readonly asked = new Map<string, Promise<unknown>>();

  constructor(
    private readonly pool: ToolServerPool,
    private readonly accounting: Accounting,
    /** Told when a call waits for the books of its folder, and when it no longer does. */
    private readonly onWait: (sessionID: string, directory: string | undefined) => void,
  ) {}

  async tools(directory: string): Promise<OfferedTool[]> {
    const offered = await Promise.all(
      this.pool.names().map((server) => this.offered(directory, server)),
    );
    return offered.flat();
  }

  async call(name: string, args: Record<string, unknown>, scope: CallScope): Promise<ToolOutcome> {
    const { directory, sessionID } = scope;
    const origin = this.origins.get(name);
    if (!origin) return toOutcome(refusal(`L’outil « ${name} » n’existe pas.`));
    if (origin.server !== accountingServer) return this.callOther(origin, args, directory);
    const call = { directory, sessionID, actor: "LLM", tool: origin.tool, args } as const;
    const answer = await this.whenAgreed(call, scope).finally(() =>
      this.onWait(sessionID, undefined),
    );
    if (answer.kind === "answered") return toOutcome(answer.record);
    const reasons = {
      unavailable: "Le serveur comptable ne démarre pas.",
      "no address": noBooksOpen,
      lost: unknownOutcome,
    };
    return toOutcome(refusal(reasons[answer.kind]));
  }

  /** Readers of several statements of a new account would all ask the same: one does, the others try again. */
  private async whenAgreed(
    call: AccountingCall & { sessionID: string },
    { signal, ask, said }: CallScope,
  ): Promise<AccountingAnswer> {
    const first = await this.whenOpen(call, signal);
    if (wantedChanges(first).length === 0) return first;
    const before = this.asked.get(call.directory) ?? Promise.resolve();
    const turn = before.then(async (): Promise<AccountingAnswer> => {
      const answer = await this.whenOpen({ ...call, said: said() }, signal);
      const wanted = wantedChanges(answer);
      if (wanted.length === 0) return answer;
      const read = refusedStatement(wanted, call.args);
      const isReading = read !== undefined;
      let choice = await ask(printedQuestion(wanted, { isReading }));
      while (choice === "") {
        choice = await ask(printedQuestion(wanted, { isReading, isAgain: true }));
      }
      if (isAgreed(wanted, choice)) return this.whenOpen({ ...call, isAgreed: true }, signal);
      const statement = choice ? read : undefined;
      if (statement) await this.whenOpen({ ...call, ...removalOf(statement) }, signal);
      return { kind: "answered", record: refusal(whatIsKept(choice, statement)) };
    });
    this.asked.set(
      call.directory,
      turn.catch(() => {}),
    );
    return turn;
  }

  /** The user may have turned to another company: the work goes on when they come back. */
  private async whenOpen(
    call: AccountingCall & { sessionID: string },
    signal: AbortSignal,
  ): Promise<AccountingAnswer> {
    const { directory, sessionID } = call;
    for (let tries = 1; ; tries += 1) {
      const answer = await this.accounting.call(call);
      const isOpen = this.accounting.isOpen(directory);
      const isOff = !this.pool.slot(directory, accountingServer).isEnabled;
      if (!isWithoutBooks(answer) || isOff || (isOpen && tries >= mostTries)) return answer;
      if (!isOpen) this.onWait(sessionID, directory);
      await this.accounting.reopened(directory, signal);
    }
  }

  /** A server that is off or doesn't start offers nothing; the others still do. */
  private async offered(directory: string, server: string): Promise<OfferedTool[]> {
    try {
      const slot = this.pool.slot(directory, server);
      if (!slot.isEnabled) return [];
      const tools = await (await slot.running()).tools();
      return tools
        .filter(({ name }) => server !== accountingServer || isForModels(name))
        .map(({ name: tool, description = "", inputSchema }) => {
          const name = server === accountingServer ? tool : otherName(server, tool);
          this.origins.set(name, { server, tool });
          return { name, description, inputSchema };
        });
    } catch {
      return [];
    }
  }

  private async callOther(
    { server, tool }: Origin,
    args: Record<string, unknown>,
    directory: string,
  ): Promise<ToolOutcome> {
    try {
      const process = await this.pool.slot(directory, server).running();
      const result = await process.call({ name: tool, args });
      const output = textOf(result) || JSON.stringify(result.structuredContent ?? {});
      return result.isError
        ? { state: "error", error: output, output, metadata: {} }
        : { state: "completed", output, metadata: {} };
    } catch (error) {
      return toOutcome(
        refusal(error instanceof LostCall ? unknownOutcome : `Le serveur « ${server} » a refusé.`),
      );
    }
  }
}

/** Nothing was done, since no database answered. */
function isWithoutBooks(answer: AccountingAnswer): boolean {
  return (
    answer.kind === "no address" || (answer.kind === "answered" && answer.record.retryable === true)
  );
}

/** The others serve pages, which alone can draw a report as a PDF. */
function isForModels(name: string): boolean {
  return !/^(set_database|database_.*|report_export_pdf)$/.test(name);
}

/** Providers take letters, digits, "_" and "-" in names, 64 in all. */
function otherName(server: string, tool: string): string {
  const plain = (text: string) => text.replace(/[^\w-]/g, "-");
  return `mcp-${plain(server).replaceAll("_", "-")}_${plain(tool)}`.slice(0, 64);
}
