/*
 * Lets the user pick a variant of the current model, or none. The model state holds `undefined`
 * for no choice, while the chooser needs a string for each item, so `DEFAULT` stands in between:
 * it is put in on reading and turned back on choosing.
 */
import { Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Chooser } from "../../kit/select/chooser";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { useLocal } from "../../state/models/local";
import { ComposerControlButton } from "./control-button";

const DEFAULT = "default";

/** How long the model thinks, where it leaves the choice. */
export function ComposerEffortControl(props: { onDone: () => void }) {
  const { variant } = useLocal().model;
  const { t } = useLanguage();
  // With no variant set this gives "default", so the chooser marks that item and the button shows
  // its translated label.
  const current = () => variant.current() ?? DEFAULT;
  const labelOf = (name: string) => (name === DEFAULT ? t("common.default") : name);

  function choose(name: string) {
    variant.set(name === DEFAULT ? undefined : name);
    // The callback waits for the next frame, so it runs after the choice is set and the current
    // event handler has returned.
    requestAnimationFrame(props.onDone);
  }

  // The test counts the model's own variants, without the added default: none hides the control,
  // one gives two items.
  return (
    <Show when={variant.list().length > 0}>
      <Tooltip value={t("command.model.variant.cycle")} placement="top">
        <Chooser
          sections={[{ category: "", items: [DEFAULT, ...variant.list()] }]}
          keyOf={(name) => name}
          textOf={labelOf}
          isChosen={(name) => name === current()}
          onChoose={choose}
          row={labelOf}
          label={t("command.model.variant.cycle")}
          labelledBy={undefined}
          disabled={false}
          tone={undefined}
          triggerStyle={undefined}
          class="tolvo-prompt-input-select-popover"
        >
          {(trigger) => (
            <ComposerControlButton {...trigger} data-capitalize="true">
              <span class="tolvo-prompt-input-control-label">{labelOf(current())}</span>
              <OutlineIcon name="chevron-down" class="tolvo-prompt-input-select-chevron" />
            </ComposerControlButton>
          )}
        </Chooser>
      </Tooltip>
    </Show>
  );
}
