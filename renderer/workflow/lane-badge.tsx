import { Show } from "solid-js";
import type { ProjectionLane } from "../../platform/accounting/records/plan-projection";

function closedText({ status, label }: ProjectionLane): string | undefined {
  if (status === "open") return undefined;
  const word = label.startsWith("Exercice") ? "clôturé" : "clôturée";
  return status === "closed_degraded" ? `${word} · reliquat` : word;
}

/** Whether a period is closed, else when it is due; only what is late wears a ground. */
export function LaneBadge(props: {
  readonly lane: ProjectionLane;
  /** The column or heading around it says that this is a deadline. */
  readonly isBare?: boolean;
}) {
  const isLate = () => props.lane.overdue && props.lane.status === "open";
  const text = () => {
    const day = props.lane.deadline_label;
    if (props.lane.status !== "open" || !day) return closedText(props.lane);
    return `${isLate() ? "⚠ " : ""}${props.isBare ? "" : "échéance "}${day}`;
  };
  return (
    <Show when={text()}>
      <span
        class="tolvo-canon-badge"
        data-tone={isLate() ? "critical" : undefined}
        data-plain={isLate() ? undefined : "true"}
      >
        {text()}
      </span>
    </Show>
  );
}
