const loopback = ["127.0.0.1", "localhost", "::1"];

/** Keeps what the machine says to itself away from proxies. */
export function ensureLoopbackNoProxy(env: NodeJS.ProcessEnv = process.env): void {
  for (const name of ["NO_PROXY", "no_proxy"]) {
    const hosts = (env[name] ?? "")
      .split(",")
      .map((host) => host.trim())
      .filter((host) => host !== "");
    const known = new Set(hosts.map((host) => host.toLowerCase()));
    env[name] = [...hosts, ...loopback.filter((host) => !known.has(host))].join(",");
  }
}
