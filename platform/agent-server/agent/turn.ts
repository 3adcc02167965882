import { setTimeout as wait } from "node:timers/promises";
import type {
  MessageError,
  PromptPart,
  Session,
  SessionStatus,
  UserMessage,
} from "../client/records";
import type { AgentHost } from "../host";
import type { Providers, ReadyModel } from "../providers";
import { isTooLong } from "../providers/thrown";
import { RequestError } from "../request-error";
import { Answer } from "./answer";
import { isNearlyFull, summaryRequest, transcript } from "./compaction";
import { type Entry, isRequest, lastUserMessage, recent, standing, textOf } from "./conversation";
import { readFailure } from "./failure";
import { TurnMemory, toModelMessages } from "./history";
import { instructions } from "./instructions";
import { callModel, type ModelAnswer, type ModelCall } from "./model-call";
import { summaryOf, tellChanges } from "./session-summary";
import { ToolCalls } from "./tool-calls";
import type { RunnableTool } from "./toolbox";
import type { ToolScope } from "./tools/tool";
import { unlessStopped } from "./unless-stopped";

export interface TurnServices {
  readonly host: AgentHost;
  readonly providers: Providers;
  tools(agent: string, session: Session): Promise<RunnableTool[]>;
  scope(session: Session, signal: AbortSignal, update: ToolScope["update"]): ToolScope;
  /** Called in the same moment in which the conversation turns idle. */
  ended(sessionID: string): void;
}

type Ending = "answered" | "stopped" | "failed";

/** A tool call that the user makes themselves, without the model. */
interface Command {
  readonly request: UserMessage;
  readonly tool: RunnableTool;
  readonly input: Record<string, unknown>;
}

/** What a turn begins with, besides answering the user. */
export interface Start {
  readonly summarize?: {
    readonly model: UserMessage["model"];
    /** What is to be told of messages that were taken back. */
    readonly left: readonly PromptPart[];
  };
  readonly command?: Command;
}

const retries = 8;

/** Longer ones are what a provider asks for. */
const shortPause = 30_000;

/** A text of so many letters fits into every model's window. */
const shortText = 10_000;

/** The agent's work on one conversation, from a prompt until it has nothing more to do. */
export class Turn {
  readonly done: Promise<Ending>;
  private readonly stopper = new AbortController();
  /** A message came that the model wasn't sent yet. */
  private news = new AbortController();
  private readonly memory = new TurnMemory();
  private answer: Answer | undefined;
  private model: ReadyModel | undefined;
  status: SessionStatus = { type: "busy" };
  /** Summed up because a provider found the conversation too long; once is enough. */
  private hasMadeRoom = false;
  /** What the user's single texts may hold once the conversation was summed up, in letters. */
  private longestText = Number.POSITIVE_INFINITY;
  private readonly calls: ToolCalls;

  constructor(
    private readonly services: TurnServices,
    readonly sessionID: string,
    start: Start = {},
  ) {
    const scope = (update: ToolScope["update"]) =>
      services.scope(this.session, this.signal, update);
    this.calls = new ToolCalls(scope, this.signal);
    this.done = Promise.resolve().then(() => this.work(start));
  }

  get signal(): AbortSignal {
    return this.stopper.signal;
  }

  stop(): void {
    this.stopper.abort();
  }

  /** Whoever writes again, perhaps to another model, doesn't wait out a provider's pause. */
  hear(): void {
    this.news.abort();
  }

  private get conversations() {
    return this.services.host.conversations;
  }

  private get session(): Session {
    const session = this.conversations.session(this.sessionID);
    if (!session) throw new Error("Cette conversation n’existe plus.");
    return session;
  }

  private get entries(): Entry[] {
    return standing(this.conversations.messages(this.sessionID), this.session.revert);
  }

  private async work(start: Start): Promise<Ending> {
    try {
      if (start.command) await this.runCommand(start.command);
      if (start.summarize) await this.summarize(start.summarize.model, start.summarize.left);
      let again = false;
      let { entries } = this;
      while (again || entries.at(-1)?.info.role === "user") {
        this.signal.throwIfAborted();
        again = await this.reply(entries);
        entries = this.entries;
      }
    } catch (error) {
      return this.finish(this.signal.aborted ? "stopped" : "failed", error);
    }
    return this.finish("answered");
  }

