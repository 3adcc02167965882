import { globalAgent } from "node:https";
import { createSecureContext, type SecureContext } from "node:tls";
import { addedAuthorities } from "./certificates";
import { ensureLoopbackNoProxy } from "./loopback";

const proxyVariables = ["http_proxy", "HTTP_PROXY", "https_proxy", "HTTPS_PROXY"];

/**
 * Lets this process's own requests trust the system's authorities and take the proxies of the
 * environment. Most machines need neither, and then nothing is loaded: this runs at every start.
 */
export async function applyNetworkSettings(
  warn: (message: string, error: unknown) => void,
): Promise<void> {
  ensureLoopbackNoProxy();
  const added = await addedAuthorities().catch((error: unknown) => {
    warn("failed to load system certificates", error);
    return [];
  });
  const trust = added.length > 0 ? { secureContext: trusting(added) } : undefined;
  Object.assign(globalAgent.options, trust);
  try {
    await applyProxyFromEnv(trust);
  } catch (error) {
    warn("failed to load proxy environment", error);
  }
}

/** Added one by one: naming the whole list anew costs a tenth of a second. */
function trusting(authorities: string[]): SecureContext {
  const secureContext = createSecureContext();
  for (const authority of authorities) secureContext.context.addCACert(authority);
  return secureContext;
}

async function applyProxyFromEnv(
  connect: { secureContext: SecureContext } | undefined,
): Promise<void> {
  if (!connect && !proxyVariables.some((name) => process.env[name])) return;
  const { EnvHttpProxyAgent, setGlobalDispatcher } = await import("undici");
  setGlobalDispatcher(new EnvHttpProxyAgent({ connect }));
}
