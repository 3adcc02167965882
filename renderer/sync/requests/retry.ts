/*
 * Runs an operation again, with growing pauses, as long as its failure looks like a lost
 * connection and attempts are left. The operation may run several times, so it must bear
 * repeating.
 */
import { pause } from "../../foundation/pause";

/** What browsers and runtimes say when a request got lost on the way. */
const TRANSIENT_MESSAGES = [
  "load failed",
  "network connection was lost",
  "network request failed",
  "failed to fetch",
  "econnreset",
  "econnrefused",
  "etimedout",
  "socket hang up",
];

export function isTransientError(error: unknown): boolean {
  if (!error) return false;
  // Lower case, because the fragments are written so and runtimes differ: "connect ETIMEDOUT"
  // matches "etimedout".
  const message = String(error instanceof Error ? error.message : error).toLowerCase();
  return TRANSIENT_MESSAGES.some((fragment) => message.includes(fragment));
}

interface RetryOptions {
  readonly attempts?: number;
  readonly delay?: number;
  readonly factor?: number;
  readonly maxDelay?: number;
  readonly retryIf?: (error: unknown) => boolean;
}

/** Reads again after a lost connection; a server's refusal stands. */
export async function retry<Result>(
  operation: () => Promise<Result>,
  options: RetryOptions = {},
): Promise<Result> {
  const { attempts = 3, delay = 500, factor = 2, maxDelay = 10_000 } = options;
  const retryIf = options.retryIf ?? isTransientError;
  for (let attempt = 0; ; attempt++) {
    try {
      // Without await here, a rejection would leave the function past the catch and never be tried
      // again.
      return await operation();
    } catch (error) {
      // The last error is thrown as it came. With attempts at 1 or less the operation still runs
      // once.
      if (attempt + 1 >= attempts || !retryIf(error)) throw error;
      // By default 500 ms, then 1000 ms; with more attempts 2000, 4000 and 8000, and from there on
      // 10000.
      await pause(Math.min(delay * factor ** attempt, maxDelay));
    }
  }
}
