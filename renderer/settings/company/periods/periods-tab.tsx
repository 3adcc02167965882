/*
 * Shows a company's periods grouped by exercise, one period in detail, or the form that makes a
 * new one. A single reading feeds it: its rows become `periods`, which gives the list, the ids and
 * the record looked up by id, and the actions are built on that same reading. `part` holds which
 * screen is on show, and the rows, the way back and a finished creation all move through it.
 */
import { createEffect, createMemo, For, Show, useContext } from "solid-js";
import { SettingsEmpty, SettingsSection } from "../../blocks/blocks";
import { SettingsOpenRow } from "../../blocks/open-row";
import { useCompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { ListTab } from "../record/list-tab";
import { ClosedDay, createPart } from "../record/part";
import { InitializePeriodView } from "./initialize-period";
import type { NewPeriodType } from "./new-period";
import { createPeriodActions } from "./period-actions";
import { PeriodDetailView } from "./period-detail";
import {
  closedPeriodOf,
  groupPeriodsByExercise,
  periodListDescription,
  readPeriodRows,
} from "./period-list";
import { periodListLabel } from "./periods";

/** The company's exercises, and what is declared in each. */
export function SettingsPeriods() {
  const books = useCompanyBooks();
  const reading = createCompanyRead(books, "periods");
  // Falls back to the list when the books change or a tab of the settings is pressed.
  const part = createPart(books);
  const actions = createPeriodActions(reading);
  // Empty until a first value has come, so the list, the ids and the lookup need no case of their
  // own for that.
  const periods = createMemo(() => readPeriodRows(reading.value() ?? []));

  // Read once, outside tracking: a day set later isn't followed here.
  let day = useContext(ClosedDay)();
  // The rows may come after the tab is set up, so the day is kept until a period is found for it,
  // and the search runs again as `periods` changes.
  createEffect(() => {
    const closed = day && closedPeriodOf(periods(), day);
    if (!closed) return;
    // Used up before the period is shown: otherwise each later change of `periods` would open it
    // again over whatever is on screen. Once unset, the next run stops before it reads `periods`
    // and no longer follows it.
    day = undefined;
    part.show(closed.id);
  });

  async function initialize(type: NewPeriodType, month: string) {
    const answer = await actions.initialize(type, month);
    // Without an answer the form stays on show. With one, the list stands in until the new id is
    // among `ids`.
    if (answer) part.show(answer.period_id);
  }

  return (
    <ListTab
      title="Périodes"
      description="Exercices et sous-périodes déclaratives. Consultez l'historique et gérez clôture ou réouverture."
      addLabel="Initialiser"
      busy={actions.running() !== undefined}
      reading={reading}
      part={part}
      ids={periods().map(({ id }) => id)}
      newRecord={() => (
        <InitializePeriodView
          busy={actions.running() !== undefined}
          onBack={part.showList}
          onInitialize={(type, month) => void initialize(type, month)}
        />
      )}
      record={(id) => (
        <Show when={periods().find((period) => period.id === id())}>
          {(period) => (
            <PeriodDetailView
              period={period()}
              running={actions.running()}
              onBack={part.showList}
              onClose={() => void actions.close(id())}
              onReopen={(reason) => actions.reopen(id(), reason)}
              onSetManaged={(elsewhere) => void actions.setManagedExternally(id(), elsewhere)}
            />
          )}
        </Show>
      )}
    >
      <For
        each={groupPeriodsByExercise(periods())}
        fallback={<SettingsEmpty title="Aucune période enregistrée." />}
      >
        {(group) => (
          <SettingsSection title={group.title}>
            <For each={group.periods}>
              {(period) => (
                <SettingsOpenRow
                  record={period.id}
                  title={periodListLabel(period)}
                  description={periodListDescription(period)}
                  onOpen={() => part.show(period.id)}
                />
              )}
            </For>
          </SettingsSection>
        )}
      </For>
    </ListTab>
  );
}
