/*
 * Lists the suppliers for which a rule remembers a rate, and lets the user change or forget each
 * rate. The rates form a kept record of their own, keyed by pattern id, whose changes are saved as
 * one UPDATE_PATTERN call per supplier. Forgetting a supplier bypasses that record with a
 * DELETE_PATTERN call, then drops the entry from the record and waits for the reading.
 */
import { For, Show } from "solid-js";
import type { McpToolResult } from "../../../data/calls/answers";
import { createKeptRecord, type KeptRecord } from "../../../forms/kept-record";
import { NumberField } from "../../../forms/number-field";
import { createTask } from "../../../forms/task";
import { tellChange } from "../../../forms/tell-change";
import { IconButton } from "../../../kit/button/icon-button";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { SettingsSection } from "../../blocks/blocks";
import type { CompanyReading } from "../../company-reads";
import { suppliersOf } from "./rule-list";
import type { RuleRecord } from "./rule-record";

/**
 * Percentages by pattern_id.
 */
type Rates = Readonly<Record<string, number>>;

/** The rates that a rule remembers, by the id under which each is kept. */
export const createRatesRecord = (reading: CompanyReading, rule: RuleRecord["value"]) =>
  createKeptRecord<Rates>({
    reading,
    id: () => `rates of ${rule()?.key}`,
    stored() {
      // Without a rule the result is undefined, not an empty set of rates. A pattern without a
      // rate counts as 0.
      const of = rule();
      return (
        of && Object.fromEntries(suppliersOf(of).map((one) => [one.pattern_id, one.rate ?? 0]))
      );
    },
    async save(_, changed, { mcpCall }) {
      // Stands as the result when nothing has changed and no call is made.
      let answer: McpToolResult = { status: "OK" };
      for (const [pattern_id, rate] of Object.entries(changed as Rates)) {
        const params = { pattern_id, rate };
        // Calls run one after another and stop at the first answer that isn't OK. If the second of
        // three fails, the first stays saved, the third is never sent and the failure is returned.
        if (answer.status === "OK") {
          answer = await mcpCall("qualification_action", { action: "UPDATE_PATTERN", params });
        }
      }
      return answer;
    },
  });

/** What the user once chose for a supplier counts without being asked again. */
export function RememberedSuppliers(props: {
  reading: CompanyReading;
  rule: RuleRecord["value"];
  rates: KeptRecord<Rates>;
}) {
  const task = createTask();
  const suppliers = () => suppliersOf(props.rule() ?? {});
  // Rows are keyed by id because strings stay equal across readings, whereas new pattern objects
  // would make For rebuild the rows, and with them the input in use.
  const ids = () => suppliers().map(({ pattern_id }) => pattern_id);

  const forget = (pattern_id: string) =>
    task.start(async () => {
      const params = { pattern_id };
      const answer = await tellChange(props.reading.books(), ({ mcpCall }) =>
        mcpCall("qualification_action", { action: "DELETE_PATTERN", params }),
      );
      // Only this supplier's entry is dropped, and only once the deletion has succeeded; edits to
      // other rates stay.
      if (answer) props.rates.forget(pattern_id);
      // Awaited inside the task, after a failed deletion too, so the task doesn't end before the
      // reading has arrived.
      await props.reading.arrived();
    });

  return (
    <Show when={ids().length > 0}>
      <SettingsSection title="Fournisseurs mémorisés">
        <For each={ids()}>
          {(id) => {
            // Looked up anew at each use, since the row holds only an id; it is undefined once the
            // supplier has left the list.
            const name = () => suppliers().find(({ pattern_id }) => pattern_id === id)?.supplier;
            return (
              <SettingsRow title={name()} description="Taux mémorisé pour ce fournisseur.">
                <NumberField
                  aria-label={`Taux pour ${name()}`}
                  unit="%"
                  value={props.rates.value()?.[id] ?? 0}
                  onNumber={(rate) => props.rates.type({ [id]: rate })}
                  onLeave={props.rates.settle}
                />
                <IconButton
                  icon="close-small"
                  variant="ghost"
                  aria-label={`Oublier ${name()}`}
                  disabled={task.running()}
                  onClick={() => void forget(id)}
                />
              </SettingsRow>
            );
          }}
        </For>
      </SettingsSection>
    </Show>
  );
}
