import type { AgentHost } from "../host";
import type { Operation } from "../operation";
import type { Providers } from "../providers";
import { Runtime } from "./runtime";

export type AgentOperation = keyof Runtime["operations"];

export interface AgentRuntime {
  /** By the names under which the client library calls them. */
  readonly operations: Record<AgentOperation, Operation>;
  /** Ends the session's work as the user's stop button does; for a session about to be deleted. */
  abort(sessionID: string): Promise<void>;
  /** Closes the messages that a crash left open. */
  recover(sessionID: string): void;
  /** Ends every running turn. */
  stop(): Promise<void>;
}

export function createAgent(host: AgentHost, providers: Providers): AgentRuntime {
  return new Runtime(host, providers);
}
