/*
 * Renders an .mdx file by its path, with the filters it is opened with.
 */
import { LazyMdxRenderer } from "../../analytics/mdx/lazy-renderer";
import type { ViewFilters } from "../../data/tabs";
import { keepTableStates } from "../../tables/table-state";
import { useSessionDesk } from "../desk";
import type { OpenTab } from "./panel-tabs";

/** A view, report or template of the company's folder. */
export function ViewFileTab(props: {
  readonly path: string;
  readonly tab: OpenTab;
  readonly filters?: ViewFilters;
}) {
  const { openTab } = useSessionDesk();
  // Read once, so that the kept table states and the renderer share one key even if the tab later
  // gets another id.
  const viewKey = props.tab.id();
  keepTableStates(viewKey);
  return (
    <LazyMdxRenderer
      path={props.path}
      viewKey={viewKey}
      openTab={openTab}
      initialFilters={props.filters}
    />
  );
}
