/*
 * Draws one tool call of an answer and picks its view from the tool and the state of the call.
 * What `renderable` turns down draws nothing; a dismissed question or proposal becomes a single
 * line, other failures become an error card, and the rest goes to the component registered for the
 * tool. The dismissals have to be matched first, since a dismissed proposal has an error text too
 * and would end up as a failure.
 */
import { useLocation } from "@solidjs/router";
import { Match, Show, Suspense, Switch } from "solid-js";
import { Dynamic } from "solid-js/web";
import type { ToolPart } from "../../../platform/agent-server/client";
import type { Fields } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { useData } from "../data";
import { renderable } from "../grouping/grouping";
import { GenericTool } from "../tools/basic-tool";
import { ToolErrorCard } from "../tools/error-card";
import type { CardState } from "../tools/props";
import { ToolRegistry } from "../tools/registry";
import { sessionLink } from "../tools/task";
import { textIn, webSearchProviderLabel } from "../tools/tool-info";
import type { PartProps } from "./props";

const none: Fields = {};

type CallProps = CardState & { part: ToolPart };

/**
 * Not each state has a metadata field, hence the test with `in`; a missing one gives the shared
 * empty object, so readers can look up fields without a check.
 */
const metadataOf = ({ state }: ToolPart): Fields => ("metadata" in state && state.metadata) || none;
const errorOf = ({ state }: ToolPart) => (state.status === "error" ? state.error : "");

/** The user put a question or a proposal aside: no failure to explain. */
function DismissedLine(props: { text: string }) {
  return <p data-component="dismissed-call">{props.text}</p>;
}

function FailedCall(props: CallProps) {
  const data = useData();
  const location = useLocation();
  const child = () => textIn(metadataOf(props.part), "sessionId");
  // A task links to its child session and shows that session's id where it has no description.
  // Other tools spread nothing, which leaves the subtitle to the error card.
  const task = () =>
    props.part.tool === "task"
      ? {
          subtitle: textIn(props.part.state.input, "description") ?? child(),
          href: sessionLink(child(), location.pathname, data.sessionHref),
        }
      : none;
  const title = () =>
    props.part.tool === "websearch"
      ? webSearchProviderLabel(metadataOf(props.part).provider)
      : undefined;
  return (
    <ToolErrorCard
      {...props}
      {...task()}
      tool={props.part.tool}
      error={errorOf(props.part)}
      title={title()}
    />
  );
}

function Call(props: CallProps) {
  const state = () => props.part.state;
  const output = () => {
    // Held in a constant because TypeScript does not carry the narrowing by status from one call
    // of `state()` to the next.
    const current = state();
    return current.status === "completed" ? current.output : undefined;
  };
  return (
    <Suspense>
      <Dynamic
        component={ToolRegistry.render(props.part.tool) ?? GenericTool}
        {...props}
        input={state().input}
        metadata={metadataOf(props.part)}
        output={output()}
        status={state().status}
        tool={props.part.tool}
        sessionID={props.part.sessionID}
      />
    </Suspense>
  );
}

export function ToolPartDisplay(props: PartProps<ToolPart>) {
  const i18n = useI18n();
  // A dismissal is known only by these words in the error text. If they changed, a dismissed
  // proposal would show as a failure and a dismissed question as an ordinary call.
  const isDismissed = (tool: string, words: string) =>
    props.part.tool === tool && errorOf(props.part).includes(words);
  // `open` is passed only together with its callback: a card given `open` leaves its own signal
  // alone, so without an owner to answer it could not be toggled.
  const card = (): CardState => ({
    hideDetails: props.hideDetails,
    defaultOpen: props.defaultOpen,
    ...(props.onToolOpenChange && {
      open: props.toolOpen ?? props.defaultOpen,
      onOpenChange: props.onToolOpenChange,
    }),
  });

  return (
    <Show when={renderable(props.part)}>
      <Switch fallback={<Call {...card()} part={props.part} />}>
        <Match when={isDismissed("question", "dismissed this question")}>
          <DismissedLine text={i18n.t("ui.messagePart.questions.dismissed")} />
        </Match>
        <Match when={isDismissed("propose_blocker_resolution", "dismissed without a decision")}>
          <DismissedLine text="Proposition ignorée" />
        </Match>
        {/* A question that nobody could answer any more is still read. */}
        <Match when={props.part.tool !== "question" && errorOf(props.part)}>
          <FailedCall {...card()} part={props.part} />
        </Match>
      </Switch>
    </Show>
  );
}
