import { createIsCut } from "../../kit/cut-name/is-cut";
import { Tooltip } from "../../kit/tooltip/tooltip";

/** A label on one line. Where it is cut, the pointer shows the whole of it. */
export function DetailLabel(props: { label: string }) {
  const isCut = createIsCut(
    () => text,
    () => props.label,
  );
  const text = (
    <span class="tolvo-detail-label" data-cut={isCut() ? "true" : undefined}>
      {props.label}
    </span>
  ) as HTMLElement;
  return (
    <Tooltip value={props.label} placement="top" inactive={!isCut()} class="tolvo-detail-hint">
      {text}
    </Tooltip>
  );
}
