/*
 * Offers a button that leads to another exercise when the scope in view was a fallback. The
 * periods are queried only while `fallbackFromLabel` is set, because the inner component that asks
 * for them is mounted only then. A click announces the period's id as a window event and changes
 * no scope here.
 */
import { Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { announce } from "../../foundation/window-events";
import { PERIODS_SQL } from "./periods-sql";
import type { MdxScopeInfo } from "./scope-registry";

/** In January all that the books hold is of the year before: leads there from an exercise that nobody chose. */
export const WorkedExercise = (props: { readonly scope: MdxScopeInfo | undefined }) => (
  <Show when={props.scope?.fallbackFromLabel}>
    <WorkedBeside label={props.scope?.label} />
  </Show>
);

function WorkedBeside(props: { readonly label: string | undefined }) {
  const periods = useDatabase().rows(() => PERIODS_SQL);
  // The first period on show under another label than the current one; until the rows are there,
  // or when none differs, no button is drawn.
  const worked = () =>
    periods.value()?.find(({ isOnShow, label }) => isOnShow && label !== props.label);
  return (
    <Show when={worked()}>
      {(exercise) => (
        <>
          {" "}
          <button
            type="button"
            class="tolvo-canon-link"
            onClick={() =>
              announce("tolvo-work-scope-switch", {
                kind: "period",
                periodId: exercise().periodId,
              })
            }
          >
            Afficher «&nbsp;{exercise().label}&nbsp;»
          </button>
        </>
      )}
    </Show>
  );
}
