/*
 * Joins an entity editor, a submission and a `DraftController`, so that a bar outside the form can
 * save or cancel a new record. Saving checks `problem`, sends the editor's data, then shows a
 * toast and reports the new id. A refusal is held by the submission, which gives its error to the
 * controller and its field messages to the form.
 */
import { createEffect, on } from "solid-js";
import { useDatabase } from "../../data/context";
import { told } from "../../foundation/plural";
import { showToast } from "../../kit/toast/toast";
import type { DraftController } from "../draft-controller";
import { createEntityEditor, type EditorSource, saveEntity } from "./entity-editor";
import { createSubmission } from "./submission";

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
  function problem() {
    const found = editor.problem();
    // A missing field gets a sentence with its name, such as "« Nom » est obligatoire."; other
    // problems keep their own text.
    return found?.missing
      ? { ...found, text: `«\u00a0${found.missing}\u00a0» est obligatoire.` }
      : found;
  }
  const submission = createSubmission(
    { problem, send: () => saveEntity(database, config, editor.data()) },
    ({ id = "", remarks: description }) => {
      showToast({ variant: "success", title: told(config.label, "créé"), description });
      source.onCreated(id);
    },
  );
  // What was wrong is being put right.
  createEffect(on(editor.values, submission.forgetRefusal));

  const controller: DraftController = {
    label: source.label,
    dirtyCount: () => Object.keys(editor.entered()).length,
    isSaving: submission.isSending,
    error: () => submission.refused()?.error,
    save: submission.submit,
    // Does nothing while the record is being sent, so the draft isn't closed under a running save.
    cancel: () => {
      if (!submission.isSending()) source.onCancel();
      return undefined;
    },
  };
  return { editor, controller, messages: () => submission.refused()?.fields };
}

export type EntityCreateDraft = ReturnType<typeof createEntityCreateDraft>;
