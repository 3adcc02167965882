import { type Accessor, createEffect, createSignal, onCleanup } from "solid-js";
import { useCommand } from "../../foundation/commands/context";
import { recordKeybind } from "../../foundation/commands/keybinds";
import { trackPopoverLayer } from "../../kit/popover/layers";

/** Takes every key while a command waits for its new shortcut: none may do anything else. */
export function createRecorder(input: {
  /** Whether the keys are taken; they aren't when another command has them. */
  assign: (id: string, keybind: string) => boolean;
}): { active: Accessor<string | undefined>; toggle: (id: string) => void; stop: () => void } {
  const command = useCommand();
  const [active, setActive] = createSignal<string>();
  const stop = () => void setActive(undefined);

  // Escape then ends the recording, and leaves the dialog open.
  trackPopoverLayer({ content: () => undefined, trigger: () => undefined }, () =>
    Boolean(active()),
  );

  createEffect(() => {
    const id = active();
    if (!id) return;

    function onKeyDown(event: KeyboardEvent) {
      event.preventDefault();
      event.stopImmediatePropagation();
      if (event.key === "Escape") return stop();
      const keybind = recordKeybind(event);
      if (!keybind) return;
      const isCleared = keybind === "backspace" || keybind === "delete";
      if (id && input.assign(id, isCleared ? "none" : keybind)) stop();
    }

    command.keybinds(false);
    document.addEventListener("keydown", onKeyDown, true);
    onCleanup(() => {
      document.removeEventListener("keydown", onKeyDown, true);
      command.keybinds(true);
    });
  });

  return {
    active,
    toggle: (id) => setActive((current) => (current === id ? undefined : id)),
    stop,
  };
}
