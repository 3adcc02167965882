import type { StoreApi } from "../../bridge/api";
import { storeRequests } from "../../bridge/methods";
import type { PageMessages } from "../../platform/shell/shell";
import { answerRequests, type Handlers } from "../requests";
import type { SettingsStores } from "./stores";

/** The settings stores, as pages use them. */
export function registerStoreIpc(messages: PageMessages, stores: SettingsStores): void {
  const handlers: Handlers<StoreApi, typeof storeRequests> = {
    storeGet: (_caller, store, key) => {
      try {
        const value = stores.open(store).get(key) ?? null;
        return typeof value === "string" || value === null ? value : JSON.stringify(value);
      } catch {
        return null;
      }
    },
    storeSet: (_caller, store, key, value) => stores.open(store).set(key, value),
    storeDelete: (_caller, store, key) => stores.open(store).delete(key),
    storeClear: (_caller, store) => stores.open(store).clear(),
    storeKeys: (_caller, store) => stores.open(store).keys(),
    storeLength: (_caller, store) => stores.open(store).keys().length,
  };
  answerRequests(messages, storeRequests, handlers);
}
