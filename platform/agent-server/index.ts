/*
 * Offers `listen` as a member of `Server`, beside its types.
 */
import { listen } from "./server";

export type { Listener, ListenOptions } from "./server";

export const Server = { listen };
