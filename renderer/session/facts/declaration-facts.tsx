/*
 * Shows the filing obligations of an inventory as a list, pairing each with the last declaration
 * found for its form and period. Obligations are sorted, paired in one memo and rendered from
 * there, so the list and the period lookup work from the same rows. A focus from outside marks the
 * matching rows and scrolls to the first of them once it is present. Buttons open a prepared file
 * in a tab or start a preparation, whose progress is held in one flag for the whole list.
 */
import { createEffect, createMemo, createSignal, For, on, Show } from "solid-js";
import {
  declarationFormCodesForTab,
  type FiscalObligationRow,
} from "../../../platform/accounting/records/declarations";
import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import type { ActionPlan } from "../../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../../data/context";
import { declarationArtifactTab } from "../../data/tabs";
import { canBePrepared } from "../../declarations/can-be-prepared";
import { tellDeclarationStep } from "../../declarations/declaration-step";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";
import { formatDisplay } from "../../tables/date-field/days";
import { Deadline } from "../../workflow/deadline";
import type { DeclarationFocus } from "../review/review-state";

interface DeclarationsScreenProps {
  readonly inventory: WorkflowInventory | null;
  readonly actionPlan: ActionPlan | null;
  /** The declarations that were asked for. */
  readonly focus: DeclarationFocus | null;
  readonly openTab: (tab: string) => void;
}

/**
 * Counts by exclusion: a status other than these two, even one added later, is treated as still to
 * be filed.
 */
const isOpen = ({ status }: FiscalObligationRow) => status !== "FILED" && status !== "EXEMPT";

/** What is to be filed, the first due first; then what was filed, the last first. */
function byUrgency(one: FiscalObligationRow, other: FiscalObligationRow): number {
  // Dates are compared as text, which orders them correctly only when they start with the year. A
  // missing date counts as "9999", so among open rows it comes after "2025-04-24".
  const order = (one.due_date ?? "9999").localeCompare(other.due_date ?? "9999");
  // An open row against a filed one gives 0 - 1 = -1 and goes first. Two rows of the same kind
  // give 0, so the date decides, with its sign turned for filed or exempt ones.
  return Number(isOpen(other)) - Number(isOpen(one)) || (isOpen(one) ? order : -order);
}

/**
 * A focus without a form code matches nothing, even when its period is right. Otherwise the row's
 * own code matches, as does a code that its form shares a tab with.
 */
const isAskedFor = ({ form_code, period_id }: FiscalObligationRow, focus: DeclarationFocus) =>
  period_id === focus.periodId &&
  focus.formCode !== null &&
  [form_code, ...declarationFormCodesForTab(form_code)].includes(focus.formCode);

/** What is filed for a scope, with the return where it is prepared. */
export function DeclarationFacts(props: DeclarationsScreenProps) {
  const { workContextOptions, loadWorkContextOptions, declarationPrepare } = useDatabase();
  // Gives undefined for a period that isn't among the loaded options, which the effect below takes
  // as the sign to load the closed ones.
  const periodOf = (id: string | null) =>
    workContextOptions().find(({ periodId }) => periodId === id)?.label;
  // Names of closed periods are read only where they are shown.
  createEffect(() => {
    // Effects run after the component's body, so reading rows here works although it is declared
    // further down. The check runs again when the rows or the loaded options change.
    if (rows().some(({ obligation }) => !periodOf(obligation.period_id))) {
      void loadWorkContextOptions({ includeClosed: true });
    }
  });
  const rows = createMemo(() => {
    // An inventory that is still null reads as two empty lists.
    const { obligations = [], declarations = [] } = props.inventory ?? {};
    // Several declarations may share a form and a period; the last one in the inventory's order is
    // taken.
    const returnOf = (row: (typeof obligations)[number]) =>
      declarations.findLast(
        ({ form_code, period_id }) => form_code === row.form_code && period_id === row.period_id,
      );
    // toSorted works on a copy, so the inventory in the props keeps its order. The pairs are new
    // objects at each run, so the list items are built anew whenever the inventory changes.
    return obligations
      .toSorted(byUrgency)
      .map((obligation) => ({ obligation, declaration: returnOf(obligation) }));
  });

  // Shared by all rows: while one return is being prepared, every "Préparer" button is disabled,
  // so a second one can't be started from here.
  const [isPreparing, setPreparing] = createSignal(false);
  async function prepare({ form_code, period_id }: FiscalObligationRow) {
    setPreparing(true);
    // The call is already running when it is handed over; awaiting the step keeps the buttons
    // disabled until its outcome has been told.
    await tellDeclarationStep(
      declarationPrepare(period_id ?? "", form_code),
      "Déclaration préparée",
    );
    setPreparing(false);
  }

  let list: HTMLUListElement | undefined;
  // Stays null until a row matches, so a focus that arrives before the inventory still takes
  // effect later. It returns the focus object itself: reloaded rows under the same focus leave the
  // memo unchanged and don't scroll the list again.
  const asked = createMemo(() => {
    const { focus } = props;
    return focus && rows().some(({ obligation }) => isAskedFor(obligation, focus)) ? focus : null;
  });
  createEffect(
    on(asked, (focus) => {
      // Runs after the rows have been drawn, so aria-current is already set by the same test. Only
      // the first marked row is sought, and "nearest" leaves the list still if that row is in
      // view.
      if (focus) list?.querySelector("[aria-current]")?.scrollIntoView({ block: "nearest" });
    }),
  );

  return (
    <Show
      when={rows().length > 0}
      fallback={<PlaceState state="empty" message="Aucune déclaration pour ce périmètre." />}
    >
      <ul data-slot="fact-list" ref={list}>
        <For each={rows()}>
          {({ obligation, declaration }) => (
            <li
              aria-current={props.focus && isAskedFor(obligation, props.focus) ? "true" : undefined}
            >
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
              <Show when={canBePrepared(obligation, props.actionPlan)}>
                <TolvoButton
                  size="small"
                  disabled={isPreparing()}
                  onClick={() => void prepare(obligation)}
                >
                  Préparer
                </TolvoButton>
              </Show>
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}
