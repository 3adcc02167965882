import { createSignal, For, Show } from "solid-js";
import { TolvoButton } from "../kit/button/tolvo-button";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { DropdownMenu } from "../kit/menu/menus";
import type { Way } from "./ways";

/** Waits until the click before is answered. */
export function WayButton(props: { readonly way: Way }) {
  const [isGoing, setGoing] = createSignal(false);
  async function go(way: Way) {
    setGoing(true);
    await way.go();
    setGoing(false);
  }
  return (
    <Show
      when={props.way.choices}
      fallback={
        <TolvoButton size="small" disabled={isGoing()} onClick={() => void go(props.way)}>
          {props.way.label}
        </TolvoButton>
      }
    >
      {(choices) => (
        <DropdownMenu>
          <DropdownMenu.Trigger as={TolvoButton} size="small" disabled={isGoing()}>
            {props.way.label}
            <OutlineIcon name="chevron-down" size={14} />
          </DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            <DropdownMenu.Content class="tolvo-work-menu">
              <For each={choices()}>
                {(choice) => (
                  <DropdownMenu.Item onSelect={() => void go(choice)}>
                    <DropdownMenu.ItemLabel>{choice.label}</DropdownMenu.ItemLabel>
                  </DropdownMenu.Item>
                )}
              </For>
            </DropdownMenu.Content>
          </DropdownMenu.Portal>
        </DropdownMenu>
      )}
    </Show>
  );
}
