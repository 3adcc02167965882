import { OutlineIcon } from "../../kit/icons/outline-icon";

/** Hangs before a dialog's title and leads to what was there before. */
export function BackButton(props: { label: string; onClick: () => void }) {
  return (
    <button
      type="button"
      class="tolvo-canon-iconbtn"
      data-variant="ghost"
      aria-label={props.label}
      onClick={() => props.onClick()}
    >
      <OutlineIcon name="arrow-left" />
    </button>
  );
}
