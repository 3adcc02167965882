/*
 * Draws the rows that fill a form in one go: a company search when the config asks for it, and a
 * list of existing records when the editor offers one. What is picked goes straight to the editor,
 * which does the filling; with neither on offer, nothing is drawn.
 */
import { createUniqueId, Show } from "solid-js";
import { Combobox } from "../../kit/select/combobox";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { CompanySelector } from "./company-selector";
import type { EntityEditor } from "./entity-editor";

/** Ways to fill a form at once: the public register, or a record that is there. */
export function EditorHelpers(props: { readonly editor: EntityEditor }) {
  // Names the combobox by the title of its row, through `aria-labelledby`.
  const titleId = createUniqueId();
  // Kept as functions so that the markup follows the editor: the row can appear, and its options
  // change, after the first drawing.
  const isOffered = () => props.editor.existing.isOffered();
  const options = () => props.editor.existing.options();
  return (
    <Show when={props.editor.config.searchCompany || isOffered()}>
      <div class="tolvo-canon-fieldrows" data-helps="">
        <Show when={props.editor.config.searchCompany}>
          <CompanySelector onSelect={props.editor.selectCompany} />
        </Show>
        <Show when={isOffered()}>
          <SettingsRow
            title="Pré-remplir depuis un existant"
            titleId={titleId}
            description={props.editor.config.searchExisting?.placeholder}
          >
            <Combobox
              options={options()}
              onSelect={(option) => option && props.editor.existing.take(option.value)}
              placeholder="Choisir..."
              variant="secondary"
              triggerVariant="settings"
              triggerProps={{ "aria-labelledby": titleId }}
            />
          </SettingsRow>
        </Show>
      </div>
    </Show>
  );
}
