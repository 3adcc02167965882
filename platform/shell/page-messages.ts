/*
 * Routes calls from a page to the functions registered for their channels, using two separate
 * tables: one for requests, which get an answer, and one for sends, which don't. The answer or
 * failure to a request carries its id, by which the page finds the promise that waits for it.
 */
import type { PageMessage, ShellMessage } from "./messages";
import type { PageMessages, ShellWindow } from "./shell";

type Call = Extract<PageMessage, { type: "request" | "send" }>;

export interface MessageRouter extends PageMessages {
  /** Null when the message asks for no answer. */
  dispatch(caller: ShellWindow, call: Call): Promise<ShellMessage | null>;
}

/** Hands each message to what was registered for its channel; every other channel is closed. */
export function createMessageRouter(): MessageRouter {
  const handlers = new Map<string, Parameters<PageMessages["handle"]>[1]>();
  const listeners = new Map<string, Parameters<PageMessages["on"]>[1]>();

  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`Two handlers for the channel ${channel}.`);
      handlers.set(channel, handler);
    },
    on(channel, listener) {
      if (listeners.has(channel)) throw new Error(`Two listeners on the channel ${channel}.`);
      listeners.set(channel, listener);
    },
    async dispatch(caller, call) {
      if (call.type === "send") {
        // A send without a listener is dropped silently. What a listener throws rejects this
        // promise, unlike a handler's error below.
        await listeners.get(call.channel)?.(caller, ...call.args);
        return null;
      }
      const { id, channel, args } = call;
      try {
        const handler = handlers.get(channel);
        if (!handler) throw new Error(`No handler for the channel ${channel}.`);
        // Without the await the value would be a promise, and its rejection would escape the
        // catch.
        return { type: "answer", id, value: await handler(caller, ...args) };
      } catch (error) {
        return {
          type: "failure",
          id,
          message: error instanceof Error ? error.message : `${error}`,
        };
      }
    },
  };
}
