/*
 * Shows one date input in several states: empty, filled, bounded, invalid, warned, disabled and
 * compact. Each example keeps its own value, so typing in one leaves the others as they are.
 */
import { createSignal } from "solid-js";
import { TolvoDateInput, type TolvoDateInputProps } from "../../tables/date-field/date-input";
import type { Section } from "../section";
import "./date-field.css";

function Example(props: { name: string; start?: string } & Partial<TolvoDateInputProps>) {
  // start is read once, to seed the signal; without it the field begins with an empty string.
  const [value, setValue] = createSignal(props.start ?? "");
  // The spread comes first so that aria-label, value and onValueChange win over the same names in
  // props.
  return (
    <div>
      <div class="date-fields-name">{props.name}</div>
      <TolvoDateInput {...props} aria-label={props.name} value={value()} onValueChange={setValue} />
    </div>
  );
}

const DateFields = () => (
  <div class="date-fields">
    <Example name="Vide" />
    <Example name="Rempli" start="2026-02-01" />
    <Example name="Du 5 au 20 novembre" min="2026-11-05" max="2026-11-20" />
    <Example name="Refusé" start="31/04/2026" invalid />
    <Example name="À vérifier" start="2025-11-30" tone="warning" />
    <Example name="Inactif" start="2025-12-31" disabled />
    <Example name="Compact" start="2026-11-24" density="compact" />
  </div>
);

export default { title: "Date field", component: DateFields } satisfies Section;
