import type { PermissionAction } from "./records";

/**
 * The agent's own tools, each with what holds unless the user's settings say otherwise. Those that reach
 * beyond the company's books and folder ask.
 */
export const ownTools = {
  read: "allow",
  list: "allow",
  glob: "allow",
  grep: "allow",
  edit: "allow",
  write: "allow",
  todowrite: "allow",
  question: "allow",
  task: "allow",
  bash: "ask",
  webfetch: "ask",
} as const satisfies Record<string, PermissionAction>;

export type OwnTool = keyof typeof ownTools;
