import { For, type JSX, Show } from "solid-js";
import type { AmountToTell } from "../../platform/accounting/records/declarations";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import { collectWorkflowActionIssueExamples } from "../data/workflow/issue-examples";
import { announce } from "../foundation/window-events";
import { TolvoIconButton } from "../kit/button/tolvo-icon-button";
import { isApproval } from "../workflow/approval";
import { useEntryApproval } from "../workflow/approve-entries";
import { isOneStep } from "../workflow/decisions";
import { WorkflowActionIssueExampleList } from "../workflow/issue-list";
import { WayButton } from "../workflow/way-button";
import { wayOf } from "../workflow/ways";
import type { DeclarationDesk } from "./desk";
import { preparedReturnSql } from "./filing-sql";
import { MissingAmounts } from "./missing-amounts";
import { Remark } from "./remark";
import type { DeclarationRow } from "./rows";

/** Something to do before, in the plan's words; what one click settles is settled here. */
function Obstacle(props: { readonly action: WorkflowAction; readonly onDone: () => void }) {
  const database = useDatabase();
  const approval = useEntryApproval(database.workContextOptions);
  return (
    <>
      <p>{props.action.summary}</p>
      <Show
        when={
          (isApproval(props.action) || isOneStep(props.action)) &&
          wayOf(props.action, database, approval)
        }
        fallback={
          <WorkflowActionIssueExampleList
            examples={collectWorkflowActionIssueExamples(props.action)}
          />
        }
      >
        {(way) => (
          <WayButton
            way={{
              label: way().label,
              isGoing: way().isGoing,
              async go() {
                const { onDone } = props;
                await way().go();
                onDone();
              },
            }}
          />
        )}
      </Show>
    </>
  );
}

/** Why a step was refused, or what is left to check: too long for a notice that goes by itself. */
export function StepNotes(props: {
  readonly row: DeclarationRow;
  readonly desk: DeclarationDesk;
  /** Something that was in the way is done. */
  readonly onReady: () => void;
  /** The place that they take where there are any. */
  readonly frame: (notes: JSX.Element) => JSX.Element;
}) {
  const stored = useDatabase().rows(() => {
    const { declaration } = props.row;
    return declaration && preparedReturnSql(declaration.id);
  });
  /** An answer to another return, or the agent, may have changed what is to check of this one meanwhile. */
  const notesNow = ({ notes, remarks }: { [name in "notes" | "remarks"]: readonly string[] }) => {
    const present = stored.value()?.[0]?.to_check;
    if (!present || remarks.length === 0) return notes;
    return [...present, ...notes.filter((note) => !remarks.includes(note))];
  };
  /** What was asked when it was prepared, by whomever and however long ago. */
  const asked = () => {
    const [known] = stored.value() ?? [];
    if (!known || known.to_tell.length === 0 || props.row.standing !== "to_file") return undefined;
    const notes = known.to_check;
    return { kind: "to_check", notes, remarks: notes, amounts: known.to_tell } as const;
  };
  const told = () => {
    const kept = props.desk.stepOf(props.row) ?? asked();
    if (!kept || kept.kind === "running" || kept.kind === "read") return undefined;
    const notes = kept.kind === "to_check" ? notesNow(kept) : kept.notes;
    if (notes.length === 0) return undefined;
    const state = { ...kept, notes };
    // They were said of figures that the books have left behind: preparing it again tells the new ones.
    if (state.kind === "to_check" && props.row.standing === "to_revise") return undefined;
    const lacksWork = state.kind === "refused" && state.lacksWork;
    const obstacles = lacksWork ? props.row.obstacles : [];
    // Whoever has seen to the last point needs no reminder of the first ones.
    return obstacles && { ...state, obstacles };
  };
  const isRefusal = () => told()?.kind === "refused";
  const amounts = () => {
    const state = told();
    const stillAsked = stored.value()?.[0]?.to_tell;
    const isTold = ({ cell_ref }: AmountToTell) =>
      stillAsked?.some((one) => one.cell_ref === cell_ref) === false;
    return state?.kind === "to_check" ? state.amounts.filter((one) => !isTold(one)) : [];
  };
  /** What only the user knows is told to the agent, who writes it into the return. */
  const askAgent = (notes: readonly string[]) => {
    const { label, periodId } = props.row;
    const prompt = `Aidez-moi à compléter la déclaration « ${label} ». ${notes.join(" ")}`;
    announce("tolvo-inject-prompt", { prompt, periodId });
  };
  return (
    <Show when={told()}>
      {(state) =>
        props.frame(
          <div
            class="tolvo-canon-alert"
            role={isRefusal() ? "alert" : "status"}
            data-tone={isRefusal() ? "critical" : "warning"}
          >
            <div class="tolvo-canon-alert-body tolvo-canon-alert-text">
              <Show
                when={state().obstacles.length > 0}
                fallback={
                  <For each={state().notes}>
                    {(note) => <Remark text={note} named={stored.value()?.[0]?.named} />}
                  </For>
                }
              >
                <p>À régler avant de préparer cette déclaration&nbsp;:</p>
                <For each={state().obstacles}>
                  {(action) => <Obstacle action={action} onDone={props.onReady} />}
                </For>
              </Show>
              <Show when={amounts().length > 0}>
                <MissingAmounts
                  amounts={amounts()}
                  onTold={(told) => props.desk.complete(props.row, told)}
                />
              </Show>
              <Show when={!isRefusal()}>
                <button
                  type="button"
                  class="tolvo-canon-alert-link"
                  onClick={() => askAgent(state().notes)}
                >
                  Demander à l'agent
                </button>
              </Show>
            </div>
            <TolvoIconButton
              icon="x"
              aria-label="Masquer"
              onClick={() => props.desk.forgetStep(props.row)}
            />
          </div>,
        )
      }
    </Show>
  );
}
