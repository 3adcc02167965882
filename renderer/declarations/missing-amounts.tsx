import { createSignal, createUniqueId, For } from "solid-js";
import type { AmountToTell, ToldAmount } from "../../platform/accounting/records/declarations";
import { createTask } from "../forms/task";
import { TolvoButton } from "../kit/button/tolvo-button";
import { TolvoTextInput } from "../kit/text-field/tolvo-text-input";
import { parseTypedAmount } from "../tables/amount";

/** Asks for what a return can't be computed without. */
export function MissingAmounts(props: {
  readonly amounts: readonly AmountToTell[];
  readonly onTold: (told: readonly ToldAmount[]) => Promise<void>;
}) {
  const [typed, setTyped] = createSignal<Readonly<Record<string, string>>>({});
  const task = createTask();
  const told = () =>
    props.amounts.flatMap(({ cell_ref, form_code }) => {
      const amount = parseTypedAmount(typed()[cell_ref] ?? "");
      if (amount === undefined || amount < 0) return [];
      return { cell_ref, amount: Math.round(amount), ...(form_code && { form_code }) };
    });
  const isTold = () => told().length === props.amounts.length;
  return (
    <form
      class="declaration-amounts"
      onSubmit={(event) => {
        event.preventDefault();
        if (isTold()) void task.start(() => props.onTold(told()));
      }}
    >
      <For each={props.amounts}>
        {({ cell_ref, label }) => {
          const id = createUniqueId();
          return (
            <>
              <label for={id}>{label}</label>
              <TolvoTextInput
                id={id}
                inputmode="decimal"
                align="right"
                density="compact"
                placeholder="0"
                value={typed()[cell_ref] ?? ""}
                onInput={({ currentTarget }) =>
                  setTyped((now) => ({ ...now, [cell_ref]: currentTarget.value }))
                }
              />
            </>
          );
        }}
      </For>
      <TolvoButton type="submit" size="small" disabled={!isTold() || task.running()}>
        Noter
      </TolvoButton>
    </form>
  );
}