  /** One answer of the model with its tool calls. Tells whether the model wants to go on. */
  private async reply(entries: readonly Entry[]): Promise<boolean> {
    this.news = new AbortController();
    const asked = lastUserMessage(entries);
    if (!asked) throw new Error("Cette conversation est vide.");
    const model = this.readyModel(asked);
    if (isNearlyFull(entries, model.info)) {
      await this.summarize(asked.model);
      return true;
    }
    const { session } = this;
    const request = this.instructed(asked, session);
    const answer = this.open(request);
    const offered = this.services.tools(request.agent, session);
    const tools = await unlessStopped(offered, this.signal, async () => []);
    const messages = toModelMessages(recent(entries), this.memory, this.longestText);
    const call: ModelCall = {
      model,
      variant: request.model.variant,
      system: request.system,
      messages: await unlessStopped(messages, this.signal),
      tools,
      signal: this.signal,
    };
    let reason: ModelAnswer["reason"];
    try {
      reason = await this.call(answer, call);
    } catch (error) {
      if (!isTooLong(error)) throw error;
      if (!this.canShorten(call)) throw isShort(entries) ? readsTooLittle(model) : error;
      this.conversations.removeMessage(this.sessionID, answer.info.id);
      if (!this.hasMadeRoom) await this.summarize(request.model);
      this.hasMadeRoom = true;
      return true;
    }
    await this.calls.run(answer, tools);
    if (answer.hasCalls) tellChanges(this.services.host, session, request, this.entries);
    this.signal.throwIfAborted();
    const fault = answer.hasCalls ? undefined : faultOf(reason, answer, session);
    if (fault) throw new RequestError("UnknownError", fault);
    answer.complete();
    return answer.hasCalls;
  }

  /** Pages show what the agent was told. */
  private instructed(request: UserMessage, session: Session): UserMessage & { system: string } {
    const { host } = this.services;
    const agent = host.config.agents().find(({ name }) => name === request.agent);
    const told = { ...request, system: instructions(host, agent?.prompt ?? "", session) };
    if (told.system !== request.system) this.conversations.saveMessage(told);
    return told;
  }

  /** Summing up makes room once; after that, only the user's long texts can still be cut. */
  private canShorten({ messages }: ModelCall): boolean {
    if (!this.hasMadeRoom) return true;
    const texts = messages.flatMap(({ role, content }) => (role === "user" ? content : []));
    const longest = Math.max(0, ...texts.map((part) => ("text" in part ? part.text.length : 0)));
    this.longestText = Math.min(this.longestText, longest) / 2;
    return longest > shortText;
  }

  /** Sums up the conversation; the following calls of the model begin with that summary. */
  private async summarize(
    chosen: UserMessage["model"],
    left: readonly PromptPart[] = [],
  ): Promise<void> {
    const { sessionID, entries } = this;
    const request: UserMessage = {
      id: this.conversations.nextMessageID(sessionID),
      sessionID,
      role: "user",
      time: { created: Date.now() },
      agent: lastUserMessage(entries)?.agent ?? "",
      model: chosen,
    };
    this.conversations.saveMessage(request);
    for (const part of [{ type: "compaction" } as const, ...left]) {
      const id = this.conversations.nextPartID(sessionID);
      this.conversations.savePart({ ...part, id, messageID: request.id, sessionID });
    }
    const told = left.flatMap((part) => (part.type === "text" ? part.text : []));
    const model = this.readyModel(request);
    const answer = this.open(request);
    const summary = (room: number): Promise<unknown> => {
      const text = [transcript(entries, room), ...told].join("\n\n");
      const call = { model, system: summaryRequest, tools: [], signal: this.signal };
      this.longestText = room / 2;
      return this.call(answer, {
        ...call,
        messages: [{ role: "user", content: [{ type: "text", text }] }],
      }).catch((error: unknown) => {
        // How many letters a model takes is known only to its provider.
        if (!isTooLong(error) || room < shortText) throw error;
        return summary(room / 2);
      });
    };
    await summary(model.info.limit.context * 2);
    if (answer.isEmpty) throw new Error("Le modèle n’a pas résumé la conversation.");
    answer.complete();
  }

  /** Runs what the user typed as a command, without the model. */
  private async runCommand({ request, tool, input }: Command): Promise<void> {
    const answer = this.open(request);
    const state = { status: "pending", input, raw: "" } as const;
    const part = answer.call(request.id, tool.name, state);
    await this.calls.runOne(answer, part, tool);
    this.signal.throwIfAborted();
    answer.complete();
  }

  /** A model that can't be reached any more is told as an answer: the user looks there. */
  private readyModel(request: UserMessage): ReadyModel {
    try {
      this.model = this.services.providers.model(request.model);
      return this.model;
    } catch (error) {
      this.open(request);
      throw error;
    }
  }

