import type { EntityCreateDraft } from "./create-draft";
import { EditorHelpers } from "./editor-helpers";
import { FormFields } from "./form-fields";

/** The form of a record that the bar of the piece will save. */
export const EntityCreateRows = (props: { readonly draft: EntityCreateDraft }) => (
  <>
    <EditorHelpers editor={props.draft.editor} />
    <FormFields
      config={props.draft.editor.config}
      values={props.draft.editor.values()}
      setValue={props.draft.editor.setValue}
      disabled={props.draft.controller.isSaving()}
      messages={props.draft.messages()}
    />
  </>
);
