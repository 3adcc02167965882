import { createEffect, onMount, type ParentProps } from "solid-js";
import { TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { firstFocusable } from "../../kit/focusable";

/** The fields of a step. The keyboard goes on in the first, and in the one that was refused. */
export function FormStep(props: ParentProps<{ isRefused?: boolean }>) {
  let fields!: HTMLDivElement;
  onMount(() => firstFocusable(fields)?.focus());
  createEffect(() => {
    if (props.isRefused) fields.querySelector<HTMLElement>("[data-invalid]")?.focus();
  });
  return (
    <TolvoDialogBody
      class="tolvo-canon-fieldrows"
      ref={(element) => {
        fields = element;
      }}
    >
      {props.children}
    </TolvoDialogBody>
  );
}
