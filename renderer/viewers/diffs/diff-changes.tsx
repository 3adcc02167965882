/*
 * Sums the added and removed lines of one change or a list and draws both totals, or nothing when
 * both are zero.
 */
import { Show } from "solid-js";
import { classNames } from "../../kit/classes";
import "./diff-changes.css";

interface LineCounts {
  readonly additions?: number | undefined;
  readonly deletions?: number | undefined;
}

interface DiffChangesProps {
  /** Of one change, or of several together. */
  changes: LineCounts | readonly LineCounts[];
  class?: string | undefined;
}

/** "+12 -3": how many lines a change added and took away. */
export function DiffChanges(props: DiffChangesProps) {
  // Wrapping and flattening lets a single change and a list take the same path; a missing count
  // adds 0.
  const sum = (side: "additions" | "deletions") =>
    [props.changes].flat().reduce((total, change) => total + (change[side] ?? 0), 0);
  // Functions, not values, so that Solid reads the props again when they change.
  const added = () => sum("additions");
  const removed = () => sum("deletions");
  return (
    <Show when={added() + removed() > 0}>
      <div data-component="diff-changes" class={classNames(props.class)}>
        <span data-slot="diff-changes-additions">+{added()}</span>
        <span data-slot="diff-changes-deletions">-{removed()}</span>
      </div>
    </Show>
  );
}
