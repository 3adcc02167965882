/*
 * Makes accounting entries final, with a question first where the step deserves one.
 * `useEntryApproval` looks up which pieces have unsaved corrections, leaves their entries out, and
 * groups the rest by period. If several periods or left-out pieces call for it, a dialog has to be
 * confirmed before anything is sent. The periods then go to the database one by one, and a single
 * toast gives the sum. A signal tells the plan's buttons that an approval is under way.
 */
import { type Accessor, createSignal, Show } from "solid-js";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import type { WorkContextOption } from "../data/work-context/options";
import { getWorkflowActionPeriodContext } from "../data/workflow/actions";
import { SAVE_FIRST } from "../forms/blocking-banner";
import { tellFailure } from "../forms/failure";
import { tellChange } from "../forms/tell-change";
import { counted } from "../foundation/plural";
import { TolvoButton } from "../kit/button/tolvo-button";
import { useDialog } from "../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogQuestion } from "../kit/dialog/tolvo-dialog";
import { showToast } from "../kit/toast/toast";
import { useUnsavedCorrections } from "../state/unsaved-work";
import { approvableIn, approvalLabel, entriesOf, namesOf } from "./approval";

interface Question {
  readonly label: string;
  readonly periods: readonly string[];
  /** Names of pieces that are left out. */
  readonly unsaved: string;
}

/**
 * The label serves as title and as the confirming button, so both name the same count. Focus
 * starts on "Pas encore", so that a hasty Enter approves nothing.
 */
function ApprovalDialog(props: Question & { readonly onAnswer: (isMeant: boolean) => void }) {
  return (
    <TolvoDialog
      lang="fr"
      title={`${props.label}\u00a0?`}
      description={[
        props.periods.length > 1 &&
          `${props.periods.length} périodes\u00a0: ${props.periods.join(", ")}.`,
        "Une écriture validée ne se modifie plus\u00a0: une erreur se corrige par contrepassation.",
      ]
        .filter(Boolean)
        .join(" ")}
      variant="form"
      fit
    >
      <Show when={props.unsaved}>
        <TolvoDialogQuestion>
          <p class="tolvo-canon-alert" data-tone="warning">
            Laissé de côté, car des modifications n'y sont pas sauvegardées&nbsp;: {props.unsaved}
          </p>
        </TolvoDialogQuestion>
      </Show>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" autofocus onClick={() => props.onAnswer(false)}>
          Pas encore
        </TolvoButton>
        <TolvoButton variant="primary" onClick={() => props.onAnswer(true)}>
          {props.label}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}

/** What bears no VAT waits in the exercise, and the rest of its month in the period that declares it. */
function isOneMonth(
  ready: readonly { readonly period_id: string }[],
  periods: readonly WorkContextOption[],
): boolean {
  // A period that is not among the options finds no match, which makes `known` shorter than
  // `ready` and the answer false: what is unknown gets a question.
  const known = ready.flatMap(({ period_id }) =>
    periods.filter(({ periodId }) => periodId === period_id),
  );
  const declared = known.filter(({ periodType }) => periodType !== "EXERCICE");
  const exercises = new Set(known.map(({ exerciseId }) => exerciseId));
  // One VAT period and the `EXERCICE` period of exercise 2026 give 2 known, 1 declared and 1
  // exercise: true. Two VAT periods give 2 declared: false.
  return known.length === ready.length && declared.length < 2 && exercises.size === 1;
}

/**
 * Makes the entries final that these actions list. One period is approved at once; several ask first, and
 * so do pieces with corrections that nobody saved: the old amounts would be final.
 */
export function useEntryApproval(periods: Accessor<readonly WorkContextOption[]>) {
  const database = useDatabase();
  const dialog = useDialog();
  const findUnsaved = useUnsavedCorrections();

  // Resolves to true only by the confirming button; closing the dialog in another way counts as
  // no.
  const ask = (question: Question) =>
    new Promise<boolean>((resolve) => {
      // Resolve before closing: a promise settles once, so the `resolve(false)` of the close
      // callback then changes nothing. The other way round, a yes could turn into a no.
      const answer = (isMeant: boolean) => {
        resolve(isMeant);
        dialog.close();
      };
      void dialog.show(
        () => <ApprovalDialog {...question} onAnswer={answer} />,
        () => resolve(false),
      );
    });

  async function approveNow(actions: readonly WorkflowAction[]): Promise<void> {
    if (!(await database.areSentTaken())) return void tellFailure(SAVE_FIRST);
    const unsaved = await findUnsaved(entriesOf(actions).map(({ piece }) => piece));
    // The same set feeds both lines, so each piece whose entries are left out here can be named in
    // the dialog or the failure.
    const ready = approvableIn(actions, unsaved);
    const names = namesOf(actions, unsaved);
    if (ready.length === 0) {
      tellFailure(
        `Sauvegardez-les ou annulez-les d'abord\u00a0: ${names}`,
        "Modifications non sauvegardées",
      );
      return;
    }
    // Counts what will be sent, not what the actions list: with 3 entries waiting and 1 left out,
    // the button says 2.
    const count = ready.flatMap(({ entry_ids }) => entry_ids).length;
    const question = {
      label: approvalLabel(count),
      periods: ready.flatMap(
        ({ action }) => getWorkflowActionPeriodContext(action, periods())?.label ?? [],
      ),
      unsaved: names,
    };
    // Two periods of one month pass without a question, but a single unsaved piece asks even for
    // one period. A no ends here, before any call.
    const isMuch = ready.length > 1 && !isOneMonth(ready, periods());
    if ((isMuch || unsaved.size > 0) && !(await ask(question))) return;
    let approved = 0;
    // Each period is awaited before the next is sent. If the second of three fails, the third is
    // not sent, while the entries of the first are still counted in the toast.
    for (const { period_id, entry_ids } of ready) {
      const answer = await tellChange(database, ({ callAction }) =>
        callAction("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id, entry_ids }),
      );
      // The next success would take the reason from the screen.
      if (!answer) break;
      approved += answer.approved_count;
    }
    if (approved > 0)
      showToast({ variant: "success", title: counted(approved, "écriture validée") });
  }

  const [isApproving, setApproving] = createSignal(false);
  return {
    /** The plan is drawn anew after each period, with buttons that know nothing of the others still under way. */
    isApproving,
    // The flag stays up while the question is open, and `finally` lowers it on a refusal or a
    // thrown error too; otherwise it would stay up for good.
    async approve(actions: readonly WorkflowAction[]): Promise<void> {
      setApproving(true);
      await approveNow(actions).finally(() => setApproving(false));
    },
  };
}

export type EntryApproval = ReturnType<typeof useEntryApproval>;
