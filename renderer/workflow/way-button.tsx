/*
 * Draws a way as a plain button, or as a menu when it has choices. Either path ends in go, which
 * puts the question first if there is one, and then in carryOut, which keeps the button disabled
 * while the work runs.
 */
import { createSignal, For, Show } from "solid-js";
import { TolvoButton } from "../kit/button/tolvo-button";
import { TolvoConfirmation } from "../kit/dialog/confirmation";
import { useDialog } from "../kit/dialog/stack";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { DropdownMenu } from "../kit/menu/menus";
import type { Way } from "./ways";
import "./way-button.css";

/** Waits until the click before is answered. */
export function WayButton(props: { readonly way: Way }) {
  const [isOwnGoing, setGoing] = createSignal(false);
  // A way without isGoing counts as idle, so only the button's own signal matters then.
  const isGoing = () => isOwnGoing() || props.way.isGoing?.() === true;
  const dialog = useDialog();
  async function carryOut(way: Way) {
    setGoing(true);
    // Ways that only announce something return no promise; await takes those as well.
    await way.go();
    setGoing(false);
  }
  function go(way: Way) {
    const { question, label } = way;
    // With a question nothing starts here: carryOut runs only from the confirmation.
    if (!question) return void carryOut(way);
    void dialog.show(() => (
      <TolvoConfirmation
        title={question.title}
        action={label}
        variant="primary"
        onConfirm={() => void carryOut(way)}
      >
        <p>{question.text}</p>
      </TolvoConfirmation>
    ));
  }
  // With choices the go of the outer way is not called, only that of the chosen one, which may
  // have its own question.
  return (
    <Show
      when={props.way.choices}
      fallback={
        <TolvoButton size="small" disabled={isGoing()} onClick={() => go(props.way)}>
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
            <DropdownMenu.Content class="tolvo-work-menu workflow-ways">
              <For each={choices()}>
                {(choice) => (
                  <DropdownMenu.Item onSelect={() => go(choice)}>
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
