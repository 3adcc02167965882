/*
 * Shows a company's identity as rows of fields, followed by the facts of the public register. The
 * form holds no values of its own: each edit is reported through onChange as a partial identity,
 * which the owner must merge and pass back. Once a field is left or a choice made, onSettled says
 * that the values can be saved, so it is called after the onChange it belongs to. Which rows
 * appear depends on the legal form, a former form and whether a SIRET is known.
 */
import { createUniqueId, For, type JSX, Show } from "solid-js";
import { todayIso } from "../../../platform/accounting/records/days";
import { formsWithoutShares } from "../../../platform/accounting/records/invoice-mentions";
import { CompanyNumber } from "../../forms/company-search/company-number";
import { LEGAL_FORMS } from "../../forms/company-search/identity";
import { NumberField } from "../../forms/number-field";
import { Select } from "../../kit/select/select";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import { formatRoundAmount, parseTypedAmount } from "../../tables/amount";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import { SettingsValue } from "../blocks/blocks";

/** Who a company is, as the form shows and changes it. */
export interface CompanyIdentity {
  readonly siren: string;
  readonly name: string;
  readonly address: string;
  readonly legalForm: string;
  readonly manager: string;
  /** In euros, 0 while it isn't known. */
  readonly capital: number;
  /** Town whose register of companies has it. */
  readonly registeredIn: string;
  /** ISO, or empty while it isn't known. */
  readonly creationDate: string;
  /** The legal form that the present one replaced; asks since when. */
  readonly formerForm?: string | undefined;
  /**
   * Day from which the present legal form counts; it is edited only while formerForm is set.
   */
  readonly formSince?: string;
  /** First day of the running exercise, from which another form counts unless told otherwise. */
  readonly yearSince?: string | undefined;
}

/** Facts of the public register, shown as they are. */
export interface RegisterFacts {
  /**
   * Also decides whether the company counts as registered, and so whether its creation date can be
   * edited here.
   */
  readonly siret?: string | undefined;
  readonly tvaIntra?: string | undefined;
  readonly nafCode?: string | undefined;
  readonly dateCreation?: string | undefined;
}

/** An emptied field is one that isn't known. */
function readCapital(text: string): number | undefined {
  // Blank text gives 0, the value that stands for an unknown capital, and isn't passed to the
  // parser.
  const amount = text.trim() ? parseTypedAmount(text) : 0;
  // The comparison with undefined comes first because 0 is a valid result. "-5" gives undefined
  // and is refused, an emptied field gives 0 and is accepted.
  return amount !== undefined && amount >= 0 ? amount : undefined;
}

/**
 * The reverse of readCapital for the unknown case: 0 is written as an empty field, which reads
 * back as 0.
 */
const writeCapital = (amount: number) => (amount ? formatRoundAmount(amount) : "");

interface CompanyInfoFormProps {
  value: CompanyIdentity;
  facts: RegisterFacts;
  /** A new company may still get its number. */
  asksSiren?: boolean | undefined;
  disabled?: boolean | undefined;
  /**
   * Names the one text field to mark as wrong; the form itself doesn't check these texts.
   */
  invalid?: "siren" | "name" | undefined;
  /**
   * Carries only what changed, usually one field; picking a legal form may also bring formSince.
   */
  onChange: (change: Partial<CompanyIdentity>) => void;
  /** A field was left or a choice made: what is there can be saved. */
  onSettled?: (() => void) | undefined;
}

