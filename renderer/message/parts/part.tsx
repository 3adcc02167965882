import { Match, Switch } from "solid-js";
import type { Part as MessagePart } from "../../../platform/agent-server/client";
import { CompactionPartDisplay } from "./divider";
import type { PartProps } from "./props";
import { ReasoningPartDisplay, TextPartDisplay } from "./text-part";
import { ToolPartDisplay } from "./tool-part";

/** The part as one of its kind, as long as it is one. */
function only<Kind extends MessagePart["type"]>(part: MessagePart, type: Kind) {
  return part.type === type ? (part as Extract<MessagePart, { type: Kind }>) : undefined;
}

/** One part of an answer; kinds without a view draw nothing. */
export function Part(props: PartProps) {
  return (
    <Switch>
      <Match when={only(props.part, "text")}>
        {(part) => <TextPartDisplay {...props} part={part()} />}
      </Match>
      <Match when={only(props.part, "reasoning")}>
        {(part) => <ReasoningPartDisplay {...props} part={part()} />}
      </Match>
      <Match when={only(props.part, "tool")}>
        {(part) => <ToolPartDisplay {...props} part={part()} />}
      </Match>
      <Match when={only(props.part, "compaction")}>
        <CompactionPartDisplay />
      </Match>
    </Switch>
  );
}
