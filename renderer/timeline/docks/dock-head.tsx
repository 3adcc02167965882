import { type JSX, Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import "./dock-head.css";

interface DockHeadProps {
  label: JSX.Element;
  /** What a folded dock would show first. */
  preview: string | undefined;
  isFolded: boolean;
  /** What a press does, for who can't see the arrow. */
  action: string;
  onToggle: () => void;
}

/** The line that stays of a folded dock; all of it folds and unfolds. */
export function DockHead(props: DockHeadProps) {
  return (
    <button
      type="button"
      data-slot="dock-head"
      title={props.action}
      aria-expanded={!props.isFolded}
      // The prompt keeps the focus.
      onMouseDown={(event) => event.preventDefault()}
      onClick={props.onToggle}
    >
      <span data-slot="dock-label">{props.label}</span>
      <Show when={props.isFolded && props.preview}>
        <span data-slot="dock-preview">{props.preview}</span>
      </Show>
      <OutlineIcon name="chevron-down" />
    </button>
  );
}
