import { Show } from "solid-js";
import type { DraftController } from "../forms/draft-controller";
import { counted } from "../foundation/plural";
import { TolvoButton } from "../kit/button/tolvo-button";
import { showToast } from "../kit/toast/toast";

/** Enter in a field with an open list chooses from that. */
const TYPED = 'input:is([type="text"], :not([type])):not([role="combobox"][aria-expanded="true"])';

/** Saves or drops what was changed in a row. */
export const DraftBar = (props: { readonly controller: DraftController }) => {
  const count = () => props.controller.dirtyCount();
  const isAtRest = () => props.controller.isSaving() || isSaved();
  const isSaved = () => props.controller.isSaved?.() === true && count() === 0;
  const changes = () => counted(count(), "modification");
  /** By keys one comes to this button first. */
  function cancel() {
    const title = `${changes()} ${count() > 1 ? "annulées" : "annulée"}`;
    const onClick = props.controller.cancel();
    if (onClick) showToast({ title, duration: 12_000, actions: [{ label: "Rétablir", onClick }] });
  }
  const Actions = () => (
    <>
      <TolvoButton variant="secondary" size="small" disabled={isAtRest()} onClick={cancel}>
        Annuler
      </TolvoButton>
      <TolvoButton
        variant="primary"
        size="small"
        disabled={isAtRest()}
        data-saves
        // The second press of a double click would insist on what the first just held back.
        onClick={(event) => event.detail <= 1 && props.controller.save()}
      >
        {props.controller.isSaving() ? "Sauvegarde..." : "Sauvegarder"}
      </TolvoButton>
    </>
  );
  return (
    <div class="document-view-draft" role="status">
      <Show
        when={props.controller.lost?.()}
        fallback={
          <>
            <span>
              {isSaved() ? "Enregistré" : (props.controller.label ?? changes())}
              <Show when={props.controller.error()}>
                <small class="tolvo-canon-message" data-tone="critical">
                  {props.controller.error()}
                </small>
              </Show>
            </span>
            <Actions />
          </>
        }
      >
        {(typed) => (
          <>
            <span>
              Cette pièce ne se modifie plus
              <small class="tolvo-canon-message" data-tone="warning">
                Votre saisie n'a pas été enregistrée&nbsp;: {typed()}
              </small>
            </span>
            <TolvoButton variant="secondary" size="small" onClick={props.controller.cancel}>
              Fermer
            </TolvoButton>
          </>
        )}
      </Show>
    </div>
  );
};

/** Enter in a field saves what it belongs to: the bar is far away for whoever types. */
export function saveByEnter(event: KeyboardEvent, { isSaving, save }: DraftController) {
  const { target, key, repeat, isComposing, defaultPrevented } = event;
  // A form inside takes it as its own answer.
  const isTyped = target instanceof HTMLInputElement && target.matches(TYPED) && !target.form;
  if (!isTyped || key !== "Enter" || repeat || isComposing || defaultPrevented) return;
  event.preventDefault();
  // What saves itself does so when it is left.
  target.blur();
  target.focus();
  // The field hands over its text first.
  setTimeout(() => isSaving() || save());
}
