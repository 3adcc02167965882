/*
 * Lets the user pick a period type, a year and a month, and hands the type with a "YYYY-MM" string
 * to the caller, which does the creating. Three signals hold the choices, and the texts under the
 * month and the target are worked out from them again at each change. No period bounds are
 * computed here: the wording only says which period contains the month, and the month itself is
 * what gets sent.
 */
import { createSignal } from "solid-js";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { SettingsHeader, SettingsPage, SettingsSection, SettingsValue } from "../../blocks/blocks";
import {
  INITIALIZE_PERIOD_TYPE_OPTIONS,
  initializePeriodMonthLabel,
  initializePeriodMonthOptions,
  initializePeriodYearOptions,
  type NewPeriodType,
} from "./new-period";

/** What the chosen month stands for, and the period that it leads to. */
const targets: Readonly<Record<NewPeriodType, { month: string; target(month: string): string }>> = {
  TVA: {
    month: "Le mois est appliqué au régime TVA configuré: mensuel, trimestriel ou simplifié.",
    // Receives the readable label and not the raw value, so "2025-03" gives "TVA contenant mars
    // 2025, selon le régime TVA configuré."
    target: (month) => `TVA contenant ${month}, selon le régime TVA configuré.`,
  },
  EXERCICE: {
    month: "Le mois sert à retrouver l'exercice fiscal qui le contient.",
    target: (month) => `Exercice fiscal contenant ${month}.`,
  },
  IS_ACOMPTE: {
    month: "Le mois sert à retrouver le trimestre civil de l'acompte.",
    target: (month) => `Acompte IS du trimestre civil contenant ${month}.`,
  },
  IS_SOLDE: {
    month: "Le mois sert à retrouver l'exercice fiscal du solde IS.",
    target: (month) => `Solde IS de l'exercice fiscal contenant ${month}.`,
  },
};

function previousMonth(now = new Date()): { year: string; month: string } {
  // Date rolls a month of -1 back into the year before: in January 2025 this is new Date(2025,
  // -1), which is December 2024. Leaving out the day makes it the 1st, so a call on the 31st can't
  // spill over into another month.
  const before = new Date(now.getFullYear(), now.getMonth() - 1);
  return {
    year: String(before.getFullYear()),
    month: String(before.getMonth() + 1).padStart(2, "0"),
  };
}

/**
 * The choices stay in the view while busy is true; only the button is blocked, so that the same
 * request isn't sent twice.
 */
export function InitializePeriodView(props: {
  busy: boolean;
  onBack: () => void;
  onInitialize: (type: NewPeriodType, periodMonth: string) => void;
}) {
  // Read once when the view is set up. The signals below start from it and then belong to the
  // user.
  const start = previousMonth();
  const [type, setType] = createSignal<NewPeriodType>("TVA");
  const [year, setYear] = createSignal(start.year);
  const [month, setMonth] = createSignal(start.month);
  // Both parts are already padded strings, so joining "2025" and "03" gives "2025-03", the form
  // that initializePeriodMonthLabel splits again.
  const periodMonth = () => `${year()}-${month()}`;

  return (
    <SettingsPage>
      <SettingsHeader
        title="Initialiser une période"
        description="Crée la période déclarative manquante et ses obligations fiscales."
        onBack={() => props.onBack()}
        actions={
          <TolvoButton
            disabled={props.busy}
            onClick={() => props.onInitialize(type(), periodMonth())}
          >
            {props.busy ? "Initialisation..." : "Initialiser"}
          </TolvoButton>
        }
      />
      <SettingsSection>
        <SettingsSelectRow
          title="Type"
          description="Nature de la période à créer"
          options={INITIALIZE_PERIOD_TYPE_OPTIONS}
          current={type()}
          onSelect={setType}
        />
        <SettingsSelectRow
          title="Année"
          description="Année contenant la période"
          options={initializePeriodYearOptions()}
          current={year()}
          onSelect={setYear}
        />
        <SettingsSelectRow
          title="Mois"
          description={targets[type()].month}
          options={initializePeriodMonthOptions()}
          current={month()}
          onSelect={setMonth}
        />
        <SettingsRow
          title="Cible calculée"
          description={targets[type()].target(initializePeriodMonthLabel(periodMonth()))}
        >
          <SettingsValue mono>{periodMonth()}</SettingsValue>
        </SettingsRow>
      </SettingsSection>
    </SettingsPage>
  );
}
