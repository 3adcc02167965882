/*
 * Carries out what clients ask of conversations and sees to it that each has at most one turn at a
 * time. A request is checked, saved as a user message and handed to begin, which starts a turn or
 * alerts the running one; when a turn ends, it reports back through ended, which may start the
 * next. Permissions, questions and sub-agents are shared by the turns. Titles and background
 * reports run beside them as jobs, and stop waits for both.
 */
import type { ModelRef, PromptPart, Session } from "../client/records";
import type { AgentHost, Conversations } from "../host";
import type { Operation } from "../operation";
import type { Providers } from "../providers";
import { RequestError } from "../request-error";
import { readingAddress } from "../workspaces/reading-place";
import { chooseAgent, chooseModel } from "./choices";
import { lastUserMessage } from "./conversation";
import { fork } from "./fork";
import { check, type InputOf, inputs } from "./inputs";
import { toolsOf } from "./offered-tools";
import { Permissions } from "./permissions";
import { Questions } from "./questions";
import { closeOpenAnswers } from "./recover";
import { dropReverted, saveRequest } from "./requests";
import { SubAgents } from "./sub-agents";
import { inventTitle, isDefaultTitle } from "./titles";
import { toolScope } from "./tool-scope";
import { builtInTools } from "./toolbox";
import { bash } from "./tools/bash";
import { type Start, Turn, type TurnServices } from "./turn";

export class Runtime {
  private readonly permissions: Permissions;
  private readonly questions: Questions;
  private readonly turns = new Map<string, Turn>();
  /** Conversations with a message that came while they had a turn. */
  private readonly waiting = new Set<string>();
  /** What goes on beside the turns: titles and reports of background tasks. */
  private readonly jobs = new Set<Promise<void>>();
  /**
   * Aborted once, in stop, and not renewed: from then on ended starts no further turns.
   */
  private readonly stopper = new AbortController();
  private readonly subAgents: SubAgents;
  private readonly services: TurnServices;

  constructor(
    private readonly host: AgentHost,
    private readonly providers: Providers,
  ) {
    this.permissions = new Permissions(host);
    this.questions = new Questions(host);
    this.subAgents = new SubAgents(host.conversations, {
      // Sub-agents get these two functions instead of the runtime, so their turns go through the
      // same map and their jobs are waited for in stop.
      start: (session, agent, prompt) => this.delegate(session, agent, prompt),
      keep: (job) => this.keep(job),
    });
    this.services = {
      host,
      providers,
      tools: (agent, session) =>
        toolsOf(agent, session, {
          host,
          questions: this.questions,
          subAgents: this.subAgents,
          environment: () => providers.childEnvironment(),
          // The server itself has only a few seconds to end.
          patience: () => (this.stopper.signal.aborted ? 1000 : 5000),
        }),
      scope: (session, signal, update) =>
        toolScope(host, this.permissions, session, signal, update),
      ended: (sessionID) => this.ended(sessionID),
    };
  }

  /**
   * The arguments come in unchecked, so each operation that takes some passes them through check
   * first. Prompts and shell commands return null as soon as their turn has begun or been alerted,
   * while summarize waits for its turn to end.
   */
  readonly operations = {
    "session.prompt": ({ args }) => this.prompt(check(inputs.prompt, args)),
    "session.promptAsync": ({ args }) => this.prompt(check(inputs.prompt, args)),
    "session.shell": ({ args }) => this.shell(check(inputs.shell, args)),
    "session.abort": async ({ args }) => {
      await this.abort(check(inputs.session, args).sessionID);
      return null;
    },
    "session.revert": ({ args }) => {
      const { sessionID, messageID } = check(inputs.message, args);
      // Without this, a running turn could go on writing after the point that is being taken back.
      this.requireIdle(sessionID);
      if (!this.conversations.messages(sessionID).some(({ info }) => info.id === messageID)) {
        throw new RequestError("NotFoundError", "Ce message n’existe plus.");
      }
      // This only sets a mark. The messages stay, so that unrevert can bring them back, until the
      // next prompt, shell command or summary drops them.
      return this.conversations.updateSession(sessionID, { revert: { messageID } });
    },
    "session.unrevert": ({ args }) => {
      const { sessionID } = check(inputs.session, args);
      this.requireIdle(sessionID);
      return this.conversations.updateSession(sessionID, { revert: undefined });
    },
    "session.summarize": ({ args }) => this.summarize(check(inputs.summarize, args)),
    "session.fork": ({ args }) => {
      const { sessionID, messageID } = check(inputs.message, args);
      return fork(this.conversations, this.session(sessionID), messageID);
    },
    "permission.list": ({ directory }) => this.permissions.list(directory),
    "permission.respond": ({ args }) => {
      const { sessionID, permissionID, response } = check(inputs.permission, args);
      this.permissions.respond(this.session(sessionID), permissionID, response);
      return null;
    },
    "question.list": ({ directory }) => this.questions.list(directory),
    "question.reply": ({ args }) => {
      const { requestID, answers } = check(inputs.reply, args);
      this.questions.reply(requestID, answers);
      return null;
    },
    "question.reject": ({ args }) => {
      this.questions.reply(check(inputs.reject, args).requestID, undefined);
      return null;
    },
  } satisfies Record<string, Operation>;

