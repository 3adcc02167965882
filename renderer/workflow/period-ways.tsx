import { Show } from "solid-js";
import { useDatabase } from "../data/context";
import type { WorkContextOption } from "../data/work-context/options";
import { WayButton } from "./way-button";
import { toAllPeriods, toClose } from "./ways";

/** Where one goes on from a period in which nothing is left to do now. */
export function PeriodWays(props: { readonly period: WorkContextOption | undefined }) {
  const database = useDatabase();
  return (
    <>
      <Show when={props.period?.closable && props.period}>
        {(period) => <WayButton way={toClose(period().periodId, database)} />}
      </Show>
      <WayButton way={toAllPeriods} />
    </>
  );
}
