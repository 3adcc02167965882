import { Show } from "solid-js";
import { ProviderIcon } from "./provider-icon";

interface TolvoProviderRowLeadProps {
  id: string;
  name: string;
  description?: string | undefined;
}

/** Begins the row of a provider; the row itself and its control are the caller's. */
export function TolvoProviderRowLead(props: TolvoProviderRowLeadProps) {
  return (
    <div class="tolvo-canon-fieldrow-lead">
      <ProviderIcon id={props.id} />
      <div class="tolvo-canon-fieldrow-text">
        <span class="tolvo-canon-fieldrow-label">{props.name}</span>
        <Show when={props.description}>
          <span class="tolvo-canon-fieldrow-desc">{props.description}</span>
        </Show>
      </div>
    </div>
  );
}
