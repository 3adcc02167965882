import { useNavigate } from "@solidjs/router";
import { notTyped } from "../../platform/agent-server/client/typed";
import { useNewSession } from "../composer/sending/new-session";
import { useDatabase } from "../data/context";
import { base64Encode } from "../foundation/base64";
import { useLocal } from "../state/models/local";
import { useSDK } from "../sync/bundles/contexts";
import { resolveWorkContext } from "./scope/work-context";

/** Sends requests that the user chose on a screen instead of writing them. */
export function createAgentRequests() {
  const { client, directory } = useSDK();
  const local = useLocal();
  const database = useDatabase();
  const navigate = useNavigate();
  const beginSession = useNewSession();

  /** The agent and the model that are asked, if both are there. */
  function currentChoice() {
    const agent = local.agent.current()?.name;
    const model = local.model.current();
    const variant = local.model.variant.current();
    if (!agent || !model) return undefined;
    return { agent, id: model.id, providerID: model.provider.id, ...(variant && { variant }) };
  }
  type Choice = NonNullable<ReturnType<typeof currentChoice>>;

  async function send(sessionID: string, text: string, { id, providerID, ...choice }: Choice) {
    const model = { providerID, modelID: id };
    const parts = [{ type: "text" as const, text, metadata: notTyped }];
    await client.session.promptAsync({ sessionID, ...choice, model, parts });
  }

  return {
    /** False when there is no agent or no model to ask. */
    async inSession(sessionID: string, text: string): Promise<boolean> {
      const choice = currentChoice();
      if (choice) await send(sessionID, text, choice);
      return choice !== undefined;
    },

    /** The session is shown before the agent is asked; it works on the period, if one is named. */
    async inNewSession(text: string, periodId?: string | null): Promise<boolean> {
      const choice = currentChoice();
      if (!choice) return false;
      const { agent: _, ...model } = choice;
      const context = resolveWorkContext(
        periodId ? { kind: "period", periodId } : { kind: "global" },
        database.workContextOptions(),
      );
      const session = await beginSession({ model, context });
      navigate(`/${base64Encode(directory)}/session/${session.id}`);
      await database.ensureRemoteWorkContextSynced(context, { sessionId: session.id });
      await send(session.id, text, choice);
      return true;
    },
  };
}

export type AgentRequests = ReturnType<typeof createAgentRequests>;
