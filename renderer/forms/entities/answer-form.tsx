import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { plainReason } from "../../data/plain-reason";
import { type Fields, isSame } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import type { EntityConfig } from "./entity-config";
import { FormFields } from "./form-fields";
import {
  buildInitialValues,
  collectData,
  type FieldProblem,
  isFieldVisible,
  typedText,
  validateFields,
} from "./form-values";

interface KeptAnswer {
  /** The question as it was: typed for another one, it answers nothing. */
  readonly asked: Fields;
  readonly typed: Fields;
}

/** Asks what a question of the books wants to know, and hands the answer on. */
export function AnswerForm(props: {
  readonly config: EntityConfig;
  readonly initialValues: Fields;
  /** Where what is typed outlives the form, which goes with the fold that it stands in. */
  readonly kept: {
    readonly read: () => KeptAnswer | undefined;
    readonly write: (answer: KeptAnswer | undefined) => void;
  };
  /** The question went away, answered by others, with this typed in its form. */
  readonly onUnsent: (typed: string) => void;
  /** Gives why it wasn't taken, if so. */
  readonly onSubmit: (data: Fields) => Promise<string | undefined>;
}) {
  const kept = props.kept.read();
  const begun = kept && isSame(kept.asked, props.initialValues) ? kept.typed : {};
  const [typed, setTyped] = createSignal<Fields>(begun);
  const values = () => ({
    ...buildInitialValues(props.config.fields, props.initialValues),
    ...typed(),
  });
  const [isSending, setSending] = createSignal(false);
  const [error, setError] = createSignal<string>();
  const [problem, setProblem] = createSignal<FieldProblem>();
  /** What was typed, for when the question is gone. */
  let said = typedText(props.config.fields, begun);
  let isGone = false;
  const tellUnsent = () => said && props.onUnsent(said);
  onCleanup(() => {
    isGone = true;
    if (!isSending()) tellUnsent();
  });

  /** The question as it was when the books took its answer. Asked anew, it begins with what they know by then. */
  const [answered, setAnswered] = createSignal<Fields>();
  createEffect(() => {
    if (!answered() || answered() === props.initialValues) return;
    setAnswered();
    setTyped({});
  });

  function enter(key: string, value: unknown) {
    setProblem();
    setAnswered();
    const now = setTyped((before) => ({ ...before, [key]: value }));
    said = typedText(props.config.fields, now);
    props.kept.write({ asked: props.initialValues, typed: now });
  }
  async function submit() {
    const fields = props.config.fields.filter((field) => isFieldVisible(field, values()));
    const found = setProblem(validateFields(fields, values()));
    setError(found?.text);
    if (found) return;
    setSending(true);
    const asked = props.initialValues;
    const refused = await props.onSubmit(collectData(fields, values())).catch(plainReason);
    if (refused && isGone) tellUnsent();
    if (!refused) {
      setAnswered(asked);
      props.kept.write(undefined);
    }
    setError(refused);
    setSending(false);
  }
  return (
    <form
      class="entity-form"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <FormFields
        config={props.config}
        values={values()}
        setValue={enter}
        messages={new Map(problem() && [[problem()?.place.join(".") ?? "", [""]]])}
      />
      <div class="entity-form-actions">
        <Show when={error()}>
          <span class="tolvo-canon-message" data-tone="critical" role="alert">
            {error()}
          </span>
        </Show>
        <TolvoButton type="submit" variant="primary" size="small" disabled={isSending()}>
          {isSending() ? "Validation..." : "Valider"}
        </TolvoButton>
      </div>
    </form>
  );
}
