import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";

/** Hangs before a dialog's title and leads to what was there before. */
export function BackButton(props: { label: string; onClick: () => void }) {
  return (
    <TolvoIconButton icon="arrow-left" aria-label={props.label} onClick={() => props.onClick()} />
  );
}
