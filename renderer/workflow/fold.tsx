/*
 * Draws a heading button and, below it, a body that exists only while the fold is open. The open
 * state isn't held here: it is looked up by id in a shared store and flipped there on click, so
 * the chevron, the ARIA state and the body all follow that one answer.
 */
import { createUniqueId, type JSX, type ParentProps, Show } from "solid-js";
import { isRowOpen, toggleRow } from "../history/open-rows";
import { OutlineIcon } from "../kit/icons/outline-icon";

interface FoldProps extends ParentProps {
  /**
   * Must differ between folds: two with the same id open and close together.
   */
  readonly id: string;
  readonly label: string;
  /**
   * Shown from 2 up; one or none goes untold.
   */
  readonly count?: number;
  readonly badge?: JSX.Element;
}

/** One line of the plan that opens: a period, a subject to watch, the history. */
export function Fold(props: FoldProps) {
  const bodyId = createUniqueId();
  const isOpen = () => isRowOpen(props.id);
  return (
    <div class="plan-fold" data-open={isOpen() ? "true" : undefined}>
      <button
        type="button"
        class="plan-fold-head"
        aria-expanded={isOpen()}
        aria-controls={bodyId}
        onClick={() => toggleRow(props.id)}
      >
        <OutlineIcon
          class="plan-row-chevron"
          name={isOpen() ? "chevron-down" : "chevron-right"}
          size={14}
        />
        <span>{props.label}</span>
        <Show when={(props.count ?? 0) > 1}>
          <small class="plan-count">{props.count}</small>
        </Show>
        {props.badge}
      </button>
      <Show when={isOpen()}>
        <div id={bodyId} class="plan-fold-body">
          {props.children}
        </div>
      </Show>
    </div>
  );
}
