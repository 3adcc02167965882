import { createUniqueId, For, Show } from "solid-js";
import type { AmountToTell, ToldAmount } from "../../platform/accounting/records/declarations";
import { createTask } from "../forms/task";
import { TypedInput } from "../forms/typed-input";
import { TolvoButton } from "../kit/button/tolvo-button";
import { asWritten, parseTypedAmount } from "../tables/amount";

/** Asks for what the books can't know of a return. */
export function MissingAmounts(props: {
  readonly amounts: readonly AmountToTell[];
  /** By box. */
  readonly typed: Readonly<Record<string, string>>;
  readonly onType: (typed: Readonly<Record<string, string>>) => void;
  readonly onTold: (told: readonly ToldAmount[]) => Promise<void>;
}) {
  const task = createTask();
  const tell = (told: readonly ToldAmount[]) => void task.start(() => props.onTold(told));
  const toldOf = ({ cell_ref, form_code }: AmountToTell, amount: number): ToldAmount => ({
    cell_ref,
    amount: Math.round(amount),
    ...(form_code && { form_code }),
  });
  const told = () =>
    props.amounts.flatMap((one) => {
      const amount = parseTypedAmount(props.typed[one.cell_ref] ?? "");
      return amount === undefined || amount < 0 ? [] : toldOf(one, amount);
    });
  const figures = () => props.amounts.filter(({ isQuestion }) => !isQuestion);
  return (
    <>
      <For each={props.amounts.filter(({ isQuestion }) => isQuestion)}>
        {(question) => (
          <div class="declaration-question">
            <span>{question.label}</span>
            <For
              each={[
                { label: "Oui", amount: 1 },
                { label: "Non", amount: 0 },
              ]}
            >
              {({ label, amount }) => (
                <TolvoButton
                  size="small"
                  disabled={task.running()}
                  onClick={() => tell([toldOf(question, amount)])}
                >
                  {label}
                </TolvoButton>
              )}
            </For>
          </div>
        )}
      </For>
      <Show when={figures().length > 0}>
        <form
          class="declaration-amounts"
          onSubmit={(event) => {
            event.preventDefault();
            if (told().length > 0) tell(told());
          }}
        >
          <For each={figures()}>
            {({ cell_ref, label }) => {
              const id = createUniqueId();
              return (
                <>
                  <label for={id}>{label}</label>
                  <TypedInput
                    id={id}
                    inputmode="decimal"
                    align="right"
                    density="compact"
                    placeholder="0"
                    // Forms take whole euros.
                    value={asWritten(props.typed[cell_ref] ?? "").replace(/,00$/, "")}
                    onType={(text) => props.onType({ [cell_ref]: text })}
                  />
                </>
              );
            }}
          </For>
          <TolvoButton type="submit" size="small" disabled={told().length === 0 || task.running()}>
            Noter
          </TolvoButton>
        </form>
      </Show>
    </>
  );
}