export function CompanyInfoForm(props: CompanyInfoFormProps) {
  const legalId = createUniqueId();
  const sinceId = createUniqueId();
  const createdId = createUniqueId();
  // A company may have a legal form that the list lacks. It is put first, so that the select can
  // show it as current and offer it again; an empty one adds nothing.
  const legalForms = () => {
    const { legalForm } = props.value;
    return legalForm && !LEGAL_FORMS.includes(legalForm)
      ? [legalForm, ...LEGAL_FORMS]
      : [...LEGAL_FORMS];
  };

  // Builds a text input bound to one key of the identity, so that typing in the address reports {
  // address: "…" }. The same name is compared with props.invalid to mark the field.
  function field(
    name: "siren" | "name" | "address" | "manager" | "registeredIn",
    label: string,
    more: Pick<JSX.InputHTMLAttributes<HTMLInputElement>, "inputMode" | "placeholder"> = {},
  ) {
    return (
      <TolvoTextInput
        {...more}
        aria-label={label}
        value={props.value[name]}
        disabled={props.disabled}
        data-invalid={props.invalid === name ? "true" : undefined}
        onInput={(event) => props.onChange({ [name]: event.currentTarget.value })}
        onBlur={() => {
          // A blur can also come while the form is disabled, and must not start a save then.
          if (!props.disabled) props.onSettled?.();
        }}
      />
    );
  }

  // With a SIRET the creation date is shown as a register fact, without one as a date input, so
  // the two never appear together.
  const isRegistered = () => Boolean(props.facts.siret);
  // Each entry is a title, a description and a value. Entries without a value are filtered out
  // below, which also removes the date when isRegistered() makes it false.
  const facts = () =>
    [
      ["SIRET", "Siège", props.facts.siret],
      ["TVA intra.", "Numéro de TVA", props.facts.tvaIntra],
      ["Activité (NAF)", "Code APE", props.facts.nafCode],
      ["Date de création", "Immatriculation", isRegistered() && props.facts.dateCreation],
    ] as const;

  return (
    <div class="settings-rows">
      <SettingsRow title="SIREN" description="Identifiant unique">
        <Show
          when={props.asksSiren}
          fallback={
            <SettingsValue mono>
              <CompanyNumber number={props.value.siren} />
            </SettingsValue>
          }
        >
          {field("siren", "SIREN", { inputMode: "numeric", placeholder: "123456789" })}
        </Show>
      </SettingsRow>
      <SettingsRow title="Nom" description="Raison sociale">
        {field("name", "Raison sociale")}
      </SettingsRow>
      <SettingsRow title="Adresse" description="Siège social">
        {field("address", "Adresse")}
      </SettingsRow>
      <SettingsRow title="Forme juridique" description="Statut légal" titleId={legalId}>
        <Select
          options={legalForms()}
          current={props.value.legalForm || undefined}
          placeholder="—"
          disabled={props.disabled}
          size="small"
          variant="secondary"
          triggerVariant="settings"
          triggerProps={{ "aria-labelledby": legalId }}
          onSelect={(legalForm) => {
            // Picking the present form again must do nothing, as it would otherwise set formSince
            // back to the start of the exercise.
            if (props.disabled || !legalForm || legalForm === props.value.legalForm) return;
            const { yearSince } = props.value;
            // Both fields go in one change, so the new form never stands with the former one's
            // day. With yearSince "2025-01-01", picking another form also sets formSince to
            // "2025-01-01"; without yearSince only the form is reported.
            props.onChange(yearSince ? { legalForm, formSince: yearSince } : { legalForm });
            props.onSettled?.();
          }}
        />
      </SettingsRow>
      <Show when={props.value.formerForm}>
        {(former) => (
          <SettingsRow
            title="Forme juridique&nbsp;: depuis quand&nbsp;?"
            description={`${former()} jusque-là. Vide si c'était une erreur.`}
            titleId={sinceId}
          >
            <TolvoDateInput
              aria-labelledby={sinceId}
              value={props.value.formSince}
              disabled={props.disabled}
              onCommit={(formSince) => {
                // Committing the day that is already there changes nothing, so no save is asked
                // for.
                if (formSince === props.value.formSince) return;
                props.onChange({ formSince });
                props.onSettled?.();
              }}
            />
          </SettingsRow>
        )}
      </Show>
      <SettingsRow title="Dirigeant" description="Représentant légal">
        {field("manager", "Dirigeant")}
      </SettingsRow>
      <Show when={!formsWithoutShares.includes(props.value.legalForm)}>
        <SettingsRow title="Capital" description="Capital social">
          <NumberField
            aria-label="Capital"
            unit="€"
            value={props.value.capital}
            read={readCapital}
            refusal="Montant positif attendu"
            write={writeCapital}
            disabled={props.disabled}
            onNumber={(capital) => props.onChange({ capital })}
            onLeave={() => {
              // The number was already reported by onNumber; leaving the field only signals that
              // it can be saved.
              if (!props.disabled) props.onSettled?.();
            }}
          />
        </SettingsRow>
      </Show>
      <SettingsRow
        title="RCS"
        description={
          props.value.legalForm === "Entrepreneur individuel"
            ? "Ville du greffe, pour les commerçants\u00a0: pas les artisans"
            : "Ville du greffe"
        }
      >
        {field("registeredIn", "Ville du greffe")}
      </SettingsRow>
      <Show when={!isRegistered()}>
        <SettingsRow title="Date de création" description="Immatriculation" titleId={createdId}>
          <TolvoDateInput
            aria-labelledby={createdId}
            value={props.value.creationDate}
            max={todayIso()}
            disabled={props.disabled}
            onValueChange={(creationDate) => props.onChange({ creationDate })}
            onCommit={() => props.onSettled?.()}
            // Settings are saved field by field: there the books keep their day until this one is put right.
            onUnread={(creationDate) => !props.onSettled && props.onChange({ creationDate })}
          />
        </SettingsRow>
      </Show>
      <For each={facts().filter(([, , value]) => value)}>
        {([title, description, value]) => (
          <SettingsRow title={title} description={description}>
            <SettingsValue mono>
              <CompanyNumber number={value || ""} />
            </SettingsValue>
          </SettingsRow>
        )}
      </For>
    </div>
  );
}
