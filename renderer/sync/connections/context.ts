/*
 * Holds the servers the app knows, which of them is active, their passwords and their projects.
 * The record of servers is persisted, while passwords go to the platform's secrets and a store in
 * memory, and are joined to their connections again whenever the list is computed. Passwords can
 * be looked up only once the persisted record has loaded, so readiness waits for both and for an
 * active key that is not empty.
 */
import { batch, createMemo, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import { usePlatform } from "../../foundation/platform/context";
import { ServerScope } from "../../foundation/storage/keys";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { createSimpleContext } from "../../kit/context";
import { ServerConnection, serverName } from "./connection";
import {
  nextServerAfterRemoval,
  normalizeConnection,
  resolveServerList,
  splitPassword,
  storedUrl,
  storeServer,
  toConnection,
  withPassword,
} from "./server-list";
import {
  createServerProjects,
  migrateCanonicalLocalServerState,
  type ServerProjects,
  type ServerRecord,
} from "./server-projects";

interface ServerInput {
  /** The page's own connections. */
  readonly servers: readonly ServerConnection[];
  readonly defaultServer: string;
  /** Where an earlier release filed the local server's state. */
  readonly canonicalLocalServer?: string;
}

const secretName = (key: string) => `server-password:${key}`;

export const { provider: ServerProvider, use: useServer } = createSimpleContext({
  name: "Server",
  init: (props: ServerInput) => {
    const { secrets } = usePlatform();
    const [active, setActive] = createSignal(props.defaultServer);
    const [passwords, setPasswords] = createStore<Record<string, string | undefined>>({});
    const [passwordsRead, setPasswordsRead] = createSignal(false);
    const [store, setStore, initial, storeReady] = persisted(
      {
        ...Persist.global("server", ["server.v3"]),
        migrate: (value) => migrateCanonicalLocalServerState(value, props.canonicalLocalServer),
      },
      createStore<ServerRecord>({ list: [], projects: {}, lastProject: {} }),
    );

    // The copy in memory changes at once, so the list has the password without waiting; the
    // returned promise covers only the protected store. An empty or missing password deletes the
    // secret.
    function rememberPassword(key: string, password: string | undefined) {
      setPasswords(key, password);
      return password ? secrets.set(secretName(key), password) : secrets.delete(secretName(key));
    }

    async function readPasswords() {
      // Before the record has loaded, the list may still be the empty default, and no password
      // would be looked up.
      await initial;
      // One secret that can't be read must not hold back the others or the flag below.
      await Promise.allSettled(
        store.list.map(toConnection).map(async (connection) => {
          const key = ServerConnection.key(connection);
          const [bare, password] = splitPassword(connection);
          if (!password) {
            setPasswords(key, (await secrets.get(secretName(key))) ?? undefined);
            return;
          }
          // An older release left the password in the record: it moves to the protected store.
          await rememberPassword(key, password);
          // Comes after the awaited write: if that fails, this line is skipped and the record
          // keeps the password. The list is read afresh, since other entries may have changed it
          // during the wait.
          setStore("list", storeServer(store.list, bare));
        }),
      );
      setPasswordsRead(true);
    }
    void readPasswords();

    const list = createMemo(() =>
      resolveServerList({
        stored: store.list.map((entry) => {
          const connection = toConnection(entry);
          return withPassword(connection, passwords[ServerConnection.key(connection)]);
        }),
        props: props.servers,
      }),
    );
    const current = createMemo(
      () => list().find((server) => ServerConnection.key(server) === active()) ?? list()[0],
    );

    const scope = (key = active()) => ServerScope.fromServerKey(key, props.canonicalLocalServer);
    // The key is a function so that the scope is worked out at each call: one caller follows the
    // active server, the other stays with a fixed key.
    const projectsOf = (key: () => string) =>
      createServerProjects({ scope: () => scope(key()), store, setStore });
    const projectsByKey = new Map<string, ServerProjects>();

    return {
      ready: () => storeReady() && passwordsRead() && active() !== "",
      isLocal: () => ServerConnection.local(current()),
      get key() {
        return active();
      },
      get name() {
        return serverName(current());
      },
      get list() {
        return list();
      },
      get current() {
        return current();
      },
      setActive,
      add(connection: ServerConnection): ServerConnection | undefined {
        const normalized = normalizeConnection(connection);
        // A blank address leaves the record, the passwords and the active server as they were.
        if (!normalized) return undefined;
        const [stored, password] = splitPassword(normalized);
        const key = ServerConnection.key(stored);
        // In one batch, effects see the password, the list entry and the active key change
        // together, never a new active key without its entry.
        batch(() => {
          void rememberPassword(key, password);
          setStore("list", storeServer(store.list, stored));
          setActive(key);
        });
        return normalized;
      },
      remove(key: string) {
        // The default server if it is still listed without this key, otherwise the first one left.
        const next = nextServerAfterRemoval(list(), key, props.defaultServer);
        batch(() => {
          setStore("list", (entries) => entries.filter((entry) => storedUrl(entry) !== key));
          if (active() === key) setActive(next);
        });
        void rememberPassword(key, undefined);
      },
      scope,
      projects: {
        ...projectsOf(active),
        forServer(key: string): ServerProjects {
          const projects = projectsByKey.get(key) ?? projectsOf(() => key);
          projectsByKey.set(key, projects);
          return projects;
        },
      },
    };
  },
});
