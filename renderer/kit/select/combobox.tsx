/*
 * Presets Select for options made of a value and a label, with a search field, the small size and,
 * unless another variant is given, the primary one.
 */
import { splitProps } from "solid-js";
import { Select, type SelectProps } from "./select";

export interface ComboboxOption {
  value: string;
  label: string;
}

type ComboboxProps = Pick<
  SelectProps<ComboboxOption>,
  | "options"
  | "current"
  | "onSelect"
  | "clearable"
  | "placeholder"
  | "disabled"
  | "triggerVariant"
  | "triggerProps"
  | "variant"
  | "tone"
  | "asNew"
  | "class"
  | "classList"
>;

/** A select with a search field, for the forms of the books. */
export function Combobox(props: ComboboxProps) {
  // splitProps keeps the remaining props reactive, which destructuring them would not.
  const [local, rest] = splitProps(props, ["variant"]);
  return (
    <Select
      {...rest}
      search
      size="small"
      variant={local.variant ?? "primary"}
      value={(option) => option.value}
      label={(option) => option.label}
    />
  );
}
