import type { AssistantMessage, Message, Provider } from "../../../platform/agent-server/client";

const tokenTotal = ({ tokens: { input, output, reasoning, cache } }: AssistantMessage) =>
  input + output + reasoning + cache.read + cache.write;

/** What the latest answer took of its model's context window. */
export function getSessionContextMetrics(
  messages: readonly Message[],
  providers: ReadonlyMap<string, Provider>,
) {
  const message = messages.findLast(
    (each): each is AssistantMessage => each.role === "assistant" && tokenTotal(each) > 0,
  );
  if (!message) return undefined;

  const provider = providers.get(message.providerID);
  const model = provider?.models[message.modelID];
  const limit = model?.limit.context;
  const total = tokenTotal(message);
  return {
    message,
    providerLabel: provider?.name ?? message.providerID,
    modelLabel: model?.name ?? message.modelID,
    limit,
    total,
    /** In per cent; more than a hundred when the window was outgrown. */
    usage: limit ? Math.round((total / limit) * 100) : undefined,
  };
}
