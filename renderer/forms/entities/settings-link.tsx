import type { ParentProps } from "solid-js";
import { announce } from "../../foundation/window-events";

/** Leads to what a form lacks, and back to the form with all that was typed. */
export const SettingsLink = (
  props: ParentProps<{ readonly tab: string; readonly isNew?: boolean }>,
) => (
  <button
    type="button"
    class="tolvo-canon-message tolvo-canon-link"
    onClick={() =>
      announce("tolvo-open-settings", {
        tab: props.tab,
        isNew: props.isNew ?? false,
        inFront: true,
      })
    }
  >
    {props.children}
  </button>
);
