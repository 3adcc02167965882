/*
 * Lists the periods of a new company and records which of them are handled elsewhere. The calls go
 * to the folder given as `directory`. The list is read on mount and again after each change, since
 * the server may have changed more rows than the chosen one. Choices wait in one queue, so each
 * change and its new reading end before the next begins.
 */
import { For, Index, onMount, Show } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { isMcpError, mcpErrorText } from "../../data/calls/answers";
import { queryRows } from "../../data/calls/tool-calls";
import { plainReason } from "../../data/plain-reason";
import { tellFailure } from "../../forms/failure";
import { announce } from "../../foundation/window-events";
import { TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { SettingsSelectRow } from "../../kit/settings-row/settings-row";
import { formatDisplay } from "../../tables/date-field/days";
import {
  goesWithExercise,
  MANAGEMENT_OPTIONS,
  managementOf,
  UNDECIDED,
} from "../company/periods/periods";
import { ONBOARDING_PERIODS_SQL, type OnboardingPeriod } from "../company-sql";
import { callToolIn } from "./create-company";
import { periodGroups } from "./period-groups";

/**
 * Takes the title first, as the calls here read; `tellFailure` wants them the other way round.
 */
const fail = (title: string, description: string) => tellFailure(description, title);

/** Says for each period of a new company whether somebody else has declared it already. */
export function PriorDeclarations(props: { directory: string }) {
  // Without a list the first reading still runs and the loading notice stands; an empty list shows
  // that there is nothing to set.
  const [periods, setPeriods] = createStore<{ list?: OnboardingPeriod[] }>({});

  // A failed reading is told and then counts as an empty list, so the loading notice doesn't stay
  // for ever.
  async function read() {
    const rows = await queryRows(
      (tool, args) => callToolIn(props.directory, tool, args),
      ONBOARDING_PERIODS_SQL,
    ).catch((error) => {
      fail("Erreur", plainReason(error));
      return [];
    });
    // Rows that stay are not drawn anew: one of them has the focus.
    setPeriods("list", reconcile([...rows]));
  }
  onMount(() => void read());

  // Marks the chosen period, and by `with_earlier` the ones before it. The list is read again even
  // after a refusal, so that the rows show what the books hold and not what was picked.
  async function manage(chosen: OnboardingPeriod, value: boolean) {
    try {
      const answer = await callToolIn(props.directory, "period_action", {
        action: "SET_MANAGED_EXTERNALLY",
        params: { period_id: chosen.id, value, with_earlier: true },
      });
      // A tool can refuse in its answer without throwing, so both ways of failing are told, each
      // under its own title.
      if (isMcpError(answer)) fail("Mise à jour impossible", mcpErrorText(answer));
    } catch (error) {
      fail("Erreur", plainReason(error));
    } finally {
      // The own list is up to date before other parts of the window hear of the change.
      await read();
      announce("tolvo-db-changed", { source: "onboarding-periods" });
    }
  }
  // Whoever goes through the list quickly is heard each time.
  let changes = Promise.resolve();
  // `manage` tells of a failed call itself, so a refused choice doesn't keep the next ones from
  // running. Of two quick choices the second is sent only after the first was answered and the
  // list read again.
  const manageNext = (...choice: Parameters<typeof manage>) => {
    changes = changes.then(() => manage(...choice));
  };

  // `Index` holds the sections by position, because `periodGroups` makes new group objects at each
  // reading and `For` would draw every section anew. Within a section `For` goes by the period,
  // whose object `reconcile` keeps. A period inside an exercise that is managed elsewhere shows as
  // external and is locked, whatever its own row says.
  return (
    <TolvoDialogBody class="add-company-periods">
      <p class="add-company-intro">
        Tolvo a créé les périodes déclaratives à partir de vos paramètres fiscaux. Indiquez celles
        qui sont déjà traitées ailleurs (cabinet, logiciel tiers) — elles n'apparaîtront plus dans
        votre plan d'action. La dernière suffit&nbsp;: les précédentes du même exercice suivent. Ce
        qui reste «&nbsp;À préciser&nbsp;» vous sera demandé dans «&nbsp;À faire&nbsp;». Vous
        pourrez toujours modifier ce choix dans les paramètres.
      </p>
      <Show
        when={periods.list}
        fallback={<Notice title="Chargement" text="Récupération des périodes déclaratives." />}
      >
        {(list) => (
          // No step of its own: the button that ends the wizard has the focus by now.
          <TolvoDialogBody class="tolvo-canon-fieldrows">
            <Index
              each={periodGroups(list())}
              fallback={
                <Notice
                  title="Aucune période"
                  text="Aucune période à configurer — vous pouvez continuer."
                />
              }
            >
              {(group) => (
                <section>
                  <h3 class="tolvo-canon-section-title">{group().label}</h3>
                  <For each={group().periods}>
                    {(period) => (
                      <SettingsSelectRow
                        title={period.label}
                        description={`${formatDisplay(period.start_date)} → ${formatDisplay(period.end_date)}`}
                        options={MANAGEMENT_OPTIONS}
                        disabled={goesWithExercise(period, list())}
                        current={
                          goesWithExercise(period, list()) ? "external" : managementOf(period)
                        }
                        placeholder={UNDECIDED}
                        onSelect={(value) => manageNext(period, value === "external")}
                      />
                    )}
                  </For>
                </section>
              )}
            </Index>
          </TolvoDialogBody>
        )}
      </Show>
    </TolvoDialogBody>
  );
}

function Notice(props: { title: string; text: string }) {
  return (
    <div class="tolvo-canon-alert">
      <strong>{props.title}</strong>
      <p>{props.text}</p>
    </div>
  );
}
