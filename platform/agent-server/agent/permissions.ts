import type { PermissionRequest, Session } from "../client/records";
import type { AgentHost } from "../host";
import { newID } from "../ids";
import { decide } from "./permission-rules";

type PermissionResponse = "once" | "always" | "reject";

interface Pending {
  readonly request: PermissionRequest;
  readonly directory: string;
  answer(response: PermissionResponse): void;
}

/** What a tool is about to do, for the user to judge. */
export interface Asked {
  readonly permission: string;
  readonly patterns: string[];
  /** Ask even where the configuration allows it in general. */
  readonly always?: boolean;
}

export class Permissions {
  private readonly pending = new Map<string, Pending>();
  /** Given with "always", for as long as the server runs. */
  private readonly granted = new Set<string>();
  private readonly opened = new Map<string, Set<string>>();

  constructor(private readonly host: AgentHost) {}

  list(directory: string | undefined): PermissionRequest[] {
    return [...this.pending.values()]
      .filter((pending) => directory === undefined || pending.directory === directory)
      .map(({ request }) => request);
  }

  /** Files outside its folders that a conversation has got at with the user's leave. */
  openedFiles(sessionID: string): Set<string> {
    const files = this.opened.get(sessionID) ?? new Set();
    this.opened.set(sessionID, files);
    return files;
  }

  /** Returns once the action may be done, else throws. */
  async require(
    session: Pick<Session, "id" | "directory">,
    asked: Asked,
    signal: AbortSignal,
  ): Promise<void> {
    signal.throwIfAborted();
    const { permission, patterns } = asked;
    const configured = this.host.config.config().permission;
    const actions = patterns.map((pattern) => decide(configured, permission, pattern));
    if (actions.includes("deny")) {
      throw new Error("Les réglages interdisent cette action.");
    }
    const allowed = !asked.always && actions.every((action) => action === "allow");
    if (allowed || this.isGranted(session.directory, asked)) return;

    const request = { id: newID("per"), sessionID: session.id, permission, patterns };
    const response = await new Promise<PermissionResponse>((resolve) => {
      const answer = (response: PermissionResponse) => {
        signal.removeEventListener("abort", withdraw);
        this.pending.delete(request.id);
        this.tellReplied(session.directory, session.id, request.id);
        resolve(response);
      };
      const withdraw = () => answer("reject");
      signal.addEventListener("abort", withdraw, { once: true });
      this.pending.set(request.id, { request, directory: session.directory, answer });
      this.host.publish({
        directory: session.directory,
        payload: { type: "permission.asked", properties: request },
      });
    });
    signal.throwIfAborted();
    if (response === "reject") throw new Error("L’utilisateur a refusé cette action.");
  }

  respond(session: Session, requestID: string, response: PermissionResponse): void {
    const pending = this.pending.get(requestID);
    // Answered already, perhaps from another window: telling it again removes the dock there.
    if (!pending) {
      this.tellReplied(session.directory, session.id, requestID);
      return;
    }
    if (response === "always") {
      const { permission, patterns } = pending.request;
      for (const pattern of patterns) this.granted.add(grant(pending, permission, pattern));
    }
    pending.answer(response);
    if (response !== "always") return;
    for (const other of [...this.pending.values()]) {
      if (this.isGranted(other.directory, other.request)) other.answer("once");
    }
  }

  private isGranted(directory: string, { permission, patterns }: Asked): boolean {
    return patterns.every((pattern) => this.granted.has(grant({ directory }, permission, pattern)));
  }

  private tellReplied(directory: string, sessionID: string, requestID: string): void {
    this.host.publish({
      directory,
      payload: { type: "permission.replied", properties: { sessionID, requestID } },
    });
  }
}

function grant({ directory }: { directory: string }, permission: string, pattern: string): string {
  return JSON.stringify([directory, permission, pattern]);
}
