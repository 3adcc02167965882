import { createMemo, createSignal, Index, Show } from "solid-js";
import { type Day, formatDay } from "../../../../platform/accounting/records/days";
import { invoicesCounted } from "../../../../platform/accounting/records/sales-sources";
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
import { answersOf } from "./source-answers";

const invoiceLabels = {
  all: "Toutes",
  paid: "Celles payées sur place ou par carte",
  none: "Aucune",
} as const;
const invoiceOptions = invoicesCounted.map((value) => ({ value, label: invoiceLabels[value] }));

const inTillOptions = [
  { value: "same", label: "Aussi dans la caisse" },
  { value: "keep", label: "D’autres ventes" },
] as const;

/** What the owner was asked once of his till, card service or shop on the net: all its papers follow it. */
export function SalesSources(props: { books: CompanyBooks }) {
  const reading = createCompanyRead(props.books, "sales-sources");
  const rows = () => reading.value() ?? [];
  const sources = createMemo(() => rows().flatMap((row) => answersOf(row, row.told)));
  const services = createMemo(() => rows().flatMap((row) => answersOf(row, row.in_till)));
  const save = (id: string, patch: object) =>
    tellChange(props.books(), ({ mcpCall }) =>
      mcpCall("entity_action", { action: "PATCH", entity: "third_party", params: { id, patch } }),
    );
  return (
    <>
      <Show when={sources().length > 0}>
        <SettingsSection
          title="Caisse et encaissements"
          description={
            "Lesquelles de vos factures sont aussi dans leurs totaux\u00a0: elles ne comptent qu’une fois."
          }
        >
          <Index each={sources()}>
            {(source) => (
              <AnswerRow
                title={joined(source().name, source().last.says)}
                options={invoiceOptions}
                current={source().last.which}
                since={source().last.since}
                former={source().former?.which}
                onSave={(which, since) => {
                  const { id, last } = source();
                  return save(id, { counts_invoices: { which, says: last.says, since } });
                }}
              />
            )}
          </Index>
        </SettingsSection>
      </Show>
      <Show when={services().length > 0}>
        <SettingsSection
          title="Relevés de ventes"
          description={"Si votre caisse a déjà leurs ventes, elles ne comptent qu’une fois."}
        >
          <Index each={services()}>
            {(service) => (
              <AnswerRow
                title={service().name}
                description={service().last.paper}
                options={inTillOptions}
                current={service().last.answer}
                since={service().last.since}
                former={service().former?.answer}
                onSave={(answer, since) => {
                  const { id, last } = service();
                  return save(id, { in_till: { answer, says: last.says, since } });
                }}
              />
            )}
          </Index>
        </SettingsSection>
      </Show>
    </>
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
