import { type ParentProps, Show } from "solid-js";
import { OutlineIcon } from "../kit/icons/outline-icon";
import type { OutlineIconName } from "../kit/icons/outline-icons";
import type { Tone } from "../kit/tone";

/** Something to know about a piece before one goes on, with the way to what it speaks of. */
export const Alert = (
  props: ParentProps<{
    readonly icon: OutlineIconName;
    readonly title?: string;
    readonly tone?: Extract<Tone, "critical" | "warning">;
  }>,
) => (
  <div class="tolvo-canon-alert" data-tone={props.tone}>
    <OutlineIcon name={props.icon} />
    <div class="tolvo-canon-alert-body">
      <Show when={props.title}>
        <p class="tolvo-canon-alert-title">{props.title}</p>
      </Show>
      <div class="tolvo-canon-alert-text">{props.children}</div>
    </div>
  </div>
);
