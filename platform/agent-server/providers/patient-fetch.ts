import type { Dispatcher } from "undici";

/**
 * A model on the user's own machine may read a prompt for longer than the five minutes after which
 * the platform gives up. Proxies and certificates stay as they are set for all requests.
 */
export const patientFetch: typeof fetch = async (input, init) => {
  const { getGlobalDispatcher } = await import("undici");
  const usual = getGlobalDispatcher();
  const dispatcher: Pick<Dispatcher, "dispatch"> = {
    dispatch: (options, handler) =>
      usual.dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler),
  };
  return fetch(input, { ...init, dispatcher } as RequestInit);
};
