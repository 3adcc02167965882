import { type ParentProps, Show } from "solid-js";
import { Alert } from "../../forms/alert";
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

/** Why a source has no rows, or only former ones. */
export const SourceError = (props: { readonly source: MdxSourceData }) => (
  <Show when={props.source.error()}>
    {(error) => (
      <Alert icon="triangle-alert" tone="critical" title="Erreur source">
        {error()}
      </Alert>
    )}
  </Show>
);
