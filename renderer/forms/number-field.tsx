import { createSignal, Show, splitProps } from "solid-js";
import { parseTypedAmount, parseTypedNumber } from "../tables/amount";
import { TypedInput, type TypedInputProps } from "./typed-input";
import "./number-field.css";

interface NumberFieldProps extends Omit<TypedInputProps, "value" | "onType" | "onLeave"> {
  readonly value: number;
  /** What a text means; unset where it means nothing. */
  readonly read?: (text: string) => number | undefined;
  /** Said of a text that means nothing. */
  readonly refusal?: string;
  /** How the number is written while nobody types. */
  readonly write?: (value: number) => string;
  readonly onNumber: (value: number) => void;
  readonly onLeave?: () => void;
}

const writeNumber = (value: number) => String(value).replace(".", ",");
const readNumber = (text: string, unit?: string) => {
  if (text.trim() === "") return 0;
  return (unit === "%" ? parseTypedNumber : parseTypedAmount)(text);
};

/** A number as people type it, told as soon as the text means one. */
export function NumberField(props: NumberFieldProps) {
  const [isReadable, setReadable] = createSignal(true);
  /** From before the typing: "25 OOO" was 25 on its way to nothing. */
  let former: number | undefined;
  const [own, input] = splitProps(props, [
    "value",
    "read",
    "refusal",
    "write",
    "onNumber",
    "onLeave",
  ]);
  return (
    <>
      <TypedInput
        inputMode="decimal"
        {...input}
        align="right"
        value={(own.write ?? writeNumber)(own.value)}
        data-invalid={isReadable() ? undefined : "true"}
        onType={(text) => {
          const number = own.read ? own.read(text) : readNumber(text, input.unit);
          former ??= own.value;
          setReadable(number !== undefined);
          own.onNumber(number ?? former);
        }}
        onLeave={() => {
          former = undefined;
          setReadable(true);
          own.onLeave?.();
        }}
      />
      <Show when={!isReadable()}>
        <span class="tolvo-canon-message number-refusal" data-tone="critical" role="alert">
          {own.refusal ?? "Nombre attendu"}
        </span>
      </Show>
    </>
  );
}
