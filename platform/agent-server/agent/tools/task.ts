import { z } from "zod";
import type { Agent, Session } from "../../client/records";
import { builtIn, type ToolScope } from "./tool";

export type TaskEnd = { readonly state: "completed" | "error"; readonly text: string };

export interface SubAgents {
  readonly agents: readonly Agent[];
  /** Tasks may go on while the agent does something else. */
  readonly background: boolean;
  start(input: {
    parent: Session;
    agent: string;
    title: string;
    prompt: string;
    /** Of the turn that waits for the task. */
    signal?: AbortSignal;
  }): { readonly sessionID: string; readonly end: Promise<TaskEnd> };
}

/** Pages read these tags to know whether a task still runs. */
export function taskTag(sessionID: string, state: TaskEnd["state"] | "running", text = ""): string {
  return `<task id="${sessionID}" state="${state}">${text && `\n${text}\n`}</task>`;
}

export function task(subAgents: SubAgents) {
  const known = subAgents.agents.map(({ name, description }) => `- ${name} : ${description ?? ""}`);
  const input = z.object({
    description: z.string().min(1),
    subagent_type: z.string().min(1),
    prompt: z.string().min(1),
  });
  return builtIn({
    name: "task",
    description: `Confie une tâche à un autre agent, qui n’a que \`prompt\` pour tout contexte et rend un compte rendu. Plusieurs appels à la fois avancent côte à côte. \`description\` : la tâche en quelques mots. Agents :\n${known.join("\n")}`,
    input: subAgents.background ? input.extend({ background: z.boolean().optional() }) : input,
    parallel: true,
    async run(call, scope: ToolScope) {
      const { description, subagent_type: name, prompt } = call;
      const background = "background" in call && call.background === true;
      if (!subAgents.agents.some((agent) => agent.name === name)) {
        throw new Error(`L’agent « ${name} » n’existe pas.`);
      }
      await scope.require({ permission: "task", patterns: [name] });
      const { sessionID, end } = subAgents.start({
        parent: scope.session,
        agent: name,
        title: `${description} (@${name} subagent)`,
        prompt,
        ...(!background && { signal: scope.signal }),
      });
      const metadata = { sessionId: sessionID, ...(background && { background }) };
      scope.update({ title: description, metadata });
      if (background) return { output: taskTag(sessionID, "running") };
      const { state, text } = await end;
      return { output: taskTag(sessionID, state, text) };
    },
  });
}
