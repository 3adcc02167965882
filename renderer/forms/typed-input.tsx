import { createSignal, splitProps } from "solid-js";
import { TolvoTextInput, type TolvoTextInputProps } from "../kit/text-field/tolvo-text-input";
import { isWindowLeft } from "../kit/text-field/window-left";

export interface TypedInputProps extends Omit<TolvoTextInputProps, "value" | "onInput" | "onBlur"> {
  /** As it is written while nobody types. */
  readonly value: string;
  /** Told at each key. */
  readonly onType: (text: string) => void;
  readonly onLeave?: ((text: string) => void) | undefined;
}

/** Keeps what is typed until it is left: "120," on its way to "120,7" must not become 120 under the hand. */
export function TypedInput(props: TypedInputProps) {
  const [typed, setTyped] = createSignal<string>();
  const [own, input] = splitProps(props, ["value", "onType", "onLeave"]);
  return (
    <TolvoTextInput
      {...input}
      value={typed() ?? own.value}
      onInput={({ currentTarget }) => own.onType(setTyped(currentTarget.value))}
      onBlur={(event) => {
        const { value } = event.currentTarget;
        if (!isWindowLeft(event)) setTyped(undefined);
        own.onLeave?.(value);
      }}
    />
  );
}
