import { createMemo, createUniqueId, Show } from "solid-js";
import {
  allowsMicro,
  formsTaxedByOwner,
  formsWithEmployedManager,
  type FiscalSettingsRecord as Settings,
} from "../../../platform/accounting/records/company";
import { yearBefore } from "../../../platform/accounting/records/days";
import { SettingsRow, SettingsSelectRow } from "../../kit/settings-row/settings-row";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import { formatDisplay } from "../../tables/date-field/days";
import {
  CAISSES_RETRAITE,
  CATEGORIES_ACTIVITE,
  type Choice,
  MOIS,
  OUI_NON,
  REGIMES_FISCAUX,
  REGIMES_IMPOSITION,
  REGIMES_TVA,
  ZONES_GEO,
} from "./fiscal-tables";

/** How a company is taxed, as the form shows and changes it. */
export interface FiscalConfig {
  readonly regimeImposition: Settings["regime_imposition"];
  /** What the present choice replaced; asks since when. */
  readonly formerTax?: Settings["regime_imposition"] | undefined;
  readonly taxSince?: string;
  readonly regimeFiscal: NonNullable<Settings["regime_fiscal"]>;
  readonly formerReturn?: NonNullable<Settings["regime_fiscal"]> | undefined;
  readonly returnSince?: string;
  readonly categorieActivite: Settings["categorie_activite"];
  readonly formerActivity?: Settings["categorie_activite"] | undefined;
  readonly activitySince?: string;
  /** First day of the running exercise, from which another choice counts unless told otherwise. */
  readonly yearSince?: string | undefined;
  /** Empty for a manager without a fund of his own. */
  readonly caisseRetraite: NonNullable<Settings["caisse_retraite"]> | "";
  readonly regimeTva: Settings["regime_tva"];
  /** Only where it is asked for; empty for companies that never went into the franchise, or out of it. */
  readonly vatSince?: string;
  /** First day with VAT, where the books know of it: the law sets it, and no exercise. */
  readonly franchiseEnded?: string | undefined;
  readonly formerRegime?: Settings["regime_tva"] | undefined;
  readonly regimeSince?: string;
  /** First day without the simplified regime. */
  readonly simplifiedVatEnds?: string;
  readonly closingMonth: number;
  readonly formerClosing?: number | undefined;
  readonly closingSince?: string;
  /** Only where the zone is asked for. */
  readonly zoneGeo?: Settings["zone_geo"];
  /** By their nature; only where it is asked for. */
  readonly exemptSales?: boolean;
  /** Only where wages were paid; empty while there is staff. */
  readonly staffUntil?: string | undefined;
}

/** The fields that say since when a choice counts. */
const sinceFields: Readonly<Partial<Record<keyof FiscalConfig, keyof FiscalConfig>>> = {
  regimeImposition: "taxSince",
  regimeFiscal: "returnSince",
  categorieActivite: "activitySince",
};

