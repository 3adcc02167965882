import type { ServerEvent, Session, SessionStatus } from "./client/records";

/** Also names sessions that have finished: pages correct only what an answer names. */
export class SessionStatuses {
  private readonly known = new Map<string, SessionStatus>();

  constructor(
    private readonly session: (id: string) => Session | undefined,
    private readonly publish: (event: ServerEvent) => void,
  ) {}

  set(sessionID: string, status: SessionStatus): void {
    const session = this.session(sessionID);
    if (!session) return;
    this.known.set(sessionID, status);
    this.publish({
      directory: session.directory,
      payload: { type: "session.status", properties: { sessionID, status } },
    });
  }

  of(directory: string): Record<string, SessionStatus> {
    const own = [...this.known].filter(([id]) => this.session(id)?.directory === directory);
    return Object.fromEntries(own);
  }
}
