/*
 * Shows the clearing entry of a reconciliation with its state and lines and, while it waits for
 * confirmation, the buttons that confirm or reject it. A decision runs in one task through
 * `decideDraft`, inside `tellChange`. The component keeps no copy of the document: tag, lines and
 * buttons follow its props, so they change when the parent passes a newer document.
 */
import { Show } from "solid-js";
import type { ClearingDocument } from "../../../platform/accounting/records/reconciliation";
import { useDatabase } from "../../data/context";
import { Alert } from "../../forms/alert";
import { decideDraft } from "../../forms/decide-draft";
import { createTask } from "../../forms/task";
import { tellChange } from "../../forms/tell-change";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { SectionActionBar } from "../../kit/section/section";
import { TolvoTag } from "../../kit/tag/tag";
import { showToast } from "../../kit/toast/toast";
import { EntryTable } from "../entries/entry-table";
import { PieceLink } from "../piece-link";

/**
 * Text and variant of the tag.
 */
const stateOf = ({ stage }: ClearingDocument) => {
  if (stage === "done") return ["Validée", "success"] as const;
  // Any stage besides "done" is a warning, and those other than "draft" read "À valider".
  return [stage === "draft" ? "Brouillon" : "À valider", "warning"] as const;
};

/** The entry that a reconciliation led to; one that was only proposed is decided on here. */
export function ClearingEntry(props: { readonly document: ClearingDocument }) {
  const database = useDatabase();
  const task = createTask();
  // The buttons hang on this blocking reason and not on the stage, so the tag alone doesn't tell
  // whether a decision can be made here.
  const isOpen = () =>
    props.document.blocking_reasons.some(({ code }) => code === "draft_pending_confirmation");
  // Both buttons share the task: while one decision runs, neither can be clicked.
  const decide = (isRejected: boolean) =>
    task.start(async () => {
      // Read once at the start, so the decision stays with the document that was shown when the
      // user clicked.
      const { id } = props.document;
      const answer = await tellChange(database, (books) => decideDraft(books, id, isRejected));
      // Without an answer nothing is announced, and the buttons become usable again when the task
      // ends.
      if (answer)
        showToast({ variant: "success", title: isRejected ? "OD rejetée" : "OD confirmée" });
    });
  return (
    <section class="reconciliation-clearing">
      <header>
        <PieceLink docId={props.document.id}>OD d'apurement</PieceLink>
        <TolvoTag variant={stateOf(props.document)[1]}>{stateOf(props.document)[0]}</TolvoTag>
      </header>
      <Show when={props.document.lignes.length > 0}>
        <EntryTable lines={props.document.lignes} />
      </Show>
      <Show when={isOpen()}>
        <Alert icon="triangle-alert" tone="warning">
          Cette OD est en brouillon. Confirmez-la pour la comptabiliser, ou rejetez-la pour revenir
          en arrière.
        </Alert>
        <SectionActionBar
          right={
            <>
              <TolvoButton
                variant="ghost"
                size="small"
                disabled={task.running()}
                onClick={() => void decide(true)}
              >
                Rejeter
              </TolvoButton>
              <TolvoButton
                variant="primary"
                size="small"
                disabled={task.running()}
                onClick={() => void decide(false)}
              >
                {task.running() ? "Confirmation..." : "Confirmer l'OD"}
              </TolvoButton>
            </>
          }
        />
      </Show>
    </section>
  );
}
