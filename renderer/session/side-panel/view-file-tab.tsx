import { lazy, onCleanup } from "solid-js";
import type { ViewFilters } from "../../data/tabs";
import { forgetTableStates } from "../../tables/table-state";
import { useSessionDesk } from "../desk";
import type { OpenTab } from "./panel-tabs";

/** What reads and draws these files is large, and most pages do without it at first. */
const MdxRenderer = lazy(async () => ({
  default: (await import("../../analytics/mdx/renderer")).MdxRenderer,
}));

/** A view, report or template of the company's folder. */
export function ViewFileTab(props: {
  readonly path: string;
  readonly tab: OpenTab;
  readonly filters?: ViewFilters;
}) {
  const { openTab } = useSessionDesk();
  const viewKey = props.tab.id();
  onCleanup(() => forgetTableStates(viewKey));
  return (
    <MdxRenderer
      path={props.path}
      viewKey={viewKey}
      openTab={openTab}
      initialFilters={props.filters}
    />
  );
}
