/*
 * Settles which agent and which model answer a message. Both functions go from the most specific
 * wish to a general fallback, and throw a `RequestError` in French when nothing fits.
 */
import type { ModelRef, Session, UserMessage } from "../client/records";
import type { AgentDefinition, AgentHost } from "../host";
import type { Providers } from "../providers";
import { RequestError } from "../request-error";
import { lastUserMessage } from "./conversation";

/** The agent of that name, else the one that users speak with. */
export function chooseAgent({ config }: AgentHost, name: string | undefined): AgentDefinition {
  // A given name matches an agent of whatever mode; without one, the first primary agent is taken.
  const agent = config
    .agents()
    .find((agent) => (name ? agent.name === name : agent.mode === "primary"));
  if (agent) return agent;
  throw new RequestError(
    "BadRequestError",
    `L’agent «\u00a0${name ?? "principal"}\u00a0» n’existe pas.`,
  );
}

/** The model asked for, else the agent's, the conversation's, the configured or any other one. */
export function chooseModel(
  { config, conversations }: AgentHost,
  providers: Providers,
  session: Session,
  agent: AgentDefinition,
  asked: { model?: ModelRef | undefined; variant?: string | undefined },
): UserMessage["model"] {
  const configured = config.config().model;
  const chosen =
    asked.model ??
    agent.model ??
    lastUserMessage(conversations.messages(session.id))?.model ??
    (typeof configured === "string" ? parseModel(configured) : configured) ??
    providers.firstModel();
  if (!chosen) {
    throw new RequestError(
      "ProviderAuthError",
      "Aucun fournisseur de modèles n’est connecté. Ajoutez-en un dans Paramètres, «\u00a0Fournisseurs\u00a0».",
    );
  }
  const { providerID, modelID } = providers.model(chosen);
  // The agent's variant applies only if its own model reference was chosen. The comparison is by
  // identity, so an equal model asked for explicitly doesn't bring it along.
  const variant = asked.variant ?? (chosen === agent.model ? agent.variant : undefined);
  return { providerID, modelID, ...(variant && { variant }) };
}

function parseModel(text: string): ModelRef {
  // Only the first slash separates: "test/a/b" gives provider "test" and model "a/b".
  const [providerID = "", ...modelID] = text.split("/");
  return { providerID, modelID: modelID.join("/") };
}
