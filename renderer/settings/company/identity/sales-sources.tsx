import { createMemo, createSignal, Index, Show } from "solid-js";
import { type Day, formatDay } from "../../../../platform/accounting/records/days";
import type { SourceAnswer } from "../../../../platform/accounting/records/sales-sources";
import { remarksOf } from "../../../data/calls/answers";
import { createTask } from "../../../forms/task";
import { tellChange } from "../../../forms/tell-change";
import { tellDone } from "../../../forms/tell-done";
import { joined } from "../../../foundation/values";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { TolvoDateInput } from "../../../tables/date-field/date-input";
import { SettingsSection } from "../../blocks/blocks";
import type { CompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { toldOfSources } from "./source-answers";

/** What the owner was asked once of his till, card service or shop on the net: all its papers follow it. */
export function SalesSources(props: { books: CompanyBooks }) {
  const reading = createCompanyRead(props.books, "sales-sources");
  const told = createMemo(() => toldOfSources(reading.value() ?? []));
  const save = (id: string, answer: SourceAnswer) =>
    tellChange(props.books(), ({ mcpCall }) =>
      mcpCall("entity_action", {
        action: "PATCH",
        entity: "sales_source",
        params: { id, patch: { answer } },
      }),
    );
  return (
    <Show when={told().length > 0}>
      <SettingsSection
        title="Caisse et encaissements"
        description={
          "Ce que comptent aussi leurs totaux\u00a0: ces ventes ne comptent qu’une fois."
        }
      >
        <Index each={told()}>
          {(one) => (
            <AnswerRow
              title={one().title}
              description={one().description}
              options={one().options}
              current={one().last.answer}
              since={one().last.since}
              former={one().former?.answer}
              onSave={(answer, since) =>
                save(one().source, { about: one().last.about, answer, since })
              }
            />
          )}
        </Index>
      </SettingsSection>
    </Show>
  );
}

function AnswerRow<Value extends string>(props: {
  readonly title: string;
  readonly description?: string | null;
  readonly options: readonly { readonly value: Value; readonly label: string }[];
  readonly current: Value;
  /** The day from which this holds, and what did before. */
  readonly since: Day | undefined;
  readonly former: Value | undefined;
  readonly onSave: (value: Value, since: Day | undefined) => ReturnType<typeof tellChange>;
}) {
  const [next, setNext] = createSignal<Value>();
  const [since, setSince] = createSignal("");
  const task = createTask();

  const save = (value: Value, day?: Day) =>
    task.start(async () => {
      const answer = await props.onSave(value, day);
      if (!answer) return;
      choose(undefined);
      // Months that were declared twice, and what becomes of their VAT.
      tellDone("Réponse enregistrée", remarksOf(answer));
    });

  function choose(value: Value | undefined) {
    setNext(() => (value === props.current ? undefined : value));
    setSince("");
  }

  const former = () => props.options.find(({ value }) => value === props.former)?.label;
  const present = () =>
    props.since && former()
      ? `Depuis le ${formatDay(props.since)}. Avant\u00a0: ${former()?.toLowerCase()}.`
      : undefined;
  return (
    <>
      <SettingsSelectRow
        title={props.title}
        description={joined(props.description, present())}
        options={props.options}
        current={next() ?? props.current}
        disabled={task.running()}
        onSelect={choose}
      />
      {/* A mistake is put right from the start, another program isn't: nothing is changed before he says which. */}
      <Show when={next()}>
        {(value) => (
          <SettingsRow
            title={"Depuis quand\u00a0?"}
            description={
              "À dire pour enregistrer\u00a0: la date du changement, si votre caisse ou votre logiciel a changé."
            }
          >
            <TolvoDateInput
              aria-label={"Depuis quand\u00a0?"}
              value={since()}
              disabled={task.running()}
              onCommit={setSince}
            />
            <Show
              when={since()}
              fallback={
                <TolvoButton
                  variant="secondary"
                  disabled={task.running()}
                  onClick={() => void save(value())}
                >
                  Depuis toujours
                </TolvoButton>
              }
            >
              {(day) => (
                <TolvoButton
                  variant="primary"
                  disabled={task.running()}
                  onClick={() => void save(value(), day())}
                >
                  Enregistrer
                </TolvoButton>
              )}
            </Show>
          </SettingsRow>
        )}
      </Show>
    </>
  );
}
