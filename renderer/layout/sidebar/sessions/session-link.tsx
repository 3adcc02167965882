/*
 * Draws one conversation row of the sidebar tree as a router link, with a mark for its state
 * before the title. The caller works out the mark and passes it in; here it only becomes a spinner
 * or a labelled dot. A press or a focus reports the approach, so the caller hears of it ahead of
 * the click that reports the opening.
 */
import { A } from "@solidjs/router";
import { Match, Switch } from "solid-js";
import type { Session } from "../../../../platform/agent-server/client";
import { useLanguage } from "../../../foundation/language/context";
import { Spinner } from "../../../kit/spinner/spinner";
import type { TreeItemAttributes } from "../../../kit/tree/rows";
import { sessionTitle } from "../../../state/sessions/appearance";
import type { SessionMark } from "./session-state";
import "./session-link.css";

interface SessionLinkProps {
  session: Session;
  slug: string;
  mark: SessionMark | undefined;
  attributes: TreeItemAttributes;
  /** The user is about to open it. */
  onApproach: () => void;
  onOpen: () => void;
}

/** A session in the sidebar: the way to it, and what it has to tell. */
export function SessionLink(props: SessionLinkProps) {
  const { t } = useLanguage();
  // A function, so that the label and the tooltip both follow a renamed session.
  const title = () => sessionTitle(props.session.title, t);
  return (
    <A
      {...props.attributes}
      href={`/${props.slug}/session/${props.session.id}`}
      class="tolvo-canon-sidebar-row session-link"
      data-session-id={props.session.id}
      style={{ "--level": 1 }}
      title={title()}
      onPointerDown={() => props.onApproach()}
      onFocus={() => props.onApproach()}
      onClick={() => props.onOpen()}
    >
      <span class="session-link-mark">
        <Mark mark={props.mark} />
      </span>
      <span class="tolvo-canon-sidebar-label">{title()}</span>
    </A>
  );
}

/**
 * Keyed by each kind of mark except working, which has the spinner. A further kind in SessionMark
 * needs its entry here for the lookup in Mark to type-check.
 */
const dots = {
  permission: "Attend votre accord",
  question: "Attend votre réponse",
  failed: "A échoué",
  unread: "Non lue",
} as const;

/**
 * Match hands its child the truthy value of the condition, which is why the conditions end in the
 * mark or its kind: the child gets it already narrowed. Without a mark neither branch matches and
 * the slot stays empty.
 */
function Mark(props: { mark: SessionMark | undefined }) {
  return (
    <Switch>
      <Match when={props.mark?.kind === "working" && props.mark}>
        {(mark) => (
          <Spinner
            role="img"
            aria-hidden="false"
            aria-label="Au travail"
            style={{ color: mark().tint ?? "var(--icon-interactive-base)" }}
          />
        )}
      </Match>
      <Match when={props.mark && props.mark.kind !== "working" && props.mark.kind}>
        {(kind) => <span role="img" aria-label={dots[kind()]} data-mark={kind()} />}
      </Match>
    </Switch>
  );
}
