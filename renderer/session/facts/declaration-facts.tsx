import { createMemo, For, Show } from "solid-js";
import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import { declarationArtifactTab } from "../../data/tabs";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";
import { formatDisplay } from "../../tables/date-field/days";

export interface DeclarationsScreenProps {
  readonly inventory: WorkflowInventory | null;
  readonly openTab: (tab: string) => void;
}

/** What is filed for a scope, with the return where it is prepared. */
export function DeclarationFacts(props: DeclarationsScreenProps) {
  const rows = createMemo(() => {
    const { obligations = [], declarations = [] } = props.inventory ?? {};
    const returnOf = (row: (typeof obligations)[number]) =>
      declarations.findLast(
        ({ form_code, period_id }) => form_code === row.form_code && period_id === row.period_id,
      );
    return obligations.map((obligation) => ({ obligation, declaration: returnOf(obligation) }));
  });
  return (
    <Show
      when={rows().length > 0}
      fallback={<PlaceState state="empty" message="Aucune déclaration pour ce périmètre." />}
    >
      <ul data-slot="fact-list">
        <For each={rows()}>
          {({ obligation, declaration }) => (
            <li>
              <span data-slot="fact-text">
                {obligation.form_label}
                <small>
                  {[
                    obligation.declaration_status_label,
                    obligation.due_date && `échéance ${formatDisplay(obligation.due_date)}`,
                  ]
                    .filter(Boolean)
                    .join(" · ")}
                </small>
              </span>
              <span data-slot="fact-end">{declaration?.payable_display}</span>
              <Show when={declaration?.artifact_url ? declaration : undefined}>
                {(prepared) => (
                  <TolvoButton
                    size="small"
                    onClick={() =>
                      props.openTab(
                        declarationArtifactTab(
                          prepared().id,
                          prepared().artifact_filename ?? prepared().form_label,
                        ),
                      )
                    }
                  >
                    Ouvrir
                  </TolvoButton>
                )}
              </Show>
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}
