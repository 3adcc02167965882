import { classNames } from "../../kit/classes";
import { PlaceState } from "../../kit/place-state/place-state";
import "./loading-state.css";

interface LoadingStateProps {
  label?: string | undefined;
  class?: string | undefined;
}

const DEFAULT_LABEL = "Chargement...";

/** Fills a route or a pane that isn't ready. */
export function TolvoRouteLoadingState(props: LoadingStateProps) {
  return (
    <div class={classNames("route-loading", props.class)}>
      <PlaceState state="waiting" message={props.label ?? DEFAULT_LABEL} />
    </div>
  );
}

/** Covers the window; what lies under it can be used when it doesn't block. */
export function TolvoFullscreenLoadingState(
  props: LoadingStateProps & { nonBlocking?: boolean | undefined },
) {
  return (
    <div
      class={classNames("window-loading", props.class)}
      data-passes={props.nonBlocking ? "" : undefined}
    >
      <PlaceState state="waiting" message={props.label ?? DEFAULT_LABEL} />
    </div>
  );
}
