import { errorText } from "../../foundation/values";

/** Words by which the servers tell that the books can't be reached, and nothing was carried out. */
const lostConnection = [
  "connection refused",
  "connection closed",
  "vor-evovuz not connected",
  "operationalerror",
  "db_dsn missing",
  "could not connect",
  "request timed out",
  "operation timed out",
  "transport closed",
  "server closed the connection",
  "terminating connection",
  "no connection to the server",
  "connection reset",
];

const undelivered = ["failed to fetch", "networkerror", "abort"];

const holds = (text: string, fragments: readonly string[]) =>
  fragments.some((fragment) => text.toLowerCase().includes(fragment));

export const isDbConnectionError = (message: string) => holds(message, lostConnection);

const isAbortError = (error: unknown) =>
  typeof error === "object" && error !== null && "name" in error && error.name === "AbortError";

export function isTransientFetchError(error: unknown): boolean {
  const text = errorText(error);
  return isAbortError(error) || isDbConnectionError(text) || holds(text, undelivered);
}

/** Ends a request that takes too long; cleared as soon as it has an answer. */
export function timeoutSignal(timeoutMs: number): { signal: AbortSignal; clear: () => void } {
  const controller = new AbortController();
  const timer = setTimeout(
    () => controller.abort(new DOMException("The operation timed out.", "TimeoutError")),
    timeoutMs,
  );
  return { signal: controller.signal, clear: () => clearTimeout(timer) };
}
