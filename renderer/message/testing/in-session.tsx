/*
 * Mounts a piece of a conversation for tests, inside the providers for dialogs, Markdown, session
 * data and routing. The caller gets back the host, the setter to change the store after the first
 * drawing, and the ids of the sessions navigated to, in order.
 */
import { MemoryRouter, Route } from "@solidjs/router";
import type { JSX } from "solid-js";
import { DialogProvider } from "../../kit/dialog/stack";
import { show } from "../../kit/testing";
import type { DirectoryStore } from "../../sync/stores/directory-store";
import { openStore } from "../../sync/testing/open-store";
import { MarkedProvider } from "../../viewers/markdown/context";
import { DataProvider } from "../data";

const models = { sonnet: { name: "Claude Sonnet" } };
const provider = { all: new Map([["anthropic", { id: "anthropic", models }]]) };

/** Shows a piece of a conversation in a session of the folder "/acme". */
export function showInSession(piece: () => JSX.Element, state: Partial<DirectoryStore> = {}) {
  // The given state is spread last, so a test's own `agent` or `provider` replaces the default as
  // a whole and is not merged with it.
  const { store, setStore } = openStore({ agent: [], provider, ...state } as typeof state).target;
  const navigated: string[] = [];
  const host = show(() => (
    <DialogProvider>
      <MarkedProvider>
        <DataProvider
          data={store}
          directory="/acme"
          onNavigateToSession={(id) => navigated.push(id)}
        >
          <MemoryRouter>
            <Route path="*" component={() => piece()} />
          </MemoryRouter>
        </DataProvider>
      </MarkedProvider>
    </DialogProvider>
  ));
  return { host, setStore, navigated };
}
