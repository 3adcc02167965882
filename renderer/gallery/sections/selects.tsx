/*
 * Lays out Select and Combobox in their variants, tones, sizes and trigger looks, over a short
 * list of accounts and a list of 10,000 suppliers. Accounts and Suppliers wrap the two controls
 * with fixed options and a signal for the choice, and take the props that vary. Every instance
 * owns its signal, so choosing in one leaves the others as they were, while the option arrays are
 * shared.
 */
import { createSignal, For } from "solid-js";
import { Combobox, type ComboboxOption } from "../../kit/select/combobox";
import { Select, type SelectProps } from "../../kit/select/select";
import type { Section } from "../section";
import "./selects.css";

interface Account {
  code: string;
  label: string;
}

const accounts: Account[] = [
  { code: "401000", label: "Fournisseurs" },
  { code: "411000", label: "Clients" },
  { code: "445660", label: "TVA déductible sur autres biens et services" },
  { code: "512000", label: "Banque" },
  { code: "606300", label: "Fournitures d’entretien et de petit équipement" },
  { code: "606400", label: "Fournitures administratives" },
  { code: "613200", label: "Locations immobilières" },
  { code: "622600", label: "Honoraires" },
  { code: "626000", label: "Frais postaux et frais de télécommunications" },
  { code: "706000", label: "Prestations de services" },
];
/**
 * Headings for groupBy, looked up by the first digit of a code: "401000" gives "4", hence "Comptes
 * de tiers". Each first digit used in accounts has an entry; a code with another digit would get
 * the empty heading from the ?? fallback.
 */
const classes: Record<string, string> = {
  "4": "Comptes de tiers",
  "5": "Comptes financiers",
  "6": "Comptes de charges",
  "7": "Comptes de produits",
};

/**
 * Numbers start at 1, so index 0 gives F00001 and index 9999 gives F10000. Five digits are just
 * enough for this length, which keeps all the values equally long and their text order the same as
 * their number order.
 */
const many: ComboboxOption[] = Array.from({ length: 10_000 }, (_, index) => ({
  value: `F${String(index + 1).padStart(5, "0")}`,
  label: `Fournisseur n° ${index + 1}`,
}));

function Accounts(props: Partial<SelectProps<Account>>) {
  // The initial choice goes by position: place 5 is 606400. Inserting an account before it changes
  // what every Accounts starts with.
  const [current, setCurrent] = createSignal<Account | undefined>(accounts[5]);
  // The spread sits in the middle on purpose of precedence: a caller can replace the options, the
  // label or the placeholder given above it, while the current value and onSelect below it stay
  // tied to this instance's signal.
  return (
    <Select
      options={accounts}
      value={({ code }) => code}
      label={({ code, label }) => `${code} ${label}`}
      placeholder="Choisir un compte"
      {...props}
      current={current()}
      onSelect={setCurrent}
    />
  );
}

function Suppliers(props: { triggerVariant?: "canon" | "settings" }) {
  // No initial value, so the combobox starts without a choice, unlike Accounts.
  const [current, setCurrent] = createSignal<ComboboxOption>();
  return (
    <Combobox
      options={many}
      current={current()}
      onSelect={setCurrent}
      placeholder="Sélectionner…"
      variant="secondary"
      {...props}
    />
  );
}

function Selects() {
  // The multiple select holds an array of the option strings themselves, so both initial months
  // must be spelled as in its options.
  const [months, setMonths] = createSignal(["Janvier", "Mars"]);
  return (
    <>
      <h2>Buttons: primary, secondary, ghost; small, disabled</h2>
      <p class="gallery-row">
        <For each={["primary", "secondary", "ghost"] as const}>
          {(variant) => <Accounts variant={variant} />}
        </For>
        <Accounts size="small" variant="ghost" />
        <Accounts disabled />
        <Accounts disabled variant="ghost" />
      </p>
      <h2>Tones: critical, warning; ghost, settings, canon</h2>
      <p class="gallery-row">
        <For each={["critical", "warning"] as const}>
          {(tone) => (
            <>
              <Accounts tone={tone} variant="ghost" />
              <Accounts tone={tone} variant="ghost" disabled />
              <Accounts tone={tone} triggerVariant="settings" />
              <Accounts tone={tone} triggerVariant="canon" />
            </>
          )}
        </For>
      </p>
      <h2>Settings look, in sections, with a search, several, without options</h2>
      <p class="gallery-row">
        <Accounts triggerVariant="settings" triggerStyle={{ "min-width": "220px" }} />
        <Accounts groupBy={({ code }) => classes[code.charAt(0)] ?? ""} />
        <Accounts search groupBy={({ code }) => classes[code.charAt(0)] ?? ""} />
        <Select
          multiple
          options={["Janvier", "Février", "Mars", "Avril"]}
          currentMultiple={months()}
          onSelectMultiple={setMonths}
          placeholder="Tous les mois"
        />
        <Select options={[]} placeholder="Aucune option" />
      </p>
      <h2>Comboboxes over 10,000 suppliers</h2>
      <div class="selects-form">
        <Suppliers triggerVariant="canon" />
        <Suppliers />
        <Suppliers triggerVariant="settings" />
        <Combobox options={[]} placeholder="Chargement…" triggerVariant="canon" disabled />
      </div>
    </>
  );
}

export default { title: "Selects", component: Selects } satisfies Section;
