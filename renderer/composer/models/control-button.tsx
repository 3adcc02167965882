import type { ComponentProps } from "solid-js";

/** A choice below the prompt, in plain small words. */
export const ComposerControlButton = (props: ComponentProps<"button">) => (
  <button
    type="button"
    data-variant="ghost"
    data-size="compact"
    {...props}
    class="tolvo-canon-btn tolvo-prompt-input-control"
  />
);