/** Of VAT it is asked only where a company comes into the franchise, or leaves it. */
function sinceOf(field: keyof FiscalConfig, value: unknown, { regimeTva }: FiscalConfig) {
  if (field !== "regimeTva") return sinceFields[field];
  return (regimeTva === "FRANCHISE") === (value === "FRANCHISE") ? undefined : "vatSince";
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
  const taxes = () =>
    formsTaxedByOwner.includes(props.legalForm) ? "IR, sauf option pour l'IS" : "IS ou IR";
  // Remembered, or the row that it names would be drawn anew with each answer, without what is being typed.
  const isExempt = createMemo(() => props.value.regimeTva === "FRANCHISE");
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
    description: string | (() => string),
    // Read within the row, which stays while they change.
    options: () => Choice<NonNullable<FiscalConfig[Field]>>[],
  ) => (
    <SettingsSelectRow
      title={title}
      description={typeof description === "string" ? description : description()}
      options={options()}
      current={props.value[field]}
      placeholder="Sélectionner"
      disabled={props.disabled}
      onSelect={(value) => {
        const { yearSince, franchiseEnded } = props.value;
        const since = sinceOf(field, value, props.value);
        const leavesFranchise = since === "vatSince" && value !== "FRANCHISE";
        const day = (leavesFranchise && franchiseEnded) || yearSince;
        props.onChange({
          [field]: value,
          ...(since && day && { [since]: day }),
          // Its return is due long after those that it replaces.
          ...(value === "SIMPLIFIE" && yearSince && { regimeSince: yearSince }),
        });
      }}
    />
  );
  const since = (
    field:
      | "taxSince"
      | "returnSince"
      | "activitySince"
      | "vatSince"
      | "regimeSince"
      | "closingSince"
      | "staffUntil",
    title: string,
    // Read within the row, which stays while another choice is made.
    description: () => string,
  ) => {
    const titleId = createUniqueId();
    return (
      <SettingsRow title={title} description={description()} titleId={titleId}>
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
  const former = (label: string) => `${label} jusque-là. Vide si c'était une erreur.`;
  const formerRhythm = (regime: FiscalConfig["regimeTva"]) => {
    const { regimeSince, simplifiedVatEnds: end, yearSince = "", closingMonth } = props.value;
    const isOver = end && yearSince >= end && closingMonth === 12;
    if (regime === "SIMPLIFIE" && end && regimeSince === end) {
      return `Simplifiée jusque-là\u00a0: ce régime a pris fin avec l'année ${yearBefore(end)}. Vide si c'était une erreur.`;
    }
    // Chosen after its end, it changes nothing yet.
    return regime === "SIMPLIFIE" && isOver && !regimeSince
      ? `La TVA simplifiée a pris fin avec l'année ${yearBefore(end)}. Si vous l'aviez jusque-là, indiquez le ${formatDisplay(end)}.`
      : former(labelIn(REGIMES_TVA, regime));
  };
  return (
    <div class="settings-rows">
      {row("regimeImposition", "Régime d'imposition", taxes, () => REGIMES_IMPOSITION)}
      <Show when={props.value.formerTax}>
        {(tax) =>
          since("taxSince", "Régime d'imposition\u00a0: depuis quand\u00a0?", () =>
            former(labelIn(REGIMES_IMPOSITION, tax())),
          )
        }
      </Show>
      {row("regimeFiscal", "Régime fiscal", "Mode de déclaration", annualRegimes)}
      <Show when={props.value.formerReturn}>
        {(regime) =>
          since("returnSince", "Régime fiscal\u00a0: depuis quand\u00a0?", () =>
            former(labelIn(REGIMES_FISCAUX, regime())),
          )
        }
      </Show>
      {row(
        "categorieActivite",
        "Catégorie d'activité",
        "Type d'activité",
        () => CATEGORIES_ACTIVITE,
      )}
      <Show when={props.value.formerActivity}>
        {(activity) =>
          since("activitySince", "Catégorie d'activité\u00a0: depuis quand\u00a0?", () =>
            former(labelIn(CATEGORIES_ACTIVITE, activity())),
          )
        }
      </Show>
      <Show when={!formsWithEmployedManager.includes(props.legalForm)}>
        {/* Who manages an SCI earns nothing by it that a fund would ask for. */}
        <Show when={props.legalForm !== "SCI"}>
          {row("caisseRetraite", "Caisse retraite", "Retraite complémentaire du gérant", funds)}
        </Show>
        <Show when={props.value.staffUntil !== undefined}>
          {since(
            "staffUntil",
            "Salariés jusqu'au",
            () => "Départ du dernier salarié. Vide tant que vous en employez.",
          )}
        </Show>
      </Show>
      {row(
        "regimeTva",
        "Régime TVA",
        () =>
          props.value.categorieActivite === "SCI"
            ? "Franchise si aucun bail ne prévoit de TVA"
            : "Périodicité de déclaration",
        () => REGIMES_TVA,
      )}
      <Show when={props.value.vatSince !== undefined}>
        {since("vatSince", isExempt() ? "Franchise depuis le" : "TVA depuis le", () =>
          isExempt()
            ? "Seulement après une période avec TVA. Vide si la TVA était une erreur."
            : "Seulement après une franchise. Vide si la franchise était une erreur.",
        )}
      </Show>
      {/* What a landlord bills without VAT says so by itself. */}
      <Show
        when={
          props.value.exemptSales ||
          (props.value.exemptSales === false && (isExempt() || props.legalForm !== "SCI"))
        }
      >
        <SettingsSelectRow
          title="Ventes exonérées de TVA"
          description={
            isExempt()
              ? "Soins, enseignement… La franchise est alors sans limite."
              : "Soins, enseignement… Les ventes sans TVA sont alors exonérées."
          }
          options={OUI_NON}
          current={props.value.exemptSales ? "oui" : "non"}
          disabled={props.disabled}
          onSelect={(value) => props.onChange({ exemptSales: value === "oui" })}
        />
      </Show>
      <Show when={!isExempt() && props.value.formerRegime}>
        {(regime) =>
          since("regimeSince", "Régime TVA\u00a0: depuis quand\u00a0?", () =>
            formerRhythm(regime()),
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
        {(month) =>
          since("closingSince", "Mois de clôture\u00a0: depuis quand\u00a0?", () =>
            former(labelIn(MOIS, String(month()))),
          )
        }
      </Show>
      <Show when={props.value.zoneGeo !== undefined}>
        {row("zoneGeo", "Zone géographique", "Taux TVA applicables", () => ZONES_GEO)}
      </Show>
    </div>
  );
}
