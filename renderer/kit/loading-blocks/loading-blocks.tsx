import { For } from "solid-js";
import "./loading-blocks.css";

/** The places of rows that are still being read. */
export function LoadingBlocks(props: { count?: number | undefined }) {
  return (
    <div aria-hidden="true" data-component="loading-blocks">
      <For each={Array.from({ length: props.count ?? 4 })}>{() => <span />}</For>
    </div>
  );
}
