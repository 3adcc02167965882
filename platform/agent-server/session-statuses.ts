import type { ServerEvent, Session, SessionStatus } from "./client/records";

/** Also names sessions that have finished: pages correct only what an answer names. */
export class SessionStatuses {
  private readonly known = new Map<string, SessionStatus>();
  /** Why sessions can't go on, by their id. */
  private readonly waits = new Map<string, string>();

  constructor(
    private readonly session: (id: string) => Session | undefined,
    private readonly publish: (event: ServerEvent) => void,
  ) {}

  set(sessionID: string, status: SessionStatus): void {
    const session = this.session(sessionID);
    if (!session) return;
    const isPause = [status, this.known.get(sessionID)].some((one) => one?.type === "retry");
    this.known.set(sessionID, status);
    for (const one of isPause ? this.line(sessionID) : [session]) this.tell(one);
  }

  /** Also told of the sessions whose agent waits for this one. */
  wait(sessionID: string, reason: string | undefined): void {
    if (this.waits.get(sessionID) === reason) return;
    if (reason === undefined) this.waits.delete(sessionID);
    else this.waits.set(sessionID, reason);
    for (const session of this.line(sessionID)) this.tell(session);
  }

  of(directory: string): Record<string, SessionStatus> {
    const own = [...this.known.keys()].filter((id) => this.session(id)?.directory === directory);
    return Object.fromEntries(own.map((id) => [id, this.shown(id)]));
  }

  /** Whether its agent works, or one that it has started. */
  isAtWork(sessionID: string): boolean {
    return [...this.known].some(
      ([id, { type }]) => type !== "idle" && this.line(id).some((one) => one.id === sessionID),
    );
  }

  private tell({ id: sessionID, directory }: Session): void {
    const properties = { sessionID, status: this.shown(sessionID) };
    this.publish({ directory, payload: { type: "session.status", properties } });
  }

  private shown(sessionID: string): SessionStatus {
    const status = this.known.get(sessionID) ?? { type: "idle" };
    if (status.type !== "busy") return status;
    const isWaitedFor = ([id]: [string, unknown]) =>
      this.line(id).some((one) => one.id === sessionID);
    const waits = [...this.waits].find(isWaitedFor);
    if (waits) return { ...status, waiting: waits[1] };
    // The provider's pause holds up the agent that waits for this work too.
    const pausing = [...this.known].filter(([, { type }]) => type === "retry").find(isWaitedFor);
    return pausing?.[1] ?? status;
  }

  /** A session, the one whose agent started it, and so on. */
  private line(sessionID: string | undefined): Session[] {
    const session = sessionID === undefined ? undefined : this.session(sessionID);
    return session ? [session, ...this.line(session.parentID)] : [];
  }
}
