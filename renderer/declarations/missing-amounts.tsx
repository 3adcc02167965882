/*
 * Shows what a return still needs from the user: questions, each answered at once by a button, and
 * figures, told together by one submit. The typed text belongs to the caller: it goes out through
 * onType and comes back through typed, and what is readable, wrong or empty is worked out from it
 * anew. Both ways of telling share one task, so while it runs neither can start another.
 */
import { createUniqueId, For, Show } from "solid-js";
import type { AmountToTell, ToldAmount } from "../../platform/accounting/records/declarations";
import { createTask } from "../forms/task";
import { TypedInput } from "../forms/typed-input";
import { TolvoButton } from "../kit/button/tolvo-button";
import { asWritten, parseTypedAmount, parseTypedNumber } from "../tables/amount";

/** Forms have a box for what comes in less, and none for a minus. */
function read({ unit }: AmountToTell, text: string): number | undefined {
  // Zero is a valid answer. A negative number ends up as undefined, just like text that can't be
  // read.
  const amount = unit ? parseTypedNumber(text) : parseTypedAmount(text);
  return amount === undefined || amount < 0 ? undefined : amount;
}

/** Forms take whole euros. */
const written = ({ unit }: AmountToTell, text: string) =>
  unit ? text.replace(/\s*%\s*$/, "") : asWritten(text).replace(/,00$/, "");

/** Asks for what the books can't know of a return. */
export function MissingAmounts(props: {
  readonly amounts: readonly AmountToTell[];
  /** By box. */
  readonly typed: Readonly<Record<string, string>>;
  /**
   * Carries only the box that changed. The caller has to merge it into what it holds, or the other
   * boxes would lose their text.
   */
  readonly onType: (typed: Readonly<Record<string, string>>) => void;
  readonly onTold: (told: readonly ToldAmount[]) => Promise<void>;
}) {
  const task = createTask();
  const tell = (told: readonly ToldAmount[]) => void task.start(() => props.onTold(told));
  const toldOf = ({ cell_ref, form_code, unit }: AmountToTell, amount: number): ToldAmount => ({
    cell_ref,
    // The books know how a share is rounded.
    amount: unit ? amount : Math.round(amount),
    ...(form_code && { form_code }),
  });
  const figures = () => props.amounts.filter(({ isQuestion }) => !isQuestion);
  // A box that was never typed in and one that holds only spaces both count as empty.
  const textOf = ({ cell_ref }: AmountToTell) => props.typed[cell_ref]?.trim() ?? "";
  // Empty is not wrong: a figure may stay open while others are noted.
  const isWrong = (one: AmountToTell) => textOf(one) !== "" && read(one, textOf(one)) === undefined;
  const told = () =>
    figures().flatMap((one) => {
      // Empty and unreadable text both drop out here, so this list alone can't show that a figure
      // was mistyped. isReady therefore asks isWrong as well; otherwise the rest would be noted
      // without it.
      const amount = read(one, textOf(one));
      return amount === undefined ? [] : toldOf(one, amount);
    });
  // With three boxes filled well and one empty this is true; with one of them unreadable it is
  // false.
  const isReady = () => told().length > 0 && !figures().some(isWrong) && !task.running();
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
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            if (isReady()) tell(told());
          }}
        >
          <For each={figures()}>
            {(figure) => {
              // Ties the label to its input; made per figure, so two forms on one page can't clash
              // even when their boxes have the same reference.
              const id = createUniqueId();
              return (
                <>
                  <label for={id}>{figure.label}</label>
                  <TypedInput
                    id={id}
                    inputmode="decimal"
                    align="right"
                    density="compact"
                    placeholder="0"
                    unit={figure.unit}
                    data-invalid={isWrong(figure) ? "true" : undefined}
                    value={written(figure, textOf(figure))}
                    onType={(text) => props.onType({ [figure.cell_ref]: text })}
                  />
                </>
              );
            }}
          </For>
          <TolvoButton type="submit" size="small" disabled={!isReady()}>
            Noter
          </TolvoButton>
          <Show when={figures().some(isWrong)}>
            <span class="tolvo-canon-message" data-tone="critical" role="alert">
              Nombre positif attendu
            </span>
          </Show>
        </form>
      </Show>
    </>
  );
}
