import type { PermissionAction, PermissionRequest, Session } from "../client/records";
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
  /** What "always" allows from then on, unless it is just that; nothing where it isn't offered. */
  readonly always?: string[];
  /** Ask even where the configuration allows it in general. */
  readonly evenIfAllowed?: boolean;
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

  /** What the settings say of an action; throws where they forbid it. */
  check(permission: string, patterns: readonly string[]): PermissionAction[] {
    const configured = this.host.config.config().permission;
    const actions = patterns.map((pattern) => decide(configured, permission, pattern));
    if (actions.includes("deny")) throw new Error("Les paramètres interdisent cette action.");
    return actions;
  }

  /** Commands are asked for again, whatever was allowed for good. */
  endCommands(): void {
    for (const key of this.granted) {
      if (JSON.parse(key)[1] === "bash") this.granted.delete(key);
    }
  }

  /** Returns once the action may be done, else throws. */
  async require(
    session: Pick<Session, "id" | "directory">,
    asked: Asked,
    signal: AbortSignal,
  ): Promise<void> {
    signal.throwIfAborted();
    const { permission, patterns, always, evenIfAllowed } = asked;
    const actions = this.check(permission, patterns);
    const allowed = !evenIfAllowed && actions.every((action) => action === "allow");
    const request = {
      id: newID("per"),
      sessionID: session.id,
      permission,
      patterns,
      ...(always && { always }),
    };
    if (allowed || this.isGranted(session.directory, request)) return;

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
      for (const grant of grants(pending.directory, pending.request)) this.granted.add(grant);
    }
    pending.answer(response);
    if (response !== "always") return;
    for (const other of [...this.pending.values()]) {
      if (this.isGranted(other.directory, other.request)) other.answer("once");
    }
  }

  private isGranted(directory: string, request: PermissionRequest): boolean {
    const wanted = grants(directory, request);
    return wanted.length > 0 && wanted.every((grant) => this.granted.has(grant));
  }

  private tellReplied(directory: string, sessionID: string, requestID: string): void {
    this.host.publish({
      directory,
      payload: { type: "permission.replied", properties: { sessionID, requestID } },
    });
  }
}

/** A command is allowed for its conversation, everything else for the company. */
function grants(
  directory: string,
  { sessionID, permission, patterns, always = patterns }: PermissionRequest,
): string[] {
  const place = permission === "bash" ? sessionID : directory;
  return always.map((pattern) => JSON.stringify([place, permission, pattern]));
}
