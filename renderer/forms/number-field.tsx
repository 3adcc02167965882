import { createSignal, splitProps } from "solid-js";
import { parseTypedAmount } from "../tables/amount";
import { TypedInput, type TypedInputProps } from "./typed-input";

interface NumberFieldProps extends Omit<TypedInputProps, "value" | "onType" | "onLeave"> {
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

/** A number as people type it, told as soon as the text means one. */
export function NumberField(props: NumberFieldProps) {
  const [isReadable, setReadable] = createSignal(true);
  const [own, input] = splitProps(props, ["value", "read", "write", "onNumber", "onLeave"]);
  return (
    <TypedInput
      inputMode="decimal"
      {...input}
      align="right"
      value={(own.write ?? writeNumber)(own.value)}
      data-invalid={isReadable() ? undefined : "true"}
      onType={(text) => {
        const number = (own.read ?? readNumber)(text);
        setReadable(number !== undefined);
        if (number !== undefined) own.onNumber(number);
      }}
      onLeave={() => {
        setReadable(true);
        own.onLeave?.();
      }}
    />
  );
}
