import { type ParentProps, Show } from "solid-js";
import { Alert } from "../../forms/alert";
import type { MdxSourceData } from "./contexts";
import "./source-content.css";

/**
 * What a source has to show, or that it waits or failed. Rows on show stay until the next ones are
 * there.
 */
export function SourceContent(props: ParentProps<{ readonly source: MdxSourceData }>) {
  const isFirst = () => props.source.loading() && props.source.columns().length === 0;
  return (
    <Show when={!isFirst()} fallback={<p class="source-waiting">Chargement...</p>}>
      <Show when={props.source.error()} fallback={props.children}>
        {(error) => (
          <div class="source-error" role="alert">
            <Alert icon="triangle-alert" title="Erreur source" tone="critical">
              {error()}
            </Alert>
          </div>
        )}
      </Show>
    </Show>
  );
}
