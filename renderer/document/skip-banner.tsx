/*
 * Shows that a step was passed over, with the reasons given, and lets the user take it up again.
 * Resuming lifts the skip of each code through the database, then tells the parent by onResumed.
 */
import type { DocumentRecord } from "../../platform/accounting/records/pieces";
import { isMcpError, mcpErrorText } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { Alert } from "../forms/alert";
import { tellFailure } from "../forms/failure";
import { createTask } from "../forms/task";
import { showToast } from "../kit/toast/toast";

/** A step that was put aside, with the reason, and the way back to it. */
export function SkipBanner(props: {
  readonly document: DocumentRecord;
  readonly codes: readonly string[];
  readonly onResumed: () => void;
}) {
  const database = useDatabase();
  const task = createTask();
  const text = () => {
    const skipped = props.document.metadata.skipped_blockings ?? [];
    // The final full stop goes, since the sentence adds its own: "Doublon." and "Hors délai"
    // become "Étape passée — Doublon · Hors délai."
    const reasons = skipped
      .filter(({ code, reason }) => props.codes.includes(code) && reason.trim())
      .map(({ reason }) => reason.replace(/\.$/, ""));
    return `Étape passée${reasons.length > 0 ? ` — ${reasons.join(" · ")}` : ""}.`;
  };
  const resume = () =>
    task.start(async () => {
      // One after the other: the first refusal ends the loop, so later codes aren't sent, and
      // neither the toast nor onResumed follows.
      for (const code of props.codes) {
        const answer = await database.unskipBlocking("document", props.document.id, code);
        if (isMcpError(answer)) return tellFailure(mcpErrorText(answer), "Reprise impossible");
      }
      showToast({ variant: "success", title: "Étape reprise" });
      props.onResumed();
    });
  return (
    <Alert icon="rotate-ccw">
      <p>{text()}</p>
      <button
        type="button"
        class="tolvo-canon-alert-link"
        disabled={task.running()}
        onClick={() => void resume()}
      >
        Reprendre cette étape
      </button>
    </Alert>
  );
}
