import { type Accessor, createEffect, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import type { ModelRef } from "../../../platform/agent-server/client";
import { pathKey, ScopedKey } from "../../foundation/storage/keys";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { isRecord, recordOf } from "../../foundation/values";
import { WORKSPACE_KEY } from "../live-state";
import type { VariantChoice } from "./variants";

/** With what a session's prompts are answered. */
export interface Selection {
  readonly agent?: string;
  readonly model?: ModelRef;
  readonly variant?: VariantChoice;
}

/** Older releases kept one more choice for the whole folder among those of its sessions. */
export function migrateSelections(stored: unknown): unknown {
  if (!isRecord(stored)) return { session: {} };
  if (isRecord(stored.session)) return { session: stored.session };
  const { [WORKSPACE_KEY]: _folder, ...session } = recordOf(stored.pick);
  return { session };
}

/** Choices on their way to sessions that were created for other folders. */
const handoffs = new Map<string, Selection>();

/** What was chosen for the session on screen, or for the one that its first prompt will create. */
export function createSelections(input: {
  scope: string;
  directory: string;
  sessionID: Accessor<string | undefined>;
}) {
  const { scope, directory, sessionID } = input;
  const [store, setStore, , ready] = persisted(
    {
      ...Persist.serverWorkspace(scope, directory, "model-selection", ["model-selection.v1"]),
      migrate: migrateSelections,
    },
    createStore<{ session: Record<string, Selection | undefined> }>({ session: {} }),
  );
  const [draft, setDraft] = createSignal<Selection>();
  const handoffKey = (folder: string, id: string) => ScopedKey.from(scope, pathKey(folder), id);

  createEffect(() => {
    const id = sessionID();
    if (!id || !ready()) return;
    const key = handoffKey(directory, id);
    const handedOver = handoffs.get(key);
    if (handedOver && !store.session[id]) setStore("session", id, { ...handedOver });
    handoffs.delete(key);
  });

  function current(): Selection | undefined {
    const id = sessionID();
    return id ? (store.session[id] ?? handoffs.get(handoffKey(directory, id))) : draft();
  }

  return {
    current,
    set({ agent, model, variant }: Selection) {
      const selection = { agent, model, variant };
      const id = sessionID();
      if (id) setStore("session", id, selection);
      else setDraft(selection);
    },
    reset: () => void setDraft(undefined),
    /** Gives the draft's choice to the session that it became. */
    promote(folder: string, id: string, selection: Selection) {
      if (pathKey(folder) === pathKey(directory)) setStore("session", id, selection);
      else handoffs.set(handoffKey(folder, id), selection);
      setDraft(undefined);
    },
    /** Takes up what a session was last asked with, unless the user chose something for it. */
    async restore(id: string, selection: Selection) {
      await ready.promise;
      if (sessionID() === id && !current()) setStore("session", id, selection);
    },
  };
}
