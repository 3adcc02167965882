/*
 * Asks servers for their health and turns refusals, time-outs and failed connections into an
 * unhealthy answer instead of a rejection. A single check may retry within one time limit. A cache
 * for the whole module lets callers with the same address, credentials and transport share a
 * check, and the polling hook goes through that cache before it writes the answers to its store by
 * server key.
 */
import { type Accessor, createEffect, onCleanup } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { usePlatform } from "../../foundation/platform/context";
import { createSdkForServer, type ServerAddress, ServerConnection } from "./connection";

export interface ServerHealth {
  readonly healthy: boolean;
  readonly version?: string;
}

const defaultTimeoutMs = 30_000;
/**
 * Retries after the first try, so one check sends at most three requests.
 */
const defaultRetryCount = 2;
const defaultRetryDelayMs = 100;
const cacheMs = 750;
const pollMs = 10_000;

/**
 * Compared with a message in lower case, so these must be in lower case too.
 */
const passing = ["network", "fetch", "econnreset", "econnrefused", "enotfound", "timedout"];

/** Whether asking again may help: only where the server was not reached. */
function retryable(error: unknown, signal?: AbortSignal): boolean {
  if (signal?.aborted || !(error instanceof Error)) return false;
  if (error.name === "AbortError" || error.name === "TimeoutError") return false;
  const message = error.message.toLowerCase();
  // fetch rejects with a TypeError when the network fails; the fragments catch other transports
  // that report it in their message.
  return error instanceof TypeError || passing.some((fragment) => message.includes(fragment));
}

function wait(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const abort = () => {
      clearTimeout(timer);
      reject(new DOMException("Aborted", "AbortError"));
    };
    const timer = setTimeout(() => {
      // The signal outlives this wait, so a listener left behind would pile up with each retry.
      signal?.removeEventListener("abort", abort);
      resolve();
    }, ms);
    // A signal that is already aborted fires no further event, so it has to be asked. The timer
    // must exist by then, because the handler clears it.
    if (signal?.aborted) abort();
    else signal?.addEventListener("abort", abort, { once: true });
  });
}

type Transport = typeof fetch;

/** One bounded question with a short retry; a server that can't be reached is an answer too. */
export async function checkServerHealth(
  server: ServerAddress,
  transport?: Transport,
): Promise<ServerHealth> {
  // Made once before the loop, so the limit spans all tries and the waits between them, not each
  // request.
  const signal = AbortSignal.timeout(defaultTimeoutMs);
  // A password that no request can carry fails here, too.
  const ask = async () => createSdkForServer({ server, fetch: transport, signal }).global.health();
  for (let attempt = 0; ; attempt++) {
    const { data, error } = await ask().catch((error: unknown) => ({
      data: undefined,
      error,
    }));
    if (data) return { healthy: data.healthy === true, version: data.version };
    if (attempt >= defaultRetryCount || !retryable(error, signal)) return { healthy: false };
    // The wait grows with each try: 100 ms, then 200 ms. If the time limit ends it early, the
    // answer is unhealthy.
    const waited = await wait(defaultRetryDelayMs * (attempt + 1), signal).then(
      () => true,
      () => false,
    );
    if (!waited) return { healthy: false };
  }
}

interface CachedCheck {
  at: number;
  /**
   * While this is false the check is shared however long it has run; its age counts only from the
   * answer on.
   */
  done: boolean;
  readonly transport?: Transport;
  readonly promise: Promise<ServerHealth>;
}

const healthCache = new Map<string, CachedCheck>();

/** Callers share a running check, and its answer for a moment after. */
export function useCheckServerHealth() {
  const transport = usePlatform().fetch as Transport | undefined;

  return (server: ServerAddress): Promise<ServerHealth> => {
    // The credentials are part of the key, so a changed password gets a check of its own at once.
    const key = [server.url, server.username ?? "", server.password ?? ""].join("\n");
    const known = healthCache.get(key);
    const fresh = known && (!known.done || performance.now() - known.at < cacheMs);
    if (fresh && known.transport === transport) return known.promise;

    const promise = checkServerHealth(server, transport);
    const check: CachedCheck = { at: performance.now(), done: false, transport, promise };
    healthCache.set(key, check);
    // Sets the age back to zero when the answer comes: a check that took five seconds is still
    // shared for another 750 ms.
    const settle = () => Object.assign(check, { at: performance.now(), done: true });
    promise.then(settle, settle);
    return promise;
  };
}

/** Keeps the health of the listed servers current while the switch is on. */
export function useServerHealth(
  servers: Accessor<readonly ServerConnection[]>,
  enabled: Accessor<boolean>,
) {
  const check = useCheckServerHealth();
  const [health, setHealth] = createStore<Record<string, ServerHealth>>({});

  createEffect(() => {
    const listed = servers();
    if (!enabled()) {
      // Merging a plain empty object would leave the old entries in the store; reconcile removes
      // them.
      setHealth(reconcile({}));
      return;
    }
    let alive = true;
    const refresh = async () => {
      const answers = await Promise.all(
        listed.map(async (server) => {
          const key = ServerConnection.key(server);
          const answer = await check(server.http);
          // Shown as soon as it arrives, so that a slow server does not hold up the others.
          if (alive) setHealth(key, reconcile(answer));
          return [key, answer] as const;
        }),
      );
      // Once all have answered, the whole record is replaced, which drops servers that are no
      // longer listed.
      if (alive) setHealth(reconcile(Object.fromEntries(answers)));
    };
    const poll = () => void refresh().catch(() => {});
    poll();
    const timer = setInterval(poll, pollMs);
    onCleanup(() => {
      // Checks under way are not cancelled, so this flag keeps their late answers out of the
      // store.
      alive = false;
      clearInterval(timer);
    });
  });

  return health;
}
