/*
 * Puts questions to the user and holds the asking tool's promise open until they are answered, put
 * aside, or the signal aborts. Each open request carries its own answer function, which moves it
 * from pending to settled, tells the clients and resolves the promise. Requests live in memory, so
 * they don't outlast the process.
 */
import type { Question, QuestionRequest, Session } from "../client/records";
import type { AgentHost } from "../host";
import { newID } from "../ids";

interface Pending {
  readonly request: QuestionRequest;
  readonly directory: string;
  answer(answers: string[][] | undefined): void;
}

export class Questions {
  private readonly pending = new Map<string, Pending>();
  /** Answered ones, so that a late answer from another window can be told about again. */
  private readonly settled = new Map<string, { directory: string; sessionID: string }>();

  constructor(private readonly host: AgentHost) {}

  list(directory: string | undefined): QuestionRequest[] {
    return [...this.pending.values()]
      .filter((pending) => directory === undefined || pending.directory === directory)
      .map(({ request }) => request);
  }

  /** The user's answers, one list a question; nothing when they put the questions aside. */
  ask(
    session: Pick<Session, "id" | "directory">,
    questions: Question[],
    signal: AbortSignal,
  ): Promise<string[][] | undefined> {
    signal.throwIfAborted();
    const { directory, id: sessionID } = session;
    const request = { id: newID("que"), sessionID, questions };
    return new Promise((resolve) => {
      // The one way out for both the user and an abort. The request has to be in settled before
      // tellSettled runs, which looks up there whom to tell.
      const answer = (answers: string[][] | undefined) => {
        signal.removeEventListener("abort", withdraw);
        this.pending.delete(request.id);
        this.settled.set(request.id, { directory, sessionID });
        this.tellSettled(request.id, answers ? "question.replied" : "question.rejected");
        resolve(answers);
      };
      // An abort resolves with undefined, just as a rejection does, and doesn't throw; a caller
      // that must tell them apart has to look at the signal.
      const withdraw = () => answer(undefined);
      signal.addEventListener("abort", withdraw, { once: true });
      // Registered before it is published, so that a reply finds it however soon it comes.
      this.pending.set(request.id, { request, directory, answer });
      this.host.publish({ directory, payload: { type: "question.asked", properties: request } });
    });
  }

  reply(requestID: string, answers: string[][] | undefined): void {
    const pending = this.pending.get(requestID);
    // An empty list of answers still counts as a reply; undefined alone means rejected.
    if (pending) pending.answer(answers);
    else this.tellSettled(requestID, answers ? "question.replied" : "question.rejected");
  }

  private tellSettled(requestID: string, type: "question.replied" | "question.rejected"): void {
    const settled = this.settled.get(requestID);
    // An id that was never settled here is passed over in silence.
    if (!settled) return;
    const { directory, sessionID } = settled;
    this.host.publish({ directory, payload: { type, properties: { sessionID, requestID } } });
  }
}
