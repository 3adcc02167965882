/*
 * Decides what stands at the lower end of the session's column. A question or permission from the
 * shared composer state comes first; below it a session with a parent gets a button back to that
 * parent, and one without gets the prompt with its docks, as long as nothing is asked. Answers to
 * a permission go back through the same state, which sends them to the server.
 */
import { useNavigate, useParams } from "@solidjs/router";
import { type ParentProps, Show } from "solid-js";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { useSync } from "../../sync/bundles/contexts";
import { type TolvoDock, TolvoSessionDock } from "./company-dock";
import type { SessionComposerState } from "./composer-state";
import {
  type FollowupDockProps,
  type RevertDockProps,
  SessionFollowupDock,
  SessionRevertDock,
} from "./message-docks";
import { SessionPermissionDock } from "./permission-dock";
import { SessionQuestionDock } from "./question/question-dock";
import { SessionTodoDock } from "./todo-dock";
import "../column.css";
import "./docks.css";

interface ComposerRegionProps {
  /**
   * Has to be made by the caller and lives longer than the docks, so an answer under way is still
   * known when a dock is replaced.
   */
  state: SessionComposerState;
  /** The session's messages are on screen. */
  ready: boolean;
  /** The user answered the agent. */
  onResponseSubmit?: (() => void) | undefined;
  tolvoDock?: TolvoDock | undefined;
  revert?: RevertDockProps | undefined;
  followup?: FollowupDockProps | undefined;
}

/** The lower end of a session's column: the prompt with what stands above it, or what the agent asks. */
export function SessionComposerRegion(props: ParentProps<ComposerRegionProps>) {
  const params = useParams<{ dir: string; id?: string }>();
  const sync = useSync();
  // Undefined as long as the session's record isn't known, and then the prompt is shown rather
  // than the way back.
  const parentID = () => (params.id ? sync.session.get(params.id)?.parentID : undefined);

  // `keyed` builds a new dock for each request object, so what was chosen or read for one request
  // doesn't carry over to the next. The prompt is taken out while the agent waits, and what its
  // docks keep for themselves, such as being folded, starts anew afterwards.
  return (
    <div data-component="session-prompt-dock" class="session-column">
      <Show when={props.state.questionRequest()} keyed>
        {(request) => <SessionQuestionDock request={request} onSubmit={props.onResponseSubmit} />}
      </Show>
      <Show when={props.state.permissionRequest()} keyed>
        {(request) => (
          <SessionPermissionDock
            request={request}
            responding={props.state.permissionResponding()}
            onDecide={(response) => {
              // The caller hears of the answer before it is sent, and isn't told here whether the
              // server took it; `decide` reports a failure itself.
              props.onResponseSubmit?.();
              void props.state.decide(response);
            }}
          />
        )}
      </Show>
      <Show
        when={parentID()}
        fallback={
          <Show when={!props.state.blocked()}>
            <PromptWithDocks {...props} />
          </Show>
        }
      >
        {(id) => <WayBack href={`/${params.dir}/session/${id()}`} />}
      </Show>
    </div>
  );
}

/** Each dock is tucked under what follows it, like index cards. */
function PromptWithDocks(props: ParentProps<ComposerRegionProps>) {
  // The plan's dock stays in place and is opened or closed by `isOpen`, while the other two exist
  // only when they have something to show. An empty list of follow-ups counts as none.
  return (
    <>
      <TolvoSessionDock {...props.tolvoDock} />
      <SessionTodoDock todos={props.state.todos()} isOpen={props.ready && props.state.hasPlan()} />
      <Show when={props.revert}>{(revert) => <SessionRevertDock {...revert()} />}</Show>
      <Show when={props.followup?.items.length ? props.followup : undefined}>
        {(followup) => <SessionFollowupDock {...followup()} />}
      </Show>
      <div data-slot="session-prompt">{props.children}</div>
    </>
  );
}

function WayBack(props: { href: string }) {
  const navigate = useNavigate();
  return (
    <TolvoButton lang="fr" onClick={() => navigate(props.href)}>
      <OutlineIcon name="arrow-left" />
      Retour à la session maître
    </TolvoButton>
  );
}
