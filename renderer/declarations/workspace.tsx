/*
 * Shows what is to be filed, either as a summary or as one return with its official form. The
 * workflow snapshot of the period or company is parsed into an inventory and a plan, from which
 * the rows are made; the desk remembers which return is open, and that choice is looked up among
 * the rows. Badges, notices and buttons derive from these two sources, so a new snapshot or a new
 * choice updates them all. Until a snapshot is there, a waiting message or the reason of the
 * failure takes the place of the screen.
 */
import { createMemo, Show } from "solid-js";
import { todayIso } from "../../platform/accounting/records/days";
import { declarationFormCodesForTab } from "../../platform/accounting/records/declarations";
import { useDatabase } from "../data/context";
import { plainReason } from "../data/plain-reason";
import { parseActionPlan } from "../data/workflow/action-plan";
import { parseInventory } from "../data/workflow/inventory";
import { GLOBAL_WORKFLOW_ID, hasTolvoWorkflowSnapshot } from "../data/workflow/snapshot";
import { TolvoButton } from "../kit/button/tolvo-button";
import { firstFocusable, leadKeysTo } from "../kit/focusable";
import { PlaceState } from "../kit/place-state/place-state";
import {
  TolvoWorkScreen,
  TolvoWorkScreenScroll,
  TolvoWorkScreenSurface,
} from "../kit/work-screen/work-screen";
import { keepPlace } from "../workflow/kept-place";
import { attentionFor } from "./attention";
import { figuresNotice, returnBadges, summaryBadges } from "./badges";
import type { DeclarationDesk } from "./desk";
import { OfficialForm } from "./official-form";
import { declarationRows, documentTab, findForm, shownReturns, waitingEntries } from "./rows";
import { StepNotes } from "./step-notes";
import { nextStep, stepLabel } from "./steps";
import { DeclarationSummary } from "./summary";
import { WorkspaceHead } from "./workspace-head";

interface DeclarationWorkspaceProps {
  /** None for the whole company. */
  readonly periodId: string | null;
  /**
   * Holds the open return for each periodId and carries out the steps; this component keeps no
   * copy of either.
   */
  readonly desk: DeclarationDesk;
  readonly openTab: (tab: string) => void;
  readonly onOpenActions?: (() => void) | undefined;
}

