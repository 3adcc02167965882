import { createUniqueId, Show } from "solid-js";
import type { FiscalSettingsRecord as Settings } from "../../../platform/accounting/records/company";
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
  readonly caisseRetraite: NonNullable<Settings["caisse_retraite"]>;
  readonly regimeTva: Settings["regime_tva"];
  /** Only where it is asked for; empty for companies that never went into the franchise, or out of it. */
  readonly vatSince?: string;
  readonly closingMonth: number;
  /** Only where the zone is asked for. */
  readonly zoneGeo?: Settings["zone_geo"];
}

export function FiscalConfigForm(props: {
  value: FiscalConfig;
  disabled?: boolean | undefined;
  /** Hears of real choices only. */
  onChange: (change: Partial<FiscalConfig>) => void;
}) {
  const vatSinceId = createUniqueId();
  const isExempt = () => props.value.regimeTva === "FRANCHISE";
  const row = <Field extends Exclude<keyof FiscalConfig, "closingMonth" | "vatSince">>(
    field: Field,
    title: string,
    description: string,
    options: Choice<NonNullable<FiscalConfig[Field]>>[],
  ) => (
    <SettingsSelectRow
      title={title}
      description={description}
      options={options}
      current={props.value[field]}
      placeholder="Sélectionner"
      disabled={props.disabled}
      onSelect={(value) => props.onChange({ [field]: value })}
    />
  );
  return (
    <div class="settings-rows">
      {row("regimeImposition", "Régime d'imposition", "IS ou IR", REGIMES_IMPOSITION)}
      {row("regimeFiscal", "Régime fiscal", "Mode de déclaration", REGIMES_FISCAUX)}
      {row("categorieActivite", "Catégorie d'activité", "Type d'activité", CATEGORIES_ACTIVITE)}
      {row(
        "caisseRetraite",
        "Caisse retraite",
        "Retraite complémentaire du gérant",
        CAISSES_RETRAITE,
      )}
      {row("regimeTva", "Régime TVA", "Périodicité de déclaration", REGIMES_TVA)}
      <Show when={props.value.vatSince !== undefined}>
        <SettingsRow
          title={isExempt() ? "Franchise depuis le" : "TVA depuis le"}
          description={`Seulement après ${isExempt() ? "une période avec TVA" : "une sortie de la franchise"}`}
          titleId={vatSinceId}
        >
          <TolvoDateInput
            aria-labelledby={vatSinceId}
            value={props.value.vatSince}
            disabled={props.disabled}
            onCommit={(vatSince) => {
              if (vatSince !== props.value.vatSince) props.onChange({ vatSince });
            }}
          />
        </SettingsRow>
      </Show>
      <SettingsSelectRow
        title="Mois de clôture"
        description="Fin d'exercice"
        options={MOIS}
        current={String(props.value.closingMonth)}
        disabled={props.disabled}
        onSelect={(month) => props.onChange({ closingMonth: Number.parseInt(month, 10) })}
      />
      <Show when={props.value.zoneGeo !== undefined}>
        {row("zoneGeo", "Zone géographique", "Taux TVA applicables", ZONES_GEO)}
      </Show>
    </div>
  );
}
