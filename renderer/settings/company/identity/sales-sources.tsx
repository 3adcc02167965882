import { createMemo, createSignal, Index, Show } from "solid-js";
import { formatDay } from "../../../../platform/accounting/records/days";
import {
  type CountsInvoices,
  type InTill,
  invoicesCounted,
} from "../../../../platform/accounting/records/sales-sources";
import { remarksOf } from "../../../data/calls/answers";
import { createTask } from "../../../forms/task";
import { tellChange } from "../../../forms/tell-change";
import { tellDone } from "../../../forms/tell-done";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { TolvoDateInput } from "../../../tables/date-field/date-input";
import { SettingsSection } from "../../blocks/blocks";
import type { CompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { answersBySource, type SourceAnswers } from "./source-answers";

type Which = CountsInvoices["which"];

const labels: Readonly<Record<Which, string>> = {
  all: "Toutes",
  paid: "Celles payées sur place ou par carte",
  none: "Aucune",
};
const options = invoicesCounted.map((value) => ({ value, label: labels[value] }));

/** What the owner was asked once of his till, card service or shop on the net: all its papers follow it. */
export function SalesSources(props: { books: CompanyBooks }) {
  const reading = createCompanyRead(props.books, "sales-sources");
  const sources = createMemo(() => answersBySource(reading.value() ?? []));
  const services = createMemo(() =>
    (reading.value() ?? []).flatMap(({ id, name, in_till }) =>
      in_till.map((told) => ({ id, name, told })),
    ),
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
          <Index each={sources()}>{(source) => <SourceRow {...props} source={source()} />}</Index>
        </SettingsSection>
      </Show>
      <Show when={services().length > 0}>
        <SettingsSection
          title="Relevés de ventes"
          description={"Si votre caisse a déjà leurs ventes, elles ne comptent qu’une fois."}
        >
          <Index each={services()}>
            {(service) => <ServiceRow {...props} service={service()} />}
          </Index>
        </SettingsSection>
      </Show>
    </>
  );
}

const inTillOptions = [
  { value: "same", label: "Aussi dans la caisse" },
  { value: "keep", label: "D’autres ventes" },
] as const;

function ServiceRow(props: {
  books: CompanyBooks;
  service: { readonly id: string; readonly name: string; readonly told: InTill };
}) {
  const task = createTask();
  const save = (answer: InTill["answer"]) =>
    task.start(async () => {
      const { id, told } = props.service;
      const patch = { in_till: { ...told, answer } };
      await tellChange(props.books(), ({ mcpCall }) =>
        mcpCall("entity_action", { action: "PATCH", entity: "third_party", params: { id, patch } }),
      );
    });
  return (
    <SettingsSelectRow
      title={props.service.name}
      description={`Comme «\u00a0${props.service.told.says}\u00a0»`}
      options={[...inTillOptions]}
      current={props.service.told.answer}
      disabled={task.running()}
      onSelect={(answer) => void save(answer)}
    />
  );
}

function SourceRow(props: { books: CompanyBooks; source: SourceAnswers }) {
  const [next, setNext] = createSignal<Which>();
  const [since, setSince] = createSignal("");
  const task = createTask();

  const save = (which: Which, day?: string) =>
    task.start(async () => {
      const { id, says } = props.source;
      const counts_invoices = { which, says, since: day };
      const answer = await tellChange(props.books(), ({ mcpCall }) =>
        mcpCall("entity_action", {
          action: "PATCH",
          entity: "third_party",
          params: { id, patch: { counts_invoices } },
        }),
      );
      if (!answer) return;
      choose(undefined);
      // Months that were declared twice, and what becomes of their VAT.
      tellDone("Réponse enregistrée", remarksOf(answer));
    });

  function choose(which: Which | undefined) {
    setNext(which === props.source.last.which ? undefined : which);
    setSince("");
  }

  const present = () => {
    const { last, former } = props.source;
    return last.since && former
      ? `Depuis le ${formatDay(last.since)}. Avant\u00a0: ${labels[former.which].toLowerCase()}.`
      : undefined;
  };
  return (
    <>
      <SettingsSelectRow
        title={props.source.name}
        description={present()}
        options={options}
        current={next() ?? props.source.last.which}
        disabled={task.running()}
        onSelect={choose}
      />
      {/* A mistake is put right from the start, another program isn't: nothing is changed before he says which. */}
      <Show when={next()}>
        {(which) => (
          <SettingsRow
            title={"Depuis quand\u00a0?"}
            description="La date du changement, si votre caisse ou votre logiciel a changé."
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
                  onClick={() => void save(which())}
                >
                  Depuis toujours
                </TolvoButton>
              }
            >
              {(day) => (
                <TolvoButton
                  variant="primary"
                  disabled={task.running()}
                  onClick={() => void save(which(), day())}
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
