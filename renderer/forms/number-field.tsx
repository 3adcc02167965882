import { createSignal, splitProps } from "solid-js";
import { TolvoNumberInput, type TolvoTextInputProps } from "../kit/text-field/tolvo-text-input";
import { parseTypedAmount } from "../tables/amount";

interface NumberFieldProps extends Omit<TolvoTextInputProps, "value" | "onInput" | "onBlur"> {
  readonly value: number;
  /** What a text means; unset where it means nothing, and then nothing changes. */
  readonly read?: (text: string) => number | undefined;
  /** How the number is written while nobody types. */
  readonly write?: (value: number) => string;
  readonly onNumber: (value: number) => void;
  readonly onLeave?: () => void;
}

const writeNumber = (value: number) => String(value).replace(".", ",");
const readNumber = (text: string) => (text.trim() === "" ? 0 : parseTypedAmount(text));

/** Keeps "7," as it is typed on the way to "7,5", and shows the number again once it is left. */
export function NumberField(props: NumberFieldProps) {
  const [typed, setTyped] = createSignal<string>();
  const [own, input] = splitProps(props, ["value", "read", "write", "onNumber", "onLeave"]);
  const read = (text: string) => (own.read ?? readNumber)(text);
  const isReadable = () => {
    const text = typed();
    return text === undefined || read(text) !== undefined;
  };
  return (
    <TolvoNumberInput
      {...input}
      align="right"
      value={typed() ?? (own.write ?? writeNumber)(own.value)}
      data-invalid={isReadable() ? undefined : "true"}
      onInput={(event) => {
        const text = event.currentTarget.value;
        setTyped(text);
        const number = read(text);
        if (number !== undefined) own.onNumber(number);
      }}
      onBlur={() => {
        setTyped(undefined);
        own.onLeave?.();
      }}
    />
  );
}
