import type { Agent, Message } from "../../../platform/agent-server/client";
import type { Translate } from "../../i18n/template";

const unnamed = /^(New|Child) session - \d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

/** The agent server calls a session that has no name yet by the time of its making. */
export const sessionTitle = <Title extends string | undefined>(
  title: Title,
  t: Translate,
): Title | string => (title && unnamed.test(title) ? t("command.session.new") : title);

const agentColors = new Map(
  ["ask", "build", "docs", "plan"].map((name) => [name, `var(--icon-agent-${name}-base)`]),
);

const palette = [
  ...agentColors.values(),
  "var(--syntax-info)",
  "var(--syntax-success)",
  "var(--syntax-warning)",
  "var(--syntax-property)",
  "var(--syntax-constant)",
  "var(--text-diff-add-base)",
  "var(--text-diff-delete-base)",
  "var(--icon-warning-base)",
];

/** An agent has the same colour everywhere; one that nobody gave a colour gets it from its name. */
export function agentColor(name: string, custom?: string): string {
  const lower = name.toLowerCase();
  const own = custom || agentColors.get(lower);
  if (own) return own;
  let hash = 0;
  for (const character of lower) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0;
  return palette[hash % palette.length] ?? "";
}

export function messageAgentColor(
  messages: readonly Message[] | undefined,
  agents: readonly Pick<Agent, "name" | "color">[],
): string | undefined {
  const message = messages?.findLast((each) => each.role === "user" && each.agent !== "");
  if (message?.role !== "user") return undefined;
  return agentColor(message.agent, agents.find(({ name }) => name === message.agent)?.color);
}
