import { Match, Show, Switch } from "solid-js";
import { PromptInput } from "../composer/prompt-input";
import { useLanguage } from "../foundation/language/context";
import { createMeasuredWidth } from "../kit/measured-width";
import { RadioGroup } from "../kit/radio-group/radio-group";
import { ResizeHandle } from "../kit/resize-handle/resize-handle";
import { TolvoRouteLoadingState } from "../layout/loading-state/loading-state";
import { SessionComposerRegion } from "../timeline/docks/composer-region";
import { MessageTimeline } from "../timeline/message-timeline";
import { useSessionDesk } from "./desk";
import { SessionHeader } from "./header/session-header";
import { MiniStage } from "./projection/mini-stage";
import { SessionSidePanel } from "./side-panel/side-panel";
import { TolvoNewSessionView } from "./start/start-view";
import "./page.css";

/** What conversation and panel both keep; the style sheet knows it too. */
const LEAST_WIDTH = 400;

/** The conversation with its prompt, and the side panel with what it is about. */
export function SessionPage() {
  const { panes, projection } = useSessionDesk();
  const isStill = () => (panes.isStill() ? "" : undefined);
  const room = createMeasuredWidth();
  const column = createMeasuredWidth();
  const isBesidePanel = () => panes.isWide() && panes.isPanelOpen();
  return (
    <div data-component="session-page">
      <SessionHeader />
      <Show when={panes.hasOther()}>
        <NarrowPanes />
      </Show>
      <div data-slot="session-panes" ref={room.ref}>
        <div
          data-slot="session-column"
          ref={column.ref}
          data-still={isStill()}
          data-beside-panel={isBesidePanel() ? "" : undefined}
          data-out-of-sight={panes.isPanelAlone() ? "" : undefined}
          style={{ "--width": panes.width() }}
        >
          <Content />
          <Prompt />
          <Show when={isBesidePanel()}>
            <div data-slot="session-edge" onPointerDown={panes.sizing.start}>
              <ResizeHandle
                direction="horizontal"
                size={column.width()}
                min={LEAST_WIDTH}
                max={room.width() - LEAST_WIDTH}
                onResize={panes.resize}
              />
            </div>
          </Show>
        </div>
        <SessionSidePanel />
        <Show when={projection?.scene() && panes.isWide() && !panes.isPanelOpen() && projection}>
          {(staged) => <MiniStage projection={staged()} />}
        </Show>
      </div>
    </div>
  );
}

function Content() {
  const { shown, docks, scroll, messages, rollback } = useSessionDesk();
  const revert = ({ sessionID, messageID }: { sessionID: string; messageID: string }) =>
    rollback.rollBack(sessionID, messageID);
  return (
    <Switch fallback={<TolvoRouteLoadingState label="Chargement de la session..." />}>
      <Match when={!shown.id()}>
        <TolvoNewSessionView />
      </Match>
      <Match when={shown.messagesReady()}>
        <MessageTimeline
          userMessages={shown.visibleUserMessages()}
          scroll={scroll}
          actions={{ revert }}
          isBlocked={docks.blocked()}
          onNearStart={messages.loadOlder}
        />
      </Match>
    </Switch>
  );
}

function Prompt() {
  const { shown, docks, scroll, showEnd, companyDock, rollback, workLeft, followups, prompt } =
    useSessionDesk();
  const rolledBack = () => {
    const items = rollback.rolledBack();
    if (items.length === 0) return undefined;
    return {
      items,
      restoring: rollback.restoring(),
      disabled: rollback.isRunning(),
      onRestore: rollback.restore,
      workLeft: workLeft(),
      onOpenWork: () => companyDock.onOpenShortcut("changes"),
    };
  };
  return (
    <SessionComposerRegion
      state={docks}
      ready={shown.messagesReady()}
      onResponseSubmit={scroll.resume}
      tolvoDock={companyDock}
      revert={rolledBack()}
      followup={{
        items: followups.waiting(),
        sending: followups.sending(),
        onSend: followups.sendNow,
        onEdit: followups.edit,
      }}
    >
      <PromptInput
        ref={prompt.ref}
        onSubmit={showEnd}
        onAbort={() => {
          followups.pause();
          void rollback.takeBackUnanswered();
        }}
        edit={followups.edited()}
        onEditLoaded={followups.leaveEdited}
      />
    </SessionComposerRegion>
  );
}

/** Narrow windows show the conversation, or what was opened. */
function NarrowPanes() {
  const { panes, scope } = useSessionDesk();
  const { t } = useLanguage();
  const labels = {
    session: () => t("session.tab.session"),
    changes: () => (scope.isCompanySession() ? "Activités" : t("session.review.change.other")),
  };
  return (
    <div data-slot="session-narrow-tabs">
      <RadioGroup
        options={["session", "changes"] as const}
        current={panes.narrowPane()}
        label={(pane) => labels[pane]()}
        onSelect={(pane) => pane && panes.showInNarrow(pane)}
      />
    </div>
  );
}
