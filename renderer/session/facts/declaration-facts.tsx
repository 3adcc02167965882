import { createEffect, createMemo, For, Show } from "solid-js";
import type { FiscalObligationRow } from "../../../platform/accounting/records/declarations";
import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import { useDatabase } from "../../data/context";
import { declarationArtifactTab } from "../../data/tabs";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";
import { formatDisplay } from "../../tables/date-field/days";
import { Deadline } from "./deadline";

export interface DeclarationsScreenProps {
  readonly inventory: WorkflowInventory | null;
  readonly openTab: (tab: string) => void;
}

const isOpen = ({ status }: FiscalObligationRow) => status !== "FILED" && status !== "EXEMPT";

/** What is to be filed, the first due first; then what was filed, the last first. */
function byUrgency(one: FiscalObligationRow, other: FiscalObligationRow): number {
  const order = (one.due_date ?? "9999").localeCompare(other.due_date ?? "9999");
  return Number(isOpen(other)) - Number(isOpen(one)) || (isOpen(one) ? order : -order);
}

/** What is filed for a scope, with the return where it is prepared. */
export function DeclarationFacts(props: DeclarationsScreenProps) {
  const { workContextOptions, loadWorkContextOptions } = useDatabase();
  const periodOf = (id: string | null) =>
    workContextOptions().find(({ periodId }) => periodId === id)?.label;
  // Names of closed periods are read only where they are shown.
  createEffect(() => {
    if (rows().some(({ obligation }) => !periodOf(obligation.period_id))) {
      void loadWorkContextOptions({ includeClosed: true });
    }
  });
  const rows = createMemo(() => {
    const { obligations = [], declarations = [] } = props.inventory ?? {};
    const returnOf = (row: (typeof obligations)[number]) =>
      declarations.findLast(
        ({ form_code, period_id }) => form_code === row.form_code && period_id === row.period_id,
      );
    return obligations
      .toSorted(byUrgency)
      .map((obligation) => ({ obligation, declaration: returnOf(obligation) }));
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
                    periodOf(obligation.period_id),
                    obligation.declaration_status_label,
                    !isOpen(obligation) &&
                      obligation.due_date &&
                      `échéance ${formatDisplay(obligation.due_date)}`,
                  ]
                    .filter(Boolean)
                    .join(" · ")}
                </small>
                <Show when={isOpen(obligation)}>
                  <Deadline day={obligation.due_date} />
                </Show>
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
