import type { Agent, Message, Part, Session } from "../../../platform/agent-server/client";
import { capitalise, type Fields } from "../../foundation/values";
import { agentColor } from "../../state/sessions/appearance";
import { textIn } from "./tool-info";

/** How a sub-agent is called and coloured. */
export function taskAgent(raw: unknown, list: readonly Agent[]) {
  if (typeof raw !== "string" || !raw) return {};
  const key = raw.toLowerCase();
  const agent =
    list.find(({ name }) => name === raw) ?? list.find(({ name }) => name.toLowerCase() === key);
  return {
    name: agent?.name ?? capitalise(raw),
    color: agentColor(raw, agent?.color),
  };
}

const currentSession = (path: string) => /\/session\/([^/?#]+)/.exec(path)?.[1];

/** The session that a call opened, where the call itself doesn't name it. */
export function taskSession(
  input: Fields,
  path: string,
  sessions: readonly Session[],
  agents: readonly Agent[],
): string | undefined {
  const parent = currentSession(path);
  if (!parent) return undefined;
  const description = textIn(input, "description") ?? "";
  const { name } = taskAgent(input.subagent_type, agents);
  return sessions
    .filter(({ parentID, time }) => parentID === parent && !time.archived)
    .filter(({ title }) => title.startsWith(description) && title.includes(name ? `@${name}` : ""))
    .toSorted((a, b) => b.time.created - a.time.created)[0]?.id;
}

type TaskState = "running" | "completed" | "error";

const isTaskState = (text: string | undefined): text is TaskState =>
  text === "running" || text === "completed" || text === "error";

/** What a text reports of a task, in a tag with the id of the session where it ran. */
export function taskOutputState(output: unknown, sessionID?: string): TaskState | undefined {
  if (typeof output !== "string") return undefined;
  for (const [, attributes = ""] of output.matchAll(/<task\b([^<>]*)>/g)) {
    const state = /\bstate="([^"]*)"/.exec(attributes)?.[1];
    const id = /\bid="([^"]*)"/.exec(attributes)?.[1];
    if (isTaskState(state) && (!sessionID || id === sessionID)) return state;
  }
  return undefined;
}

/** How a task in the background ended, where one of the messages reports that. */
export function reportedEnd(
  messages: readonly Message[],
  partsByMessage: Readonly<Record<string, readonly Part[] | undefined>>,
  sessionID: string | undefined,
): TaskState | undefined {
  if (!sessionID) return undefined;
  return messages
    .flatMap(({ id }) => partsByMessage[id] ?? [])
    .map((part) => (part.type === "text" ? taskOutputState(part.text, sessionID) : undefined))
    .find((state) => state === "completed" || state === "error");
}

/** Where a session is shown: beside the one that the page shows now. */
export function sessionLink(
  id: string | undefined,
  path: string,
  sessionHref?: (id: string) => string | undefined,
): string | undefined {
  if (!id) return undefined;
  const known = sessionHref?.(id);
  if (known) return known;
  const end = path.indexOf("/session");
  return end < 0 ? undefined : `${path.slice(0, end)}/session/${id}`;
}
