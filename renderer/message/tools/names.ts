/** Tools with a card of their own. */
const CARD_TOOLS = [
  "webfetch",
  "websearch",
  "task",
  "bash",
  "question",
  "skill",
  "edit",
  "write",
  "apply_patch",
] as const;

export type CardTool = (typeof CARD_TOOLS)[number];

export const isCardTool = (tool: string): tool is CardTool =>
  CARD_TOOLS.some((name) => name === tool);

/** Reads that answers rest on; they are told together. */
export const CONTEXT_GROUP_TOOLS: ReadonlySet<string> = new Set(["read", "glob", "grep", "list"]);

/** The list of tasks has a place of its own. */
export const HIDDEN_TOOLS: ReadonlySet<string> = new Set(["todowrite"]);
