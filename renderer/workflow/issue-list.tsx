import { For, Index, Show } from "solid-js";
import { questionOf } from "../../platform/accounting/records/blockings";
import type { WorkflowIssueExample } from "../data/workflow/issue-examples";
import { announce } from "../foundation/window-events";
import { type IssueLine, issueLine, issueText } from "./issue-texts";
import "./issue-list.css";

/** How to open what an example is about; nothing when there is no such place. */
export function openerOf(example: WorkflowIssueExample): (() => void) | undefined {
  const { viewName, filters, entityType, entityId, subject } = example;
  if (viewName) {
    return () => announce("tolvo-open-view", { name: viewName, ...(filters && { filters }) });
  }
  const isMovement = subject?.kind === "bank_transaction";
  // A movement is shown in its statement.
  const id = (isMovement ? subject.statement_id : entityId)?.trim();
  if (!id) return undefined;
  switch (entityType) {
    case "document": {
      // What is asked of it is open there.
      const section = isMovement
        ? "reconciliation"
        : example.code && questionOf(example.code)?.section;
      return () =>
        announce("tolvo-open-document", {
          doc_id: id,
          ...(section && { section }),
          ...(isMovement && entityId && { movement: entityId }),
        });
    }
    case "period":
      return () => announce("tolvo-select-workflow-period", { periodId: id });
    case "bank_account":
      return () => announce("tolvo-open-settings", { tab: "banks" });
    default:
      return undefined;
  }
}

/** They come by what is wrong with them; what leads to more has no day and stays last. */
const oldestFirst = (examples: readonly WorkflowIssueExample[]) =>
  examples.toSorted((one, other) =>
    (one.subject?.date ?? "9").localeCompare(other.subject?.date ?? "9"),
  );

interface WorkflowActionIssueExampleListProps {
  readonly examples: readonly WorkflowIssueExample[];
  /** A heading above says what is wrong with them. */
  readonly isHeaded?: boolean;
}

const columns = ["day", "amount", "words"] as const satisfies readonly (keyof IssueLine)[];

/** In columns for the eye; whoever copies it, or hears it read, gets one sentence. */
const Line = (props: { readonly line: IssueLine }) => (
  <For each={columns.filter((column) => props.line[column])}>
    {(column, place) => (
      <>
        <Show when={place() > 0}>
          <span class="sr-only"> · </span>
        </Show>
        <span data-column={column}>{props.line[column]}</span>
      </>
    )}
  </For>
);

/** What an action is about, one line each. */
export function WorkflowActionIssueExampleList(props: WorkflowActionIssueExampleListProps) {
  return (
    <Show when={props.examples.length > 0}>
      <ul class="workflow-issues tolvo-scroll-fade">
        <Index each={oldestFirst(props.examples)}>
          {(example) => {
            const line = () => issueLine(example(), props.isHeaded);
            return (
              <li title={issueText(line())}>
                <Show
                  when={openerOf(example())}
                  fallback={
                    <p>
                      <Line line={line()} />
                    </p>
                  }
                >
                  {(open) => (
                    <button type="button" onClick={() => open()()}>
                      <Line line={line()} />
                    </button>
                  )}
                </Show>
              </li>
            );
          }}
        </Index>
      </ul>
    </Show>
  );
}
