/*
 * Connects the store requests of pages to the settings stores. Each handler opens its store by the
 * name the page sent, and answerRequests registers them all by the storeRequests table. Values are
 * read as text, whatever type was stored.
 */
import type { StoreApi } from "../../bridge/api";
import { storeRequests } from "../../bridge/methods";
import { changedText } from "../../bridge/stored-changes";
import type { PageMessages } from "../../platform/shell/shell";
import { answerRequests, type Handlers } from "../requests";
import type { SettingsStores } from "./stores";

/** The settings stores, as pages use them. */
export function registerStoreIpc(messages: PageMessages, stores: SettingsStores): void {
  const textOf = (store: string, key: string): string | null => {
    const value = stores.open(store).get(key) ?? null;
    // Strings pass unchanged and other values become JSON: a stored true is read as "true", a
    // missing key as null.
    return typeof value === "string" || value === null ? value : JSON.stringify(value);
  };
  const handlers: Handlers<StoreApi, typeof storeRequests> = {
    storeGet: (_caller, store, key) => {
      try {
        return textOf(store, key);
      } catch {
        // Opening a store throws on an invalid name such as "../default.dat"; a reading page gets
        // null for it, as for a missing key.
        return null;
      }
    },
    storeSet: (_caller, store, key, value) => stores.open(store).set(key, value),
    storeChange: (_caller, store, key, changes) => {
      // Without a usable text to change, the result is undefined: nothing is written, and false
      // tells the page to send the whole value.
      const text = changedText(textOf(store, key), changes);
      if (text !== undefined) stores.open(store).set(key, text);
      return text !== undefined;
    },
    storeDelete: (_caller, store, key) => stores.open(store).delete(key),
    storeClear: (_caller, store) => stores.open(store).clear(),
    storeKeys: (_caller, store) => stores.open(store).keys(),
    storeLength: (_caller, store) => stores.open(store).keys().length,
  };
  answerRequests(messages, storeRequests, handlers);
}
