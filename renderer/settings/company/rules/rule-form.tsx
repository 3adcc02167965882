/*
 * Draws the fields of a rule except its conditions, for a new rule as well as for a saved one. It
 * holds no state: values come from the rule prop, and each edit leaves as a partial rule through
 * one of three callbacks, for text, numbers and choices. The caller decides what these do; a draft
 * can use one setter for all three, while a self-saving record treats them differently. The mode
 * decides whether a rate or two bounds are shown, and changeMode keeps the figures in line with
 * it.
 */
import { Show } from "solid-js";
import type { DeductibilityRule } from "../../../../platform/accounting/records/qualification";
import { NumberField } from "../../../forms/number-field";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { TolvoTextInput } from "../../../kit/text-field/tolvo-text-input";
import { SettingsSection } from "../../blocks/blocks";
import { euros } from "./rule-list";

/**
 * Just the fields that an edit touches; the receiver merges them into the rule.
 */
type Change = Partial<DeductibilityRule>;

const MODES = [
  { value: "rate", label: "Taux %" },
  { value: "bracket", label: "Tranche €" },
] as const;

/** A mode with the figures that go with it. */
export function changeMode(rule: DeductibilityRule, mode = rule.deduction_mode): Change {
  // The bounds are cleared and default_rate isn't mentioned, so the rule keeps the rate it has.
  // Called without a mode, the function brings the figures in line with the rule's present one.
  if (mode !== "bracket") {
    return { deduction_mode: mode, bracket_floor: null, bracket_ceiling: null };
  }
  // A bracket goes with a rate of 100, so a saved rule at 20% that is switched to a bracket and
  // back ends at 100%, not 20%. Bounds already there are kept and missing ones become 0: a floor
  // of 5.45 without a ceiling gives 5.45 and 0.
  return {
    deduction_mode: mode,
    default_rate: 100,
    bracket_floor: rule.bracket_floor ?? 0,
    bracket_ceiling: rule.bracket_ceiling ?? 0,
  };
}

interface RuleFormProps {
  readonly rule: DeductibilityRule;
  /**
   * Changes some wording, puts the two bounds in separate rows and makes a change of mode leave
   * the other figures alone.
   */
  readonly isNew?: boolean;
  /** Text on its way; `onLeave` tells that it is complete. */
  readonly onType: (change: Change) => void;
  /**
   * For numbers, which can also change step by step; `onLeave` follows when the field is left.
   */
  readonly onAdjust: (change: Change) => void;
  /**
   * For a pick from a list, which is complete at once and has no `onLeave` after it.
   */
  readonly onChoose: (change: Change) => void;
  /**
   * Left out for a new rule, where nothing is saved before submit.
   */
  readonly onLeave?: () => void;
}

/** Everything of a user's own rule but its conditions. */
export function RuleForm(props: RuleFormProps) {
  // The field name serves for reading and writing alike: typing in the title row sends a change
  // with only `title` in it.
  const TextRow = (own: {
    field: "title" | "description";
    title: string;
    description: string;
    placeholder?: string;
  }) => (
    <SettingsRow title={own.title} description={own.description}>
      <TolvoTextInput
        aria-label={own.title}
        placeholder={own.placeholder}
        value={props.rule[own.field]}
        onInput={(event) => props.onType({ [own.field]: event.currentTarget.value })}
        onBlur={() => props.onLeave?.()}
      />
    </SettingsRow>
  );
  // A missing bound is displayed as 0 but not written to the rule by that; for a new rule
  // changeMode fills in the 0 on creation. The amount is written with euros, so 21.1 appears as
  // "21,10".
  const Bound = (own: { field: "bracket_floor" | "bracket_ceiling"; label: string }) => (
    <NumberField
      aria-label={own.label}
      unit="€"
      value={props.rule[own.field] ?? 0}
      write={euros}
      style={{ "margin-left": "0" }}
      onNumber={(value) => props.onAdjust({ [own.field]: value })}
      onLeave={props.onLeave}
    />
  );
  // The select works with strings, so the boolean is turned into "true" or "false" and back. Only
  // a real true counts as yes; a field that isn't set reads as no.
  const AnswerRow = (own: {
    field: "tva_deductible" | "requires_validation" | "default_memo";
    title: string;
    description: string;
    yes?: string;
    no?: string;
  }) => (
    <SettingsSelectRow
      title={own.title}
      description={own.description}
      options={[
        { value: "true", label: own.yes ?? "Oui" },
        { value: "false", label: own.no ?? "Non" },
      ]}
      current={String(props.rule[own.field] === true)}
      onSelect={(value) => props.onChoose({ [own.field]: value === "true" })}
    />
  );

  // The select and the figures below it follow the same test: a mode other than "bracket" shows as
  // a rate. A missing rate is displayed as 100, the same default that rateText uses.
  return (
    <SettingsSection>
      <TextRow
        field="title"
        title="Titre"
        description="Nom affiché dans l'interface et les rapports"
        {...(props.isNew && { placeholder: "Ex: Fournitures bureau" })}
      />
      <TextRow
        field="description"
        title="Description"
        description="Explication du contexte fiscal (optionnel)"
      />
      <SettingsSelectRow
        title="Mode"
        description="Calcul de la part déductible"
        options={MODES}
        current={props.rule.deduction_mode === "bracket" ? "bracket" : "rate"}
        onSelect={(mode) =>
          // What a new rule isn't made with yet stays for whoever goes back to the other mode.
          props.onChoose(props.isNew ? { deduction_mode: mode } : changeMode(props.rule, mode))
        }
      />
      <Show
        when={props.rule.deduction_mode === "bracket"}
        fallback={
          <SettingsRow
            title="Taux"
            description={
              props.isNew ? "Pourcentage déductible par défaut" : "Pourcentage déductible"
            }
          >
            <NumberField
              aria-label="Taux"
              unit="%"
              value={props.rule.default_rate ?? 100}
              onNumber={(default_rate) => props.onAdjust({ default_rate })}
              onLeave={props.onLeave}
            />
          </SettingsRow>
        }
      >
        <Show
          when={props.isNew}
          fallback={
            <SettingsRow title="Tranche" description="Plancher – plafond déductible">
              <Bound field="bracket_floor" label="Plancher" />
              –
              <Bound field="bracket_ceiling" label="Plafond" />
            </SettingsRow>
          }
        >
          <SettingsRow title="Plancher" description="Montant minimum non déductible">
            <Bound field="bracket_floor" label="Plancher" />
          </SettingsRow>
          <SettingsRow title="Plafond" description="Montant maximum déductible">
            <Bound field="bracket_ceiling" label="Plafond" />
          </SettingsRow>
        </Show>
      </Show>
      <AnswerRow
        field="tva_deductible"
        title="TVA"
        description="TVA récupérable sur cette dépense"
        yes="Déductible"
        no="Non déductible"
      />
      <AnswerRow
        field="requires_validation"
        title="Validation requise"
        description="Bloque le document tant que l'utilisateur n'a pas confirmé le taux"
      />
      <AnswerRow
        field="default_memo"
        title="Mémorisation fournisseur"
        description={
          props.isNew
            ? "Après validation, retient le choix par fournisseur pour ne plus bloquer"
            : "Après validation, retient le choix par fournisseur"
        }
      />
    </SettingsSection>
  );
}
