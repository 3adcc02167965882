/*
 * Shows one period with its dates, stage, open points and management mode, and offers the changes
 * that its state allows. The view changes nothing itself: closing, reopening and the management
 * choice go out through the callbacks, and new values come back in through props.period. An open
 * period gets the closing button, any other gets the reopening button, which unfolds a form asking
 * for a reason. While running is set, the controls that would start a change are disabled.
 */
import { createSignal, onMount, Show } from "solid-js";
import { announce } from "../../../foundation/window-events";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { TextField } from "../../../kit/text-field/text-field";
import { Tooltip } from "../../../kit/tooltip/tooltip";
import { formatDisplay } from "../../../tables/date-field/days";
import {
  SettingsBadge,
  SettingsHeader,
  SettingsPage,
  SettingsSection,
  SettingsValue,
} from "../../blocks/blocks";
import { typeLabel } from "./new-period";
import type { PeriodAction } from "./period-actions";
import { canClose, closeHint, missingForClosing, type SettingsPeriod } from "./period-list";
import { MANAGEMENT_OPTIONS, managementOf, stageLabel, UNDECIDED } from "./periods";
import "./period-detail.css";

export function PeriodDetailView(props: {
  period: SettingsPeriod;
  /** What is being done to a period, this one or another. */
  running: PeriodAction | undefined;
  onBack: () => void;
  onClose: () => void;
  /**
   * The result decides what happens to the form: a truthy one closes it, a falsy one leaves it
   * open with the typed reason still in it.
   */
  onReopen: (reason: string) => Promise<unknown>;
  /**
   * Receives true for the option "external" and false for any other.
   */
  onSetManaged: (elsewhere: boolean) => void;
}) {
  // Also disables the button that opens the form, so it can't be asked for again while it is
  // shown.
  const [isReopening, setReopening] = createSignal(false);
  // Kept as a function so that the stage is read from the props at each use; a constant would
  // freeze the stage of the first rendering.
  const isOpen = () => props.period.stage === "open";
  // True for a change to any period, since running doesn't say which one is concerned.
  const isBusy = () => props.running !== undefined;
  const dialog = useDialog();
  // Leaves the settings dialog before announcing the period, so that whoever listens for the event
  // can show it without the dialog on top.
  function showPlan() {
    dialog.close();
    announce("tolvo-select-workflow-period", { periodId: props.period.id });
  }
  // Used in the row of active points and in the row on what is missing before closing. The two
  // never show together, because missingForClosing gives undefined as soon as blocking_count is
  // above 0.
  const PlanButton = () => (
    <TolvoButton variant="secondary" onClick={showPlan}>
      Ouvrir «&nbsp;À faire&nbsp;»
    </TolvoButton>
  );

  return (
    <SettingsPage>
      <SettingsHeader
        title={props.period.label}
        description="Détail déclaratif, statut et mode de gestion de la période."
        onBack={() => props.onBack()}
        actions={
          <Show
            when={isOpen()}
            fallback={
              <TolvoButton
                variant="destructive"
                disabled={isBusy() || isReopening()}
                onClick={() => setReopening(true)}
              >
                Réouvrir
              </TolvoButton>
            }
          >
            <Tooltip value={closeHint(props.period)} inactive={!closeHint(props.period)}>
              <TolvoButton
                disabled={isBusy() || !canClose(props.period)}
                onClick={() => props.onClose()}
              >
                {props.running === "CLOSE" ? "Clôture..." : "Clôturer"}
              </TolvoButton>
            </Tooltip>
          </Show>
        }
      />
      <SettingsSection>
        <SettingsRow title="Type" description="Nature de la période">
          <SettingsValue>{typeLabel(props.period.type)}</SettingsValue>
        </SettingsRow>
        <SettingsRow title="Début" description="Premier jour inclus">
          <SettingsValue>{formatDisplay(props.period.start_date)}</SettingsValue>
        </SettingsRow>
        <SettingsRow title="Fin" description="Dernier jour inclus">
          <SettingsValue>{formatDisplay(props.period.end_date)}</SettingsValue>
        </SettingsRow>
        <SettingsRow title="Statut" description="Stade courant de la période">
          <SettingsBadge tone={isOpen() ? "warning" : "success"}>
            {stageLabel(props.period.stage)}
          </SettingsBadge>
        </SettingsRow>
        <Show when={props.period.blocking_count > 0}>
          <SettingsRow
            title="Points actifs"
            description={
              props.period.closable || !isOpen()
                ? "Suivis non bloquants conservés après clôture"
                : "À traiter dans «\u00a0À faire\u00a0» avant la clôture"
            }
          >
            <SettingsValue>{props.period.blocking_count}</SettingsValue>
            <PlanButton />
          </SettingsRow>
        </Show>
        <Show when={missingForClosing(props.period)}>
          {(missing) => (
            <SettingsRow title="Avant la clôture" description={missing()}>
              <PlanButton />
            </SettingsRow>
          )}
        </Show>
        <Show when={props.period.reopen_count > 0}>
          <SettingsRow
            title="Réouvertures"
            description="Nombre de fois où la période a été rouverte"
          >
            <SettingsValue>{props.period.reopen_count}</SettingsValue>
          </SettingsRow>
        </Show>
        <SettingsSelectRow
          title="Gestion"
          description={
            props.period.goesWithExercise
              ? "Son exercice est géré ailleurs\u00a0: cette période l'est aussi."
              : "Définit si cette période est traitée par Tolvo ou gérée ailleurs (cabinet, logiciel tiers)."
          }
          options={MANAGEMENT_OPTIONS}
          current={managementOf(props.period)}
          placeholder={UNDECIDED}
          disabled={isBusy() || props.period.goesWithExercise}
          onSelect={(value) => props.onSetManaged(value === "external")}
        />
      </SettingsSection>
      <Show when={isReopening()}>
        <ReopenForm
          busy={isBusy()}
          onCancel={() => setReopening(false)}
          onConfirm={async (reason) => {
            // What was refused may be sent again.
            if (await props.onReopen(reason)) setReopening(false);
          }}
        />
      </Show>
    </SettingsPage>
  );
}