  async abort(sessionID: string): Promise<void> {
    const turn = this.turns.get(sessionID);
    // Cleared before the turn stops, else ended would take an earlier message as a reason to start
    // again. A message that comes after this still gets its turn.
    this.waiting.delete(sessionID);
    turn?.stop();
    await turn?.done;
    // With no turn there is nothing that would report its end, so a client that still shows the
    // conversation as busy is told here.
    if (!turn) this.host.setStatus(sessionID, { type: "idle" });
  }

  async stop(): Promise<void> {
    // Comes first: it keeps ended from starting new turns, cuts the patience of the tools from
    // 5000 to 1000 and aborts the invention of titles.
    this.stopper.abort();
    // A copy, since ended takes turns out of the map while they stop.
    const turns = [...this.turns.values()];
    for (const turn of turns) turn.stop();
    await Promise.all(turns.map(({ done }) => done));
    // Read after the turns are done, so jobs added while they were ending are waited for too.
    await Promise.all(this.jobs);
  }

  /**
   * For conversations without a turn: it closes whatever answer is still open, and so would also
   * close one that a turn is just writing.
   */
  recover(sessionID: string): void {
    closeOpenAnswers(this.conversations, sessionID);
    this.subAgents.tellInterrupted(sessionID);
  }

  private get conversations(): Conversations {
    return this.host.conversations;
  }

  private session(id: string): Session {
    const session = this.conversations.session(id);
    if (!session) throw new RequestError("NotFoundError", "Cette conversation n’existe plus.");
    return session;
  }

  private requireIdle(sessionID: string): void {
    // Called for its error alone, when the conversation is gone.
    this.session(sessionID);
    if (this.turns.has(sessionID)) {
      throw new RequestError("BusyError", "L’agent travaille encore. Arrêtez-le d’abord.");
    }
  }

  private prompt(input: InputOf<"prompt">): null {
    const { sessionID, messageID, parts } = input;
    const session = this.session(sessionID);
    // Agent and model are chosen before anything is removed or saved, so an error here leaves the
    // conversation as it was.
    const agent = chooseAgent(this.host, input.agent);
    const model = chooseModel(this.host, this.providers, session, agent, input);
    const known = this.conversations.messages(sessionID);
    // Sent twice, it runs once.
    const sent = known.find(({ info }) => info.id === messageID);
    const turn = this.turns.get(sessionID);
    // A known message is a repeat if a turn is running or if something follows it. With m1 and its
    // answer saved, a second m1 just gets the status again; if m1 is the last and nothing runs, it
    // is removed and saved anew.
    if (sent && (turn || sent !== known.at(-1))) {
      this.host.setStatus(sessionID, turn?.status ?? { type: "idle" });
      return null;
    }
    // It came, but a crash or a full disk kept it from running.
    if (sent) this.conversations.removeMessage(sessionID, sent.info.id);
    // Has to come before saveRequest: it removes everything from the reverted message to the end,
    // and would take the new message along.
    const left = dropReverted(this.conversations, session);
    saveRequest(this.conversations, sessionID, {
      messageID,
      agent: agent.name,
      model,
      parts: [...parts.map((part) => this.readable(part, session)), ...left],
    });
    this.begin(sessionID);
    const asked = parts.flatMap((part) => (part.type === "text" ? [part.text] : [])).join("\n");
    // Sub-conversations, which have a parent, keep the title they were given.
    if (isDefaultTitle(session.title) && !session.parentID) {
      this.keep(this.giveTitle(sessionID, model, asked));
    }
    return null;
  }

