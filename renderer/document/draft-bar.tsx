import { Show } from "solid-js";
import type { DraftController } from "../forms/draft-controller";
import { TolvoButton } from "../kit/button/tolvo-button";

/** Saves or drops what was changed in a row. */
export const DraftBar = (props: { readonly controller: DraftController }) => {
  const count = () => props.controller.dirtyCount();
  return (
    <div class="document-view-draft" role="status">
      <span>
        {props.controller.label ?? `${count()} modification${count() > 1 ? "s" : ""}`}
        <Show when={props.controller.error()}>
          <small class="tolvo-canon-message" data-tone="critical">
            {props.controller.error()}
          </small>
        </Show>
      </span>
      <TolvoButton
        variant="secondary"
        size="small"
        disabled={props.controller.isSaving()}
        onClick={props.controller.cancel}
      >
        Annuler
      </TolvoButton>
      <TolvoButton
        variant="primary"
        size="small"
        disabled={props.controller.isSaving()}
        onClick={props.controller.save}
      >
        {props.controller.isSaving() ? "Sauvegarde..." : "Sauvegarder"}
      </TolvoButton>
    </div>
  );
};
