/*
 * Fetches a web page as text, following redirects by hand so that each new address can be judged
 * before it is contacted. For each hop the tool asks the user where needed, looks the name up,
 * asks again if it leads into a private range, and hands those very addresses to `load`. `load`
 * returns either the next address or the page's text, under a limit of time and size. Behind a
 * proxy the connection isn't pinned to the looked-up addresses.
 */
import type { LookupAddress } from "node:dns";
import { lookup } from "node:dns/promises";
import { globalAgent } from "node:https";
import { BlockList, isIP } from "node:net";
import type { Response } from "undici";
import { z } from "zod";
import { builtIn, shorten } from "./tool";

/**
 * Milliseconds for one hop, reading the body included; `load` starts a new timer each time.
 */
const longest = 30_000;
const largest = 5 * 1024 * 1024;

export const webfetch = builtIn({
  name: "webfetch",
  description: "Lit une page du web et en donne le texte.",
  input: z.object({ url: z.url({ protocol: /^https?$/ }) }),
  parallel: true,
  asksItself: true,
  async run({ url }, scope) {
    let address = new URL(url);
    // Six requests at most, which means the first address and up to five redirects.
    for (let hops = 0; hops < 6; hops += 1) {
      const ask = (pattern: string, evenIfAllowed: boolean) =>
        scope.require({ permission: "webfetch", patterns: [pattern], evenIfAllowed });
      // Programs of this machine and its network trust whoever reaches them.
      const known = withoutLookup(address.hostname);
      const isPrivate = known?.some(isPrivateAddress) ?? false;
      // The first address is asked for in any case. Later ones are asked for only when they are
      // private, and then even if a standing permission exists.
      if (hops === 0 || isPrivate) await ask(address.href, isPrivate);
      // Only now: a name that is looked up can itself carry a secret away.
      const places = known ?? (await lookUp(address.hostname));
      // Skipped when the address was already known as private, so that the user isn't asked twice
      // for one hop.
      if (!isPrivate && places.some(isPrivateAddress)) {
        await ask(`${address.href} (réseau local)`, true);
      }
      const page = await load(address, places, scope.signal);
      if (page.next === undefined) {
        return { title: address.href, output: shorten(page.text, "La page est plus longue.") };
      }
      address = new URL(page.next, address);
      if (!/^https?:$/.test(address.protocol)) break;
    }
    throw new Error("Cette adresse renvoie sans fin à une autre.");
  },
});

type Page = { next: string } | { next?: undefined; text: string };

async function load(address: URL, places: LookupAddress[], stopped: AbortSignal): Promise<Page> {
  const { Agent, fetch } = await import("undici");
  const agent = isBehindProxy() ? undefined : new Agent({ connect: connectionTo(places) });
  const signal = AbortSignal.any([stopped, AbortSignal.timeout(longest)]);
  try {
    const response = await fetch(address, {
      redirect: "manual",
      signal,
      ...(agent && { dispatcher: agent }),
    }).catch(() => {
      throw new Error("Cette page est injoignable.");
    });
    const next = response.headers.get("location");
    if (response.status >= 300 && response.status < 400 && next) {
      // The body of a redirect isn't read; cancelling releases it.
      await response.body?.cancel();
      return { next };
    }
    if (!response.ok) throw new Error(`La page a répondu par une erreur (${response.status}).`);
    return { text: await readText(response) };
  } catch (error) {
    // The order matters: a stopped turn must surface as an abort, not as a slow page. After that,
    // an aborted signal can only mean the timer, and anything else keeps its own message.
    stopped.throwIfAborted();
    throw signal.aborted ? new Error("Cette page met trop de temps à répondre.") : error;
  } finally {
    // Runs after the text has been read in full, since destroying the agent breaks its open
    // connections.
    await agent?.destroy();
  }
}

/** To the addresses that were judged: a moment later the name may lead elsewhere. */
function connectionTo(places: LookupAddress[]) {
  // A connector of its own doesn't take over the options of the global HTTPS agent, so
  // certificates set there are passed on by hand.
  const { secureContext } = globalAgent.options;
  return {
    ...(secureContext && { secureContext }),
    // An empty list fails the connection, which `load` reports as an unreachable page.
    lookup: (
      _name: string,
      _options: object,
      done: (error: Error | null, places: LookupAddress[]) => void,
    ) => done(places.length > 0 ? null : new Error("unknown name"), places),
  };
}

function isBehindProxy(): boolean {
  // Matches either case, such as `HTTPS_PROXY` or `http_proxy`; a variable set to an empty string
  // doesn't count.
  return Object.entries(process.env).some(([name, value]) => value && /^https?_proxy$/i.test(name));
}

async function readText(response: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    chunks.push(chunk);
    size += chunk.length;
    // Counted while reading, so a huge or endless body is given up soon after the limit, whatever
    // length its headers claim.
    if (size > largest) throw new Error("Cette page est trop lourde.");
  }
  const type = response.headers.get("content-type") ?? "";
  // `text/html; charset="iso-8859-1"` gives `iso-8859-1`; without a charset the bytes are read as
  // UTF-8.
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
    // Throws on a label it doesn't know. UTF-8 then stands in, and a misspelt charset still gives
    // a page.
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
// A prefix of 127 leaves one bit open and so covers exactly `::` and `::1`.
for (const [network, prefix] of [
  ["::", 127],
  ["fc00::", 7],
  ["fe80::", 10],
] as const) {
  privateAddresses.addSubnet(network, prefix, "ipv6");
}

function isPrivateAddress({ address, family }: LookupAddress): boolean {
  return privateAddresses.check(address, family === 6 ? "ipv6" : "ipv4");
}

/** Names that say themselves where they lead. */
function withoutLookup(hostname: string): LookupAddress[] | undefined {
  // A URL keeps the brackets of an IPv6 host, and `isIP` wants them gone: `[::1]` becomes `::1`.
  // It returns 4, 6 or, for a name, 0.
  const host = hostname.replace(/^\[|\]$/g, "");
  const family = isIP(host);
  if (family) return [{ address: host, family }];
  // Also matches `app.localhost` and `localhost.`, but not `mylocalhost`. `undefined` tells the
  // caller that a lookup is needed.
  return /(^|\.)localhost\.?$/.test(host) ? [{ address: "127.0.0.1", family: 4 }] : undefined;
}

async function lookUp(host: string): Promise<LookupAddress[]> {
  try {
    return await lookup(host, { all: true });
  } catch {
    // Behind a proxy only the proxy may know the name; it doesn't reach this machine.
    return [];
  }
}