/**
 * Asks for the reason of a reopening and holds the draft in its own signal. The parent mounts it
 * only while it is wanted, so cancelling drops the text and the next opening starts empty.
 */
function ReopenForm(props: {
  busy: boolean;
  onCancel: () => void;
  /**
   * Gets the reason trimmed. Nothing is awaited here: the parent decides when the form goes away.
   */
  onConfirm: (reason: string) => void;
}) {
  const [reason, setReason] = createSignal("");
  // Assigned by the ref below while the form is being created, hence before onMount reads it; the
  // exclamation mark tells the compiler so.
  let form!: HTMLFormElement;
  onMount(() => {
    // The focus must not scroll by itself, since the next line does so for the whole form: its end
    // is brought into view, with the buttons and not just the text field.
    form.querySelector("textarea")?.focus({ preventScroll: true });
    form.scrollIntoView({ block: "end" });
  });
  return (
    <form
      class="reopen-period"
      ref={(element) => {
        form = element;
      }}
      data-entered={reason().trim() !== ""}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        // Trimmed like the test that enables the submit button, so "  paie " is sent as "paie" and
        // a text of blanks alone leaves the button disabled.
        props.onConfirm(reason().trim());
      }}
    >
      <h3 class="tolvo-canon-section-title">Réouvrir la période</h3>
      <SettingsRow
        title="Raison"
        description="Les déclarations déjà préparées ou déposées seront à revoir&nbsp;; pour un exercice, les acomptes et le solde d'IS de l'année suivante aussi. La raison reste dans l'historique."
      >
        <TextField
          label="Raison"
          hideLabel
          multiline
          placeholder="Ex&nbsp;: correction d'une écriture de paie sur décembre"
          value={reason()}
          onChange={setReason}
        />
      </SettingsRow>
      <SettingsRow title="Validation" description="Confirme ou annule la demande de réouverture">
        <TolvoButton disabled={props.busy} onClick={() => props.onCancel()}>
          Annuler
        </TolvoButton>
        <TolvoButton type="submit" variant="destructive" disabled={props.busy || !reason().trim()}>
          {props.busy ? "Réouverture..." : "Confirmer"}
        </TolvoButton>
      </SettingsRow>
    </form>
  );
}
