import { globalAgent } from "node:https";
import { createSecureContext, rootCertificates } from "node:tls";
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
  const secureContext =
    added.length > 0 ? createSecureContext({ ca: [...rootCertificates, ...added] }) : undefined;
  if (secureContext) Object.assign(globalAgent.options, { secureContext });
  try {
    await applyProxyFromEnv(secureContext && { secureContext });
  } catch (error) {
    warn("failed to load proxy environment", error);
  }
}

async function applyProxyFromEnv(connect: object | undefined): Promise<void> {
  if (!connect && !proxyVariables.some((name) => process.env[name])) return;
  const { EnvHttpProxyAgent, setGlobalDispatcher } = await import("undici");
  setGlobalDispatcher(new EnvHttpProxyAgent({ connect }));
}
