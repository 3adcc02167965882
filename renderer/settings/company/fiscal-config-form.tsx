import { Show } from "solid-js";
import { SettingsSelectRow } from "../../kit/settings-row/settings-row";
import {
  CAISSES_RETRAITE,
  CATEGORIES_ACTIVITE,
  MOIS,
  REGIMES_FISCAUX,
  REGIMES_IMPOSITION,
  REGIMES_TVA,
  ZONES_GEO,
} from "./fiscal-tables";

/** How a company is taxed, as the form shows and changes it. */
export interface FiscalConfig {
  readonly regimeImposition: string;
  /** Empty while nobody has chosen. */
  readonly regimeFiscal: string;
  readonly categorieActivite: string;
  readonly caisseRetraite: string;
  readonly regimeTva: string;
  readonly closingMonth: number;
  /** Only where the zone is asked for. */
  readonly zoneGeo?: string;
}

export function FiscalConfigForm(props: {
  value: FiscalConfig;
  disabled?: boolean | undefined;
  /** Hears of real choices only. */
  onChange: (change: Partial<FiscalConfig>) => void;
}) {
  const row = (
    field: Exclude<keyof FiscalConfig, "closingMonth">,
    title: string,
    description: string,
    options: typeof MOIS,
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
