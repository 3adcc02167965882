import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** Where agent servers of this user keep their data. */
export function agentDataHome(): string {
  return process.env.XDG_DATA_HOME || join(homedir(), ".local", "share");
}

/** True when the agent server must first make its own database. */
export function needsMigration(): boolean {
  if (process.env.FERROLIN_DB === ":memory:") return false;
  return !existsSync(join(agentDataHome(), "ferrolin", "ferrolin.db"));
}