/** What is to be filed in a period or in the whole company, and each return as its official form. */
export function DeclarationWorkspace(props: DeclarationWorkspaceProps) {
  const database = useDatabase();
  // Kept as a function so that what reads it follows the period and the data: a change of
  // props.periodId switches to the other snapshot.
  const snapshot = () =>
    props.periodId ? database.workflowDataForPeriod(props.periodId) : database.globalWorkflowData();
  const status = () => snapshot()?.periodStatus ?? null;
  const inventory = createMemo(() => parseInventory(snapshot()?.inventory ?? {}));
  const plan = createMemo(() => parseActionPlan(snapshot()?.actionPlan));
  // A period managed elsewhere passes no date for today, so its rows are made without anything to
  // measure lateness against. Otherwise today's date is read when the memo runs, not as the clock
  // moves.
  const rows = createMemo(() => {
    const isElsewhere = status()?.phase === "managed_externally";
    return declarationRows(inventory(), plan(), isElsewhere ? undefined : todayIso());
  });

  const place = () => props.desk.place(props.periodId);
  // The period of the open return comes first. In the company view props.periodId is null, so the
  // return's own period is the one that counts there.
  const shownPeriodId = createMemo(() => place()?.periodId ?? props.periodId ?? "");
  const returns = createMemo(() => shownReturns(rows(), shownPeriodId()));
  // A remembered code is looked up afresh in the returns now on show. If it is no longer among
  // them the result is undefined, and the summary appears instead of a form that cannot be found.
  const shown = createMemo(() => {
    const code = place()?.code;
    return code ? findForm(returns(), code) : undefined;
  });
  /** One for each period: the same form of another one is another form. */
  const form = createMemo(
    () => {
      // Makes a new object at each run, even for the same form. The comparison below keeps the
      // former object when code and period are equal; without it each new snapshot would make the
      // keyed Show build the official form again. CA3 of october and CA3 of november differ by
      // period, so that move does rebuild it.
      const code = shown()?.form;
      return code ? { periodId: shownPeriodId(), code } : undefined;
    },
    undefined,
    { equals: (one, other) => one?.code === other?.code && one?.periodId === other?.periodId },
  );

  // The period's label is added in the company view only, where returns of several periods can be
  // opened; within one period it is left out.
  const badges = () => {
    const current = shown();
    return current
      ? returnBadges(
          current.row,
          props.periodId ? undefined : database.periodLabel(shownPeriodId()),
        )
      : summaryBadges(inventory().end_date, status(), rows());
  };
  // Warns about the figures of the open return, counting the entries that wait in its own period.
  // Nothing is open on the summary, so there is no notice.
  const notice = () => {
    const current = shown();
    return current && figuresNotice(current.row, waitingEntries(plan(), shownPeriodId()));
  };
  // Needs the status of the period as well as the rows, and stays undefined until a snapshot
  // brings one.
  const attention = createMemo(() => {
    const current = status();
    return current ? attentionFor(rows(), current, plan()) : undefined;
  });

  let surface: HTMLElement | undefined;
  /** The button of a step goes with it. */
  function leadOn() {
    // When a focused button is removed, the browser hands the focus to the body. Any other active
    // element means that the focus is still somewhere useful, and it must not be pulled away.
    if (document.activeElement !== document.body) return;
    // Runs after a step has settled and also when the notes report ready. The button found is that
    // of the following step, if the row has one; otherwise the first element that can take the
    // focus serves.
    const next = surface?.querySelector<HTMLElement>(".declaration-step");
    leadKeysTo(next ?? firstFocusable(surface));
  }

  // The key has to name the same scope as the snapshot: the period, or the global id for the
  // company. It is read only while no snapshot is there, so a later failed load leaves the data on
  // screen.
  const failure = () =>
    database.queryState(["workflow", props.periodId ?? GLOBAL_WORKFLOW_ID])?.error;
  return (
    <TolvoWorkScreen ref={(element) => (surface = element)}>
      <TolvoWorkScreenSurface>
        <Show
          when={hasTolvoWorkflowSnapshot(snapshot())}
          fallback={
            <Show
              when={failure()}
              fallback={<PlaceState state="waiting" message="Chargement..." />}
            >
              {(error) => (
                <PlaceState
                  state="failed"
                  title="Déclarations illisibles"
                  message={plainReason(error())}
                />
              )}
            </Show>
          }
        >
          <WorkspaceHead
            returns={returns()}
            shown={shown()}
            badges={badges()}
            onSelect={(code) =>
              props.desk.show(
                props.periodId,
                code ? { periodId: shownPeriodId(), code } : undefined,
              )
            }
          >
            <Show when={shown()?.row}>
              {(row) => (
                <div class="declaration-steps">
                  <Show when={documentTab(row())}>
                    {(tab) => (
                      <TolvoButton size="small" onClick={() => props.openTab(tab())}>
                        PDF
                      </TolvoButton>
                    )}
                  </Show>
                  <Show when={nextStep(row())}>
                    {(step) => (
                      <TolvoButton
                        class="declaration-step"
                        size="small"
                        disabled={props.desk.stepOf(row())?.kind === "running"}
                        onClick={() => void props.desk.take(row(), step()).then(leadOn)}
                      >
                        {stepLabel(step(), row())}
                      </TolvoButton>
                    )}
                  </Show>
                </div>
              )}
            </Show>
          </WorkspaceHead>
          <Show
            when={shown()}
            fallback={
              <TolvoWorkScreenScroll
                ref={keepPlace(() => `${database.directory} ${props.periodId} returns`)}
              >
                <DeclarationSummary
                  rows={rows()}
                  periodId={props.periodId}
                  attention={attention()}
                  desk={props.desk}
                  openTab={props.openTab}
                  onOpenActions={props.onOpenActions}
                />
              </TolvoWorkScreenScroll>
            }
          >
            <Show when={shown()?.row}>
              {(row) => (
                <StepNotes
                  row={row()}
                  desk={props.desk}
                  onReady={leadOn}
                  frame={(notes) => <div class="declaration-preview">{notes}</div>}
                />
              )}
            </Show>
            <Show
              when={form()}
              keyed
              fallback={
                <PlaceState
                  state="empty"
                  message={`Aucun formulaire rempli dans ${declarationFormCodesForTab(shown()?.row.code ?? "").join(", ")}.`}
                />
              }
            >
              {({ periodId, code }) => (
                <>
                  <Show when={notice()}>
                    {(text) => <p class="declaration-notice declaration-preview">{text()}</p>}
                  </Show>
                  <OfficialForm periodId={periodId} formCode={code} />
                </>
              )}
            </Show>
          </Show>
        </Show>
      </TolvoWorkScreenSurface>
    </TolvoWorkScreen>
  );
}
