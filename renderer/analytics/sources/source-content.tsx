import { type ParentProps, Show } from "solid-js";
import type { MdxSourceData } from "./contexts";
import "./source-content.css";

/**
 * What tags draw of a source's rows, once there are any. Those on show stay until the next ones are
 * there; why there are none, the source tells itself.
 */
export function SourceContent(props: ParentProps<{ readonly source: MdxSourceData }>) {
  const hasRows = () => props.source.columns().length > 0;
  return (
    <Show
      when={hasRows() || !props.source.loading()}
      fallback={<p class="source-waiting">Chargement...</p>}
    >
      <Show when={hasRows() || !props.source.error()}>{props.children}</Show>
    </Show>
  );
}
