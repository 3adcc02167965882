/*
 * Lists the assets that a sale took out, each with a button to undo the choice while the piece is
 * editable. Taking one back changes the asset itself, and onSaved then lets the parent catch up.
 */
import { For, Show } from "solid-js";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { useDatabase } from "../data/context";
import { tellFailure } from "../forms/failure";
import { createTask } from "../forms/task";
import { TolvoButton } from "../kit/button/tolvo-button";

/** What left the company with a sale; if it was another one, the piece asks again which. */
export function SoldEquipment(props: {
  readonly assets: DocumentDetail["sold_assets"];
  readonly isEditable: boolean;
  readonly onSaved: () => void;
}) {
  const database = useDatabase();
  // Shared by all rows: while one asset is being taken back, the buttons of the others are
  // disabled too.
  const task = createTask();
  const takeBack = (id: string) =>
    task.start(async () => {
      // Null clears the disposal date, which undoes the sale on the asset.
      const result = await database.patchEntity("fixed_asset", id, { disposal_date: null });
      if (result.ok) props.onSaved();
      else tellFailure(result.error);
    });
  return (
    <For each={props.assets}>
      {({ id, label }) => (
        <p class="piece-sold">
          {label}
          <Show when={props.isEditable}>
            <TolvoButton
              variant="secondary"
              size="small"
              disabled={task.running()}
              onClick={() => void takeBack(id)}
            >
              Ce n'est pas celle-ci
            </TolvoButton>
          </Show>
        </p>
      )}
    </For>
  );
}
