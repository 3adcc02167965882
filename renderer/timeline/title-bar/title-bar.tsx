/*
 * Draws the header above one session's conversation: signs of work while the status is not idle, a
 * way back to the parent session, and the title. The session is looked up by ID in the synced
 * data, and the same record goes to the heading, the editor and the menu. One signal decides
 * whether the title reads as a heading or stands in an input; a double click or the menu sets it,
 * and the editor clears it through its close callback. A session with a parent can be neither
 * renamed nor managed from here.
 */
import { useNavigate, useParams } from "@solidjs/router";
import { createEffect, createMemo, createSignal, onCleanup, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { useSettings } from "../../foundation/settings/context";
import { Spinner } from "../../kit/spinner/spinner";
import { useData } from "../../message/data";
import { messageAgentColor, sessionTitle } from "../../state/sessions/appearance";
import { useSync } from "../../sync/bundles/contexts";
import { SessionContextUsage } from "../context/context-usage";
import { useConversation } from "../list/conversation";
import { TitleEditor } from "./title-editor";
import { TitleMenu } from "./title-menu";
import "./title-bar.css";

/**
 * Milliseconds the signs of work stay mounted after the work has ended. A fade that took longer
 * would be cut off, as the elements are then removed.
 */
const FADE_MS = 260;

/** Sub-agents' sessions are called by their task, and by who does it. */
const SUBAGENT = /\s+\(@\S+ subagent\)$/;

/** On, and a little longer, so that what shows it can fade. */
function createLinger(isOn: () => boolean) {
  const [lingers, setLingers] = createSignal(isOn());
  createEffect(() => {
    if (isOn()) {
      setLingers(true);
      return;
    }
    const end = setTimeout(() => setLingers(false), FADE_MS);
    // Solid runs this before the effect runs again as well as on disposal. Work that resumes 100
    // ms after it stopped thus cancels the pending end, and the spinner stays without a blink.
    onCleanup(() => clearTimeout(end));
  });
  return lingers;
}

/** Above the conversation: whether the agent works, what the session is called, and what can be done with it. */
export function SessionTitleBar(props: { sessionID: string }) {
  const { t } = useLanguage();
  const { general } = useSettings();
  const { store } = useData();
  const sync = useSync();
  const conversation = useConversation();
  const [isEditing, setEditing] = createSignal(false);

  const session = createMemo(() => sync.session.get(props.sessionID));
  // With || instead of ??, an empty title also falls back to the name for a new session, as does a
  // session that is not in the store yet.
  const title = () => sessionTitle(session()?.title, t) || t("command.session.new");
  // Waiting for a retry counts as work too, since only idle is left out.
  const isWorking = () => conversation.status().type !== "idle";
  const showsWork = createLinger(isWorking);
  const tint = () =>
    messageAgentColor(conversation.messages(), store.agent) ?? "var(--charte-canon-accent)";

  return (
    <header
      class="session-column"
      data-component="session-title"
      data-working={isWorking() ? "" : undefined}
      style={{ "--tint": tint() }}
    >
      <Show when={showsWork() && general.showSessionProgressBar()}>
        <div data-component="session-progress" />
      </Show>
      <Show when={session()?.parentID}>{(id) => <ParentLink id={id()} />}</Show>
      <span data-slot="session-title-spinner">
        <Show when={showsWork()}>
          <Spinner />
        </Show>
      </span>
      <Show when={session()}>
        {(shown) => (
          <>
            <Show
              when={isEditing()}
              fallback={
                <h1 onDblClick={() => setEditing(!shown().parentID)}>
                  {shown().parentID ? title().replace(SUBAGENT, "") : title()}
                </h1>
              }
            >
              <TitleEditor session={shown()} title={title()} onClose={() => setEditing(false)} />
            </Show>
            <SessionContextUsage placement="bottom" />
            <Show when={!shown().parentID}>
              <TitleMenu session={shown()} title={title()} onRename={() => setEditing(true)} />
            </Show>
          </>
        )}
      </Show>
    </header>
  );
}

function ParentLink(props: { id: string }) {
  const { t } = useLanguage();
  // The parent opens under the directory segment of the current route, so this link has to be
  // rendered within a route that has a dir parameter.
  const params = useParams<{ dir: string }>();
  const navigate = useNavigate();
  const sync = useSync();
  return (
    <>
      <button
        type="button"
        data-slot="session-title-parent"
        onClick={() => navigate(`/${params.dir}/session/${props.id}`)}
      >
        {sessionTitle(sync.session.get(props.id)?.title, t) || t("command.session.new")}
      </button>
      <span data-slot="session-title-separator">/</span>
    </>
  );
}
