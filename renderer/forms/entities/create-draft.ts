import { createEffect, createSignal, on } from "solid-js";
import { useDatabase } from "../../data/context";
import { plainReason } from "../../data/plain-reason";
import { showToast } from "../../kit/toast/toast";
import type { DraftController } from "../draft-controller";
import {
  createEntityEditor,
  type EditorSource,
  type Refused,
  refusedBy,
  saveEntity,
} from "./entity-editor";

interface CreateDraftSource extends Omit<EditorSource, "isNew"> {
  readonly label: string;
  readonly onCreated: (id: string) => void;
  readonly onCancel: () => void;
}

/** A record that is being written down beside the others, and saved by the bar of its piece. */
export function createEntityCreateDraft(source: CreateDraftSource) {
  const { config } = source;
  const database = useDatabase();
  const editor = createEntityEditor({ ...source, isNew: true });
  const [isSaving, setSaving] = createSignal(false);
  const [refused, setRefused] = createSignal<Refused>();
  // What was wrong is being put right.
  createEffect(on(editor.values, () => setRefused(undefined)));

  async function create() {
    if (isSaving()) return;
    const problem = editor.problem();
    if (problem) return void setRefused(refusedBy(problem));
    setRefused(undefined);
    setSaving(true);
    try {
      const result = await saveEntity(database, config, editor.data());
      if (!result.ok) return void setRefused(refusedBy(result.error, result.validationErrors));
      showToast({ variant: "success", title: `${config.label} créé(e)` });
      source.onCreated(result.id ?? "");
    } catch (failure) {
      setRefused(refusedBy(plainReason(failure)));
    } finally {
      setSaving(false);
    }
  }
  const controller: DraftController = {
    label: source.label,
    dirtyCount: () => Object.keys(editor.entered()).length,
    isSaving,
    error: () => refused()?.error,
    save: () => void create(),
    cancel: () => {
      if (!isSaving()) source.onCancel();
    },
  };
  return { editor, controller, messages: () => refused()?.fields };
}

export type EntityCreateDraft = ReturnType<typeof createEntityCreateDraft>;