  private open(request: UserMessage): Answer {
    const { providerID, modelID } = request.model;
    this.answer = new Answer(this.conversations, {
      id: this.conversations.nextMessageID(this.sessionID),
      sessionID: this.sessionID,
      role: "assistant",
      parentID: request.id,
      agent: request.agent,
      providerID,
      modelID,
      time: { created: Date.now() },
      cost: 0,
      tokens: { input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } },
    });
    return this.answer;
  }

  private async call(answer: Answer, call: ModelCall): Promise<ModelAnswer["reason"]> {
    /** After it the new message has its turn. */
    let isLast = false;
    for (let attempt = 1; ; attempt += 1) {
      try {
        const { content, reason } = await callModel(call, answer);
        this.memory.answers.set(answer.info.id, content);
        return reason;
      } catch (error) {
        const { error: failure, retry } = readFailure(error, call.model);
        if (this.signal.aborted || isLast || !retry || attempt > retries) throw error;
        answer.restart();
        const pause = Math.min(
          retry.after ?? Math.min(1000 * 2 ** attempt, shortPause),
          2 ** 31 - 1,
        );
        const { message } = failure.data;
        this.setStatus({ type: "retry", attempt, message, next: Date.now() + pause });
        const ends = pause > shortPause ? [this.signal, this.news.signal] : [this.signal];
        const signal = AbortSignal.any(ends);
        isLast = await wait(pause, false, { signal }).catch(() => true);
        this.signal.throwIfAborted();
        this.setStatus({ type: "busy" });
      }
    }
  }

  private finish(ending: Ending, cause?: unknown): Ending {
    const session = this.conversations.session(this.sessionID);
    // Deleted meanwhile: nothing is left to tell.
    if (session) this.tellEnding(session.directory, ending, cause);
    this.services.ended(this.sessionID);
    return ending;
  }

  /** Pages rely on this order of events. */
  private tellEnding(directory: string, ending: Ending, cause: unknown): void {
    const { sessionID } = this;
    const { host } = this.services;
    const failure = ending === "failed" ? readFailure(cause, this.model).error : undefined;
    const stopped = { name: "MessageAbortedError", data: { message: "Arrêté." } } as const;
    try {
      if (ending !== "answered") {
        const request = lastUserMessage(this.entries);
        const answer = this.answer ?? (request && this.open(request));
        answer?.complete(failure ?? stopped);
      }
      this.conversations.updateSession(sessionID, {
        summary: summaryOf(this.conversations, this.session),
      });
    } catch {
      // On a full disk nothing can be stored; pages must still see that the work has ended.
      const info = this.answer?.info;
      if (info)
        host.publish({ directory, payload: { type: "message.updated", properties: { info } } });
      if (this.answer) this.completeLater(this.answer, failure ?? stopped);
    }
    if (failure) {
      const properties = { sessionID, error: failure.data.message };
      host.publish({ directory, payload: { type: "session.error", properties } });
    }
    this.setStatus({ type: "idle" });
    if (ending === "answered") {
      host.publish({ directory, payload: { type: "session.idle", properties: { sessionID } } });
    }
  }

  /** Until there is room again; after a restart, the recovery does it. */
  private completeLater(answer: Answer, error: MessageError): void {
    const retry = () => {
      try {
        const { id } = answer.info;
        if (this.entries.some(({ info }) => info.id === id)) answer.complete(error);
      } catch {
        this.completeLater(answer, error);
      }
    };
    setTimeout(retry, 5000).unref();
  }

  private setStatus(status: SessionStatus): void {
    this.status = status;
    this.services.host.setStatus(this.sessionID, status);
  }
}

/** Whether it can't be the user's last message that no model takes. */
function isShort(entries: readonly Entry[]): boolean {
  const asked = entries.findLast(isRequest);
  const hasFiles = asked?.parts.some(({ type }) => type === "file");
  return asked !== undefined && !hasFiles && textOf(asked).length < shortText;
}

/** The agent's instructions and tools alone fill the model's window. */
function readsTooLittle({ host }: ReadyModel): RequestError {
  const way = host
    ? "Donnez-lui un contexte plus grand sur son serveur, ou choisissez"
    : "Choisissez";
  const message = `Ce modèle ne lit pas assez de texte à la fois pour travailler dans Tolvo. ${way} un autre modèle.`;
  return new RequestError("UnknownError", message);
}

/** What the user must know of an answer that came to its end and yet isn't whole. */
function faultOf(
  reason: ModelAnswer["reason"],
  answer: Answer,
  { parentID }: Session,
): string | undefined {
  if (reason === "content-filter") return "Le fournisseur du modèle a bloqué cette réponse.";
  if (reason === "length")
    return "Cette réponse est coupée\u00a0: elle était trop longue pour ce modèle.";
  // A sub-agent may end without a word: its work speaks for it.
  return answer.hasText || parentID
    ? undefined
    : "Le modèle n’a rien répondu. Reposez la question.";
}
