import { createUniqueId, Show } from "solid-js";
import {
  allowsMicro,
  formsWithEmployedManager,
  type FiscalSettingsRecord as Settings,
} from "../../../platform/accounting/records/company";
import { SettingsRow, SettingsSelectRow } from "../../kit/settings-row/settings-row";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import {
  CAISSES_RETRAITE,
  CATEGORIES_ACTIVITE,
  type Choice,
  MOIS,
  REGIMES_FISCAUX,
  REGIMES_IMPOSITION,
  REGIMES_TVA,
  ZONES_GEO,
} from "./fiscal-tables";

/** How a company is taxed, as the form shows and changes it. */
export interface FiscalConfig {
  readonly regimeImposition: Settings["regime_imposition"];
  readonly regimeFiscal: NonNullable<Settings["regime_fiscal"]>;
  readonly categorieActivite: Settings["categorie_activite"];
  /** Empty for a manager without a fund of his own. */
  readonly caisseRetraite: NonNullable<Settings["caisse_retraite"]> | "";
  readonly regimeTva: Settings["regime_tva"];
  /** Only where it is asked for; empty for companies that never went into the franchise, or out of it. */
  readonly vatSince?: string;
  /** What the present rhythm replaced; asks since when. */
  readonly formerRegime?: Settings["regime_tva"] | undefined;
  readonly regimeSince?: string;
  readonly closingMonth: number;
  readonly formerClosing?: number | undefined;
  readonly closingSince?: string;
  /** Only where the zone is asked for. */
  readonly zoneGeo?: Settings["zone_geo"];
}

const labelIn = <Value extends string>(options: readonly Choice<Value>[], value: Value) =>
  options.find((option) => option.value === value)?.label ?? value;

export function FiscalConfigForm(props: {
  value: FiscalConfig;
  /** Says whether its manager has a fund of his own. */
  legalForm: string;
  disabled?: boolean | undefined;
  /** Hears of real choices only. */
  onChange: (change: Partial<FiscalConfig>) => void;
}) {
  /** A sole trader is nobody's employee. */
  const funds = () =>
    CAISSES_RETRAITE.filter(
      ({ value }) =>
        value ||
        value === props.value.caisseRetraite ||
        props.legalForm !== "Entrepreneur individuel",
    );
  const annualRegimes = () =>
    REGIMES_FISCAUX.filter(
      ({ value }) =>
        value !== "MICRO" ||
        value === props.value.regimeFiscal ||
        allowsMicro(props.legalForm, props.value.regimeImposition),
    );
  const isExempt = () => props.value.regimeTva === "FRANCHISE";
  const row = <
    Field extends
      | "regimeImposition"
      | "regimeFiscal"
      | "categorieActivite"
      | "caisseRetraite"
      | "regimeTva"
      | "zoneGeo",
  >(
    field: Field,
    title: string,
    description: string,
    // Read within the row, which stays while they change.
    options: () => Choice<NonNullable<FiscalConfig[Field]>>[],
  ) => (
    <SettingsSelectRow
      title={title}
      description={description}
      options={options()}
      current={props.value[field]}
      placeholder="Sélectionner"
      disabled={props.disabled}
      onSelect={(value) => props.onChange({ [field]: value })}
    />
  );
  const since = (
    field: "vatSince" | "regimeSince" | "closingSince",
    title: string,
    description: string,
  ) => {
    const titleId = createUniqueId();
    return (
      <SettingsRow title={title} description={description} titleId={titleId}>
        <TolvoDateInput
          aria-labelledby={titleId}
          value={props.value[field]}
          disabled={props.disabled}
          onCommit={(day) => {
            if (day !== props.value[field]) props.onChange({ [field]: day });
          }}
        />
      </SettingsRow>
    );
  };
  return (
    <div class="settings-rows">
      {row("regimeImposition", "Régime d'imposition", "IS ou IR", () => REGIMES_IMPOSITION)}
      {row("regimeFiscal", "Régime fiscal", "Mode de déclaration", annualRegimes)}
      {row(
        "categorieActivite",
        "Catégorie d'activité",
        "Type d'activité",
        () => CATEGORIES_ACTIVITE,
      )}
      <Show when={!formsWithEmployedManager.includes(props.legalForm)}>
        {row("caisseRetraite", "Caisse retraite", "Retraite complémentaire du gérant", funds)}
      </Show>
      {row("regimeTva", "Régime TVA", "Périodicité de déclaration", () => REGIMES_TVA)}
      <Show when={props.value.vatSince !== undefined}>
        {since(
          "vatSince",
          isExempt() ? "Franchise depuis le" : "TVA depuis le",
          `Seulement après ${isExempt() ? "une période avec TVA" : "une sortie de la franchise"}`,
        )}
      </Show>
      <Show when={!isExempt() && props.value.formerRegime}>
        {(former) =>
          since(
            "regimeSince",
            "Régime TVA\u00a0: depuis quand\u00a0?",
            `${labelIn(REGIMES_TVA, former())} jusque-là. Vide si c'était une erreur.`,
          )
        }
      </Show>
      <SettingsSelectRow
        title="Mois de clôture"
        description="Fin d'exercice"
        options={MOIS}
        current={String(props.value.closingMonth)}
        disabled={props.disabled}
        onSelect={(month) => props.onChange({ closingMonth: Number.parseInt(month, 10) })}
      />
      <Show when={props.value.formerClosing}>
        {(former) =>
          since(
            "closingSince",
            "Mois de clôture\u00a0: depuis quand\u00a0?",
            `${labelIn(MOIS, String(former()))} jusque-là. Vide si c'était une erreur.`,
          )
        }
      </Show>
      <Show when={props.value.zoneGeo !== undefined}>
        {row("zoneGeo", "Zone géographique", "Taux TVA applicables", () => ZONES_GEO)}
      </Show>
    </div>
  );
}
