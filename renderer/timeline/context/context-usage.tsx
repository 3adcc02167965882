/*
 * Draws a small ring showing how full the model's context window is, with tokens, usage and cost
 * in a tooltip. As a button it also opens or closes the context tab in the session's panel. The
 * figures come from the same session context as the tab's.
 */
import { Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { announce } from "../../foundation/window-events";
import { ProgressCircle } from "../../kit/progress-circle/progress-circle";
import { Tooltip, type TooltipProps } from "../../kit/tooltip/tooltip";
import { shownPanel } from "../../layout/panel-focus";
import { useLayout } from "../../state/layout/context";
import { useSessionLayout } from "../../state/layout/current-session";
import { useSessionContext } from "./session-context";

interface ContextUsageProps {
  /** A button leads to the tab with all figures. */
  variant?: "button" | "indicator";
  placement?: TooltipProps["placement"];
}

/** A ring that fills as the session fills its model's context window. */
export function SessionContextUsage(props: ContextUsageProps) {
  const { t } = useLanguage();
  const layout = useLayout();
  const session = useSessionLayout();
  const { sessionID, used, number, percent, cost } = useSessionContext();

  // Usage is undefined when the model's limit is unknown, and the ring then stays empty. Being a
  // function, it builds the ring for whichever variant is shown.
  const ring = () => <ProgressCircle size={16} strokeWidth={2} percentage={used()?.usage ?? 0} />;
  // The cost stands outside the Show, so it appears even before an answer has counted its tokens.
  const figures = () => (
    <>
      <Show when={used()}>
        {(latest) => (
          <>
            <div>{`${number(latest().total)} ${t("context.usage.tokens")}`}</div>
            <div>{`${percent(latest().usage ?? 0)} ${t("context.usage.usage")}`}</div>
          </>
        )}
      </Show>
      <div>{`${cost()} ${t("context.usage.cost")}`}</div>
    </>
  );

  function toggle() {
    const tabs = session.tabs();
    // Closes only what can be seen. If the tab is active in a hidden panel, the click goes on and
    // shows the panel.
    if (shownPanel() && tabs.active() === "context") {
      tabs.close("context");
      return;
    }
    if (layout.fileTree.opened()) layout.fileTree.setTab("all");
    // The opening isn't awaited, so the panel is announced at once.
    void tabs.open("context");
    announce("tolvo-show-panel");
  }

  return (
    <Show when={sessionID()}>
      <Tooltip value={figures()} placement={props.placement ?? "top"}>
        <Show when={props.variant !== "indicator"} fallback={ring()}>
          <button
            type="button"
            class="tolvo-canon-iconbtn"
            data-variant="ghost"
            aria-label={t("context.usage.view")}
            onClick={toggle}
          >
            {ring()}
          </button>
        </Show>
      </Tooltip>
    </Show>
  );
}
