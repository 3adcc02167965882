import { useParams } from "@solidjs/router";
import type { Model, Provider } from "../../../platform/agent-server/client";
import { decode64 } from "../../foundation/base64";
import { useServerSync } from "../../sync/bundles/contexts";

/** In the order in which provider screens present them. */
export const popularProviders: readonly string[] = [
  "ferrolin",
  "ferrolin-quarn",
  "anthropic",
  "github-copilot",
  "openai",
  "google",
  "openrouter",
  "vercel",
];

/** Sorts the providers that most people use first; all others stand equal behind them. */
export function providerRank(id: string): number {
  const place = popularProviders.indexOf(id);
  return place < 0 ? popularProviders.length : place;
}

/** The maker's own gateway tells what costs nothing; other providers' prices say little. */
export const isFree = (providerID: string, cost: Model["cost"]): boolean =>
  providerID === "ferrolin" && !cost?.input;

const costs = ({ models }: Provider) => Object.values(models).some(({ cost }) => cost?.input);

/** The AI providers that the agent server knows for the route's folder. */
export function useProviders() {
  const sync = useServerSync();
  const params = useParams<{ dir?: string }>();

  const source = () => {
    const directory = decode64(params.dir);
    const folder = directory ? sync.peek(directory, { bootstrap: false })[0] : undefined;
    return folder?.provider_ready ? folder.provider : sync.data.provider;
  };
  const all = () => source().all;
  const connected = () => [...all().values()].filter(({ id }) => source().connected.includes(id));

  return {
    all,
    default: () => source().default,
    popular: () => [...all().values()].filter(({ id }) => popularProviders.includes(id)),
    connected,
    /** The maker's own gateway is connected without an account: it counts once a model has a price. */
    paid: () =>
      connected()
        .filter((provider) => provider.id !== "ferrolin" || costs(provider))
        .map((provider) => [provider.id, provider] as const),
  };
}
