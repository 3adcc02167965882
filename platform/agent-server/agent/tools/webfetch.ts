import { lookup } from "node:dns/promises";
import { BlockList, isIP } from "node:net";
import { z } from "zod";
import { builtIn, shorten } from "./tool";

const longest = 30_000;
const largest = 5 * 1024 * 1024;

export const webfetch = builtIn({
  name: "webfetch",
  description: "Lit une page du web et en donne le texte.",
  input: z.object({ url: z.url({ protocol: /^https?$/ }) }),
  parallel: true,
  async run({ url }, scope) {
    let address = new URL(url);
    for (let hops = 0; hops < 6; hops += 1) {
      // Programs of this machine and its network trust whoever reaches them.
      const always = await isPrivate(address.hostname);
      if (hops === 0 || always) {
        await scope.require({ permission: "webfetch", patterns: [address.href], always });
      }
      const signal = AbortSignal.any([scope.signal, AbortSignal.timeout(longest)]);
      const response = await fetch(address, { redirect: "manual", signal }).catch(() => {
        throw new Error("Cette page est injoignable.");
      });
      const next = response.headers.get("location");
      if (response.status >= 300 && response.status < 400 && next) {
        await response.body?.cancel();
        address = new URL(next, address);
        if (!/^https?:$/.test(address.protocol)) break;
        continue;
      }
      const text = await readText(response);
      if (!response.ok) throw new Error(`La page a répondu par une erreur (${response.status}).`);
      return { title: address.href, output: shorten(text, "La page est plus longue.") };
    }
    throw new Error("Cette adresse renvoie sans fin à une autre.");
  },
});

async function readText(response: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    chunks.push(chunk);
    size += chunk.length;
    if (size > largest) throw new Error("Cette page est trop lourde.");
  }
  const type = response.headers.get("content-type") ?? "";
  const charset = /charset="?([\w-]+)/i.exec(type)?.[1] ?? "utf-8";
  const text = decoder(charset).decode(Buffer.concat(chunks));
  if (!type.includes("html")) return text;
  const { convert } = await import("html-to-text");
  return convert(text, {
    wordwrap: false,
    selectors: [
      { selector: "img", format: "skip" },
      { selector: "nav", format: "skip" },
    ],
  });
}

function decoder(charset: string): TextDecoder {
  try {
    return new TextDecoder(charset);
  } catch {
    return new TextDecoder();
  }
}

const privateAddresses = new BlockList();
for (const [network, prefix] of [
  ["0.0.0.0", 8],
  ["10.0.0.0", 8],
  ["100.64.0.0", 10],
  ["127.0.0.0", 8],
  ["169.254.0.0", 16],
  ["172.16.0.0", 12],
  ["192.168.0.0", 16],
] as const) {
  privateAddresses.addSubnet(network, prefix, "ipv4");
}
for (const [network, prefix] of [
  ["::", 127],
  ["fc00::", 7],
  ["fe80::", 10],
] as const) {
  privateAddresses.addSubnet(network, prefix, "ipv6");
}

async function isPrivate(hostname: string): Promise<boolean> {
  const host = hostname.replace(/^\[|\]$/g, "");
  const addresses = isIP(host) ? [host] : await resolve(host);
  return addresses.some((address) =>
    privateAddresses.check(address, isIP(address) === 6 ? "ipv6" : "ipv4"),
  );
}

async function resolve(host: string): Promise<string[]> {
  try {
    return (await lookup(host, { all: true })).map(({ address }) => address);
  } catch {
    // Behind a proxy only the proxy may know the name; it doesn't reach this machine.
    return [];
  }
}
