/*
 * Draws the application menu as a dropdown with a submenu for each visible part of DESKTOP_MENU.
 * Choosing an entry goes through run, which triggers a command, asks the platform for an action or
 * opens a link. The trigger notes the focused element before the menu opens; commands and edit
 * actions give it the focus back before they start, and after a command the closing menu is told
 * to leave the focus alone. Ctrl+Shift+N is handled here too, with the menu closed as well.
 */
import { For, Match, onCleanup, onMount, Show, Switch } from "solid-js";
import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { DropdownMenu } from "../../kit/menu/menus";
import {
  DESKTOP_MENU,
  type DesktopMenuEntry,
  type DesktopMenuItem,
  desktopMenuVisible,
} from "./entries";

/** Linux windows show the same menus as those of Windows. */
const visible = <Each extends { readonly platforms?: readonly string[] | undefined }>(
  list: readonly Each[],
) => list.filter((each) => desktopMenuVisible(each, "windows"));

/** The application's menu inside the window, where the system has no menu bar of its own. */
export function DesktopMenu() {
  const command = useCommand();
  const platform = usePlatform();
  const { t } = useLanguage();
  /** Where the user was: opening the menu takes the focus from there. */
  let left: HTMLElement | undefined;
  // Runs on pointer down, before the press moves the focus to the trigger. With the keyboard the
  // trigger already holds the focus, so it is itself what gets remembered.
  const remember = () => {
    const { activeElement } = document;
    left = activeElement instanceof HTMLElement ? activeElement : undefined;
  };
  const goBack = () => {
    // The element may have left the document while the menu was open. Without preventScroll the
    // page could jump to it.
    if (left?.isConnected) left.focus({ preventScroll: true });
  };
  /** A command has been chosen: the closing menu keeps its hands off the focus. */
  let isLeft = false;

  // A command that nobody has registered counts as disabled, just like one that is switched off.
  const isEnabled = (id: string) =>
    command.options.some((option) => option.id === id && !option.disabled);

  // Actions and links carry no command id and so can always be chosen.
  const isRunnable = ({ command: id }: DesktopMenuItem) => id === undefined || isEnabled(id);
  // A command shows its current keybind, while other items show their fixed accelerator with
  // "Shift" in the user's language. An item with neither gives undefined, and no key is drawn.
  const keybindOf = (item: DesktopMenuItem) =>
    item.command
      ? command.keybind(item.command)
      : item.accelerator?.windows.replace("Shift", t("common.key.shift"));

  // The first of command, action and href that is set decides; the others would be ignored.
  function run(entry: DesktopMenuEntry) {
    if (entry.type === "separator") return;
    if (entry.command) {
      // Asked again at the moment of choice. Returning here leaves isLeft false, so the closing
      // menu treats the focus as usual.
      if (!isEnabled(entry.command)) return;
      // What the command opens gives the focus back to where it was.
      isLeft = true;
      // Has to come before the trigger call: afterwards it could pull the focus out of what the
      // command has just opened.
      goBack();
      command.trigger(entry.command);
    } else if (entry.action) {
      // Cut, paste and the like act on the focused field, so the focus must be back there before
      // the action is sent.
      if (entry.action.startsWith("edit.")) goBack();
      void platform.runDesktopMenuAction(entry.action);
    } else if (entry.href) {
      platform.openLink(entry.href);
    }
  }

  // The other keys that the menu names are those of fields and of the zoom.
  const onKeyDown = (event: KeyboardEvent) => {
    // With Shift held the key usually arrives as "N", hence the lower case.
    if (!event.ctrlKey || !event.shiftKey || event.key.toLowerCase() !== "n") return;
    event.preventDefault();
    // Holding the keys down opens one window, not one for each repeat; the default stays
    // suppressed for the repeats too.
    if (!event.repeat) void platform.runDesktopMenuAction("window.new");
  };
  onMount(() => window.addEventListener("keydown", onKeyDown));
  // Needs the same function object that was added, or the listener would outlive the component.
  onCleanup(() => window.removeEventListener("keydown", onKeyDown));

  return (
    <DropdownMenu modal={false} placement="bottom-start" gutter={4}>
      <DropdownMenu.Trigger
        as={TolvoIconButton}
        icon="menu"
        lang="en"
        aria-label="Tolvo menu"
        onPointerDown={remember}
        onKeyDown={remember}
      />
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          lang="en"
          onCloseAutoFocus={(event) => {
            if (isLeft) event.preventDefault();
            // Reset at each close, so that a later close without a command handles the focus in
            // the normal way.
            isLeft = false;
          }}
        >
          <DropdownMenu.Group>
            <DropdownMenu.GroupLabel>Tolvo</DropdownMenu.GroupLabel>
            <For each={visible(DESKTOP_MENU)}>
              {(menu) => (
                <DropdownMenu.Sub>
                  <DropdownMenu.SubTrigger>
                    {menu.label}
                    <OutlineIcon name="chevron-right" size={14} class="tolvo-canon-menu-end" />
                  </DropdownMenu.SubTrigger>
                  <DropdownMenu.Portal>
                    <DropdownMenu.SubContent lang="en">
                      <For each={visible(menu.items)}>
                        {(entry) => (
                          <Switch>
                            <Match when={entry.type === "separator"}>
                              <DropdownMenu.Separator />
                            </Match>
                            <Match when={entry.type === "item" && entry}>
                              {(item) => (
                                <DropdownMenu.Item
                                  disabled={!isRunnable(item())}
                                  onSelect={() => run(entry)}
                                >
                                  {item().label}
                                  <Show when={keybindOf(item())}>
                                    {(keys) => <span class="tolvo-canon-menu-end">{keys()}</span>}
                                  </Show>
                                </DropdownMenu.Item>
                              )}
                            </Match>
                          </Switch>
                        )}
                      </For>
                    </DropdownMenu.SubContent>
                  </DropdownMenu.Portal>
                </DropdownMenu.Sub>
              )}
            </For>
          </DropdownMenu.Group>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}
