/*
 * Draws a task call as one line that links to the session where the sub-agent works. The session's
 * id is the key to the rest: the link, the busy state and the reported end are looked up with it.
 * The state is put together from the call's own status, the session's status in the store and the
 * tags in output and messages, because a background call can finish before its work does.
 */
import { useLocation } from "@solidjs/router";
import { Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { Icon } from "../../kit/icons/icon";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { TolvoSpinnerTetris } from "../../kit/spinner-tetris/spinner-tetris";
import { useData } from "../data";
import { isRunning, type ToolRendererProps } from "./props";
import { reportedEnd, sessionLink, taskAgent, taskOutputState, taskSession } from "./task";
import { textIn } from "./tool-info";
import "./tool-card.css";

/** Whether a plain click was meant, and not one that opens the link elsewhere. */
const isPlainClick = (event: MouseEvent) =>
  event.button === 0 && !event.altKey && !event.ctrlKey && !event.metaKey && !event.shiftKey;

/** Work that another agent does in a session of its own; the line leads there. */
export function TaskTool(props: ToolRendererProps) {
  const i18n = useI18n();
  const data = useData();
  const location = useLocation();

  // The id in the metadata is certain; without it, `taskSession` searches the children of the
  // session in the address by title.
  const child = () =>
    textIn(props.metadata, "sessionId") ??
    taskSession(props.input, location.pathname, data.store.session, data.store.agent);
  const agent = () => taskAgent(props.input.subagent_type, data.store.agent);
  const isBackground = () => props.metadata.background === true;
  const subtitle = () => {
    // Without a description the session's id serves as the subtitle.
    const text = textIn(props.input, "description") ?? child();
    return text && isBackground() ? `${text} (background)` : text;
  };

  // A session without a known status counts as idle.
  const isBusy = () => {
    const id = child();
    const type = id ? data.store.session_status[id]?.type : undefined;
    return type !== undefined && type !== "idle";
  };
  // The output may still say "running" after the work has ended, so the messages of the calling
  // session are searched for a later report. With "completed" found there, that wins; with none,
  // "running" stays.
  const reported = () => {
    const state = taskOutputState(props.output, child());
    if (state !== "running") return state;
    return (
      reportedEnd(data.store.message[props.sessionID] ?? [], data.store.part, child()) ?? state
    );
  };
  // In the foreground the call's status decides alone. In the background a completed call still
  // counts as running while its session is busy or no end is reported.
  const running = () =>
    isRunning(props.status) || (isBackground() && (isBusy() || reported() === "running"));
  // A failure is held back while the task runs, so spinner and warning never show together.
  const hasFailed = () => !running() && reported() === "error";

  const href = () => sessionLink(child(), location.pathname, data.sessionHref);

  // The browser's own navigation is cancelled only when the app takes over. Clicks with a modifier
  // key, or without a `navigateToSession`, follow the link as usual.
  function open(event: MouseEvent) {
    const id = child();
    if (!id || !data.navigateToSession || !isPlainClick(event)) return;
    event.preventDefault();
    data.navigateToSession(id);
  }

  return (
    <a
      data-component="task-tool"
      href={href()}
      data-failed={hasFailed() ? "" : undefined}
      data-clickable={child() && (data.navigateToSession || href()) ? "" : undefined}
      onClick={open}
    >
      <span data-slot="task-tool-spinner">
        <Show
          when={running()}
          fallback={
            <OutlineIcon name={hasFailed() ? "triangle-alert" : "corner-down-right"} size={14} />
          }
        >
          <TolvoSpinnerTetris />
        </Show>
      </span>
      <span data-slot="task-tool-agent" style={{ color: agent().color }}>
        {agent().name ?? i18n.t("ui.tool.agent.default")}
      </span>
      <Show when={subtitle()}>
        <span data-slot="task-tool-subtitle">{subtitle()}</span>
      </Show>
      <Show when={hasFailed()}>
        <span data-slot="task-tool-failure">{i18n.t("ui.toolErrorCard.failed")}</span>
      </Show>
      <Icon name="square-arrow-top-right" size="small" />
    </a>
  );
}
