/*
 * Lets the model hand a job to another agent and get its report back as a tagged text. The known
 * agents are written into the description when the tool is built, and the same list is checked
 * again on each call. A call in the foreground waits for the end of the sub-agent; one in the
 * background answers at once with the state `running`.
 */
import { z } from "zod";
import type { Agent } from "../../client/records";
import { type SubAgents, taskTag } from "../sub-agents";
import { builtIn } from "./tool";

const input = z.object({
  description: z.string().min(1),
  subagent_type: z.string().min(1),
  prompt: z.string().min(1),
  background: z.boolean().optional(),
});

export function task(subAgents: SubAgents, agents: readonly Agent[]) {
  const known = agents.map(({ name, description }) => `- ${name} : ${description ?? ""}`);
  // Read once, when the tool is built. It decides both the sentence in the description and the
  // field in the schema, which must agree: the schema is strict and refuses a `background` it
  // doesn't know.
  const mayGoOn = process.env.FERROLIN_EXPERIMENTAL_BACKGROUND_SUBAGENTS === "true";
  return builtIn({
    name: "task",
    description: [
      "Confie une tâche à un autre agent, qui n’a que `prompt` pour tout contexte et rend un compte rendu. Plusieurs appels à la fois avancent côte à côte. `description` : la tâche en quelques mots.",
      ...(mayGoOn
        ? [
            "Avec `background`, tu continues aussitôt, et le compte rendu ne t’arrive qu’avec le prochain message de l’utilisateur : seulement si tu n’en as pas besoin.",
          ]
        : []),
      "Agents :",
      ...known,
    ].join("\n"),
    input: mayGoOn ? input : input.omit({ background: true }),
    parallel: true,
    asksItself: true,
    async run(call, scope) {
      const { description, subagent_type: agent, prompt } = call;
      const background = "background" in call && call.background === true;
      if (!agents.some(({ name }) => name === agent)) {
        throw new Error(`L’agent « ${agent} » n’existe pas.`);
      }
      await scope.require({ permission: "task", patterns: [agent] });
      // In the foreground the sub-agent gets the turn's signal and can stop with it. In the
      // background it gets none, as it is meant to outlast this call.
      const { sessionID, end } = subAgents.start({
        parent: scope.session,
        agent,
        description,
        prompt,
        ...(!background && { signal: scope.signal }),
      });
      const metadata = { sessionId: sessionID, ...(background && { background }) };
      // Told before waiting, so the session of the sub-agent is known while it still works.
      scope.update({ title: description, metadata });
      if (background) return { output: taskTag(sessionID, "running") };
      const { state, text } = await end;
      return { output: taskTag(sessionID, state, text) };
    },
  });
}
