import { Show } from "solid-js";
import type { ProjectionLane } from "../../platform/accounting/records/plan-projection";

const closed: Readonly<Record<string, string>> = {
  closed_degraded: "clôturée · reliquat",
  closed: "clôturée",
};

/** Whether a period is closed, else when it is due; only what is late wears a ground. */
export function LaneBadge(props: {
  readonly lane: ProjectionLane;
  /** The column or heading around it says that this is a deadline. */
  readonly isBare?: boolean;
}) {
  const isLate = () => props.lane.overdue && !closed[props.lane.status];
  const text = () => {
    const { status, deadline_label: day } = props.lane;
    if (closed[status] || !day) return closed[status];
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
