/*
 * Turns up to three counts into a row of buttons above the prompt. Each count is read through an
 * optional function, brought to zero if it can't be shown, and given its label; what is zero gets
 * no button, and with no button left the whole row is gone. A press goes to the handler for that
 * shortcut or else to the panel.
 */
import { For, Show } from "solid-js";
import "./docks.css";
import "./company-dock.css";

type Shortcut = "actions" | "changes" | "declarations";

/** What a company's session leaves for the user to look at. */
export interface TolvoDock {
  /**
   * The counts are functions, so reading them while drawing keeps the row up to date.
   */
  workflow?: (() => { actionCount?: number | undefined } | undefined) | undefined;
  changeCount?: (() => number | undefined) | undefined;
  declarationCount?: (() => number | undefined) | undefined;
  onOpenShortcut?: ((shortcut: Shortcut) => void) | undefined;
  /** Where a click leads without `onOpenShortcut`. */
  onOpenPanel?: (() => void) | undefined;
}

/**
 * Undefined, NaN, infinite and negative counts all become 0, which later hides their button.
 */
const positiveCount = (count: number | undefined) =>
  count !== undefined && Number.isFinite(count) && count > 0 ? count : 0;

/**
 * 1 gives "1 action" and 3 gives "3 actions"; a label that doesn't change in the plural passes the
 * same words twice.
 */
const countLabel = (count: number, one: string, other = `${one}s`) =>
  `${count} ${count > 1 ? other : one}`;

/** Ways to what is left to do, in plain words above the prompt. */
export function TolvoSessionDock(props: TolvoDock) {
  const shortcuts = () => {
    const actions = positiveCount(props.workflow?.()?.actionCount);
    const changes = positiveCount(props.changeCount?.());
    const declarations = positiveCount(props.declarationCount?.());
    return [
      { name: "actions", count: actions, label: countLabel(actions, "action") },
      { name: "changes", count: changes, label: countLabel(changes, "modif") },
      {
        name: "declarations",
        count: declarations,
        label: countLabel(declarations, "à déposer", "à déposer"),
      },
    ] as const;
  };
  // Filtering keeps the fixed order of the shortcuts.
  const shown = () => shortcuts().filter(({ count }) => count > 0);
  // Only `onOpenShortcut` learns which button was pressed; the panel opens the same way for all
  // three.
  const open = (shortcut: Shortcut) =>
    props.onOpenShortcut ? props.onOpenShortcut(shortcut) : props.onOpenPanel?.();

  return (
    <Show when={shown().length > 0}>
      <nav class="dock-sheet" data-component="company-dock" aria-label="Raccourcis revue" lang="fr">
        <For each={shown()}>
          {({ name, label }) => (
            <button type="button" onClick={() => open(name)}>
              {label}
            </button>
          )}
        </For>
      </nav>
    </Show>
  );
}