  private readable(part: PromptPart, { directory }: Session): PromptPart {
    if (part.type !== "file") return part;
    const root = this.host.config.root(directory);
    return { ...part, url: readingAddress(directory, root, part.url) };
  }

  private shell(input: InputOf<"shell">): null {
    const { sessionID, command } = input;
    // Needed because begin ignores its start argument while a turn runs, and the command would be
    // lost. Nothing is awaited between here and begin, so no other turn can slip in.
    this.requireIdle(sessionID);
    const session = this.session(sessionID);
    const agent = chooseAgent(this.host, input.agent);
    const model = chooseModel(this.host, this.providers, session, agent, input);
    const left = dropReverted(this.conversations, session);
    const parts: PromptPart[] = [{ type: "text", text: command }, ...left];
    const request = saveRequest(this.conversations, sessionID, {
      agent: agent.name,
      model,
      parts,
    });
    // The command comes with the request itself and not from a model, hence no asking for
    // permission.
    const tool = builtInTools([bash(() => this.providers.childEnvironment(), { ask: false })])[0];
    if (tool) this.begin(sessionID, { command: { request, tool, input: { command } } });
    return null;
  }

  private async summarize({ sessionID, ...model }: InputOf<"summarize">): Promise<null> {
    this.requireIdle(sessionID);
    // The result isn't used. If this throws, the messages that were taken back are still there.
    this.providers.model(model);
    const left = dropReverted(this.conversations, this.session(sessionID));
    // No request is saved here, so what is left to tell of dropped messages goes along with the
    // start.
    const ending = await this.begin(sessionID, { summarize: { model, left } }).done;
    // Other endings, such as a stop, don't count as errors.
    if (ending === "failed") {
      throw new RequestError("UnknownError", "La conversation n’a pas pu être résumée.");
    }
    return null;
  }

  /** A running turn takes up new messages by itself. */
  private begin(sessionID: string, start?: Start): Turn {
    // Callers that pass a start make sure first that no turn is running, as this branch drops it.
    // The note in waiting is for ended, in case the turn ends before it gets to the message.
    const running = this.turns.get(sessionID);
    if (running) {
      this.waiting.add(sessionID);
      running.hear();
      this.host.setStatus(sessionID, running.status);
      return running;
    }
    // Set before the turn is made, so that any status the turn sets itself comes later and stands.
    this.host.setStatus(sessionID, { type: "busy" });
    const turn = new Turn(this.services, sessionID, start);
    this.turns.set(sessionID, turn);
    return turn;
  }

  /** A turn that was stopped or failed leaves messages behind that came meanwhile. */
  private ended(sessionID: string): void {
    // Has to go first, else begin would find the ended turn and alert that one instead of starting
    // another.
    this.turns.delete(sessionID);
    if (!this.waiting.delete(sessionID) || this.stopper.signal.aborted) return;
    // The note in waiting stays even when the turn did take up the message. So the last entry
    // decides: if it is an answer, nothing is left to do.
    const last = this.conversations.messages(sessionID).at(-1);
    if (last?.info.role === "user") this.begin(sessionID);
  }

  private delegate(session: Session, name: string, prompt: string): Turn {
    const agent = chooseAgent(this.host, name);
    // The agent's own model goes first, then the one of the last user message in the parent
    // conversation. Where neither is there, chooseModel gets undefined.
    const asker = session.parentID ? this.conversations.messages(session.parentID) : [];
    const model = chooseModel(this.host, this.providers, session, agent, {
      model: agent.model ?? lastUserMessage(asker)?.model,
    });
    saveRequest(this.conversations, session.id, {
      agent: name,
      model,
      parts: [{ type: "text", text: prompt }],
    });
    return this.begin(session.id);
  }

  private async giveTitle(sessionID: string, model: ModelRef, asked: string): Promise<void> {
    const ready = this.providers.model(model);
    const title = await inventTitle(ready, asked, this.stopper.signal).catch(() => undefined);
    // Read again, because meanwhile the conversation may have been deleted or renamed; a title
    // that the user gave is not overwritten.
    const session = this.conversations.session(sessionID);
    if (title && session && isDefaultTitle(session.title)) {
      this.conversations.updateSession(sessionID, { title });
    }
  }

  private keep(job: Promise<void>): void {
    // Held until it settles, so that stop can wait for it.
    this.jobs.add(job);
    job.finally(() => this.jobs.delete(job));
  }
}
