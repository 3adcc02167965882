import { createEffect, onMount, type ParentProps } from "solid-js";
import { TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { firstFocusable } from "../../kit/focusable";

interface FormStepProps {
  isRefused?: boolean;
  /** Whether something would be lost, also of the steps before it. */
  isEntered: boolean;
  /** The id of its form, for the button that sends it. */
  form?: string;
  onSubmit?: () => void;
}

/** The fields of a step. The keyboard goes on in the first, and in the one that was refused. */
export function FormStep(props: ParentProps<FormStepProps>) {
  let fields!: HTMLDivElement;
  onMount(() => firstFocusable(fields)?.focus());
  createEffect(() => {
    // Dates mark the frame around their field.
    const refused = "input:is([data-invalid], [data-invalid] *)";
    if (props.isRefused) fields.querySelector<HTMLElement>(refused)?.focus();
  });
  return (
    <TolvoDialogBody
      class="tolvo-canon-fieldrows"
      ref={(element) => {
        fields = element;
      }}
    >
      <form
        id={props.form}
        data-entered={props.isEntered}
        onSubmit={(event) => {
          event.preventDefault();
          props.onSubmit?.();
        }}
      >
        {props.children}
      </form>
    </TolvoDialogBody>
  );
}
