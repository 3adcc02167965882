import { isRecord } from "../../unknown";
import type { Session } from "../client/records";
import type { AgentHost } from "../host";
import { isOwnPiece } from "./own-pieces";
import type { Questions } from "./questions";
import { saidIn } from "./said";
import type { SubAgents } from "./sub-agents";
import { builtInTools, type RunnableTool, serverTools } from "./toolbox";
import { bash } from "./tools/bash";
import { question } from "./tools/question";
import { read } from "./tools/read";
import { glob, grep, list } from "./tools/search";
import { task } from "./tools/task";
import { todowrite } from "./tools/todowrite";
import { webfetch } from "./tools/webfetch";
import { edit, write } from "./tools/write";

interface ToolServices {
  readonly host: AgentHost;
  readonly questions: Questions;
  readonly subAgents: SubAgents;
  environment(): Record<string, string>;
  /** How long a stopped turn waits for an action that is under way, in milliseconds. */
  patience(): number;
}

/** The tools that an agent gets in a conversation. */
export async function toolsOf(
  agentName: string,
  session: Session,
  { host, questions, subAgents, environment, patience }: ToolServices,
): Promise<RunnableTool[]> {
  const agents = host.config.agents();
  const helpers = agents.filter(({ mode }) => mode !== "primary");
  const own = [read, list, glob, grep, edit, write, webfetch, bash(environment)];
  // A sub-agent reports its doubts to the agent that speaks with the user.
  const speaking = session.parentID
    ? []
    : [todowrite(host.conversations), question(questions), task(subAgents, helpers)];
  const said = ({ id }: Session) => saidIn(host.conversations, id);
  const served = await serverTools(host.toolServers, session.directory, questions, said, patience);
  const all = [...builtInTools([...own, ...speaking]), ...served];
  const only = agents.find(({ name }) => name === agentName)?.tools;
  const isOwn = (id: string) => isOwnPiece(host.conversations.messages(session.id), id);
  return only ? all.flatMap((tool) => within(only, tool, isOwn)) : all;
}

/** Who reads what strangers wrote gets only the actions of a tool that this takes, on its own pieces. */
function within(
  only: readonly string[],
  tool: RunnableTool,
  isOwn: (id: string) => boolean,
): RunnableTool[] {
  if (only.includes(tool.name)) return [tool];
  const start = `${tool.name}:`;
  const actions = only.flatMap((name) =>
    name.startsWith(start) ? [name.slice(start.length)] : [],
  );
  if (actions.length === 0) return [];
  return [
    {
      ...tool,
      inputSchema: schemaOf(tool, actions),
      async run(input, scope) {
        if (!actions.some((action) => action === input.action)) {
          throw new Error(`Cet agent n’a droit ici qu’à : ${actions.join(", ")}.`);
        }
        // Fields stand in `params`, or beside it where a model forgets that.
        for (const { document_id: id } of [input, isRecord(input.params) ? input.params : {}]) {
          if (id === undefined || isOwn(String(id).trim())) continue;
          throw new Error(
            "Cet agent ne modifie que les pièces qu’il a importées, ou dont la tâche donne l’id. Signale les autres dans ton compte rendu.",
          );
        }
        return tool.run(input, scope);
      },
    },
  ];
}

/** What the tool tells of its other actions would only make each call longer. */
function schemaOf({ inputSchema }: RunnableTool, actions: readonly string[]) {
  const { properties } = inputSchema;
  if (!isRecord(properties) || !isRecord(properties.params)) return inputSchema;
  const { anyOf } = properties.params;
  if (!Array.isArray(anyOf)) return inputSchema;
  const kept = anyOf.filter(({ title }) => actions.includes(title));
  return {
    ...inputSchema,
    properties: {
      ...properties,
      action: { type: "string", enum: actions },
      params: { ...properties.params, anyOf: kept },
    },
  };
}
