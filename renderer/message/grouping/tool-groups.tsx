/*
 * Draws a run of tool calls as one collapsible line with a status title, a count and a list of
 * call titles. Both groups share one frame and differ in their wording, their count and the way
 * they name a call: one takes titles and bounds from the call's input, the other a label from its
 * metadata.
 */
import { For, type JSX, type ParentProps } from "solid-js";
import type { ToolPart } from "../../../platform/agent-server/client";
import { isRecord } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { AnimatedCountList } from "../../kit/animated-number/count-label";
import { Collapsible } from "../../kit/collapsible/collapsible";
import { useData } from "../data";
import { ToolTitle } from "../tools/basic-tool";
import { ToolStatusTitle } from "../tools/status-title";
import { contextToolSummary, contextToolTrigger } from "./context-item";
import { isPending } from "./grouping";
import "../tools/tool-card.css";

interface ToolGroupProps {
  parts: readonly ToolPart[];
  /** The turn still works, and this is the last it did. */
  busy?: boolean | undefined;
  /** The group's height is about to change. */
  onSizeChange?: (() => void) | undefined;
}

interface GroupFrameProps extends ToolGroupProps {
  activeText: string;
  doneText: string;
  count: JSX.Element;
}

/** A run of calls in one line, which opens to one line for each. */
function GroupFrame(props: ParentProps<GroupFrameProps>) {
  // The title reads as active while the turn is busy or any call is pending. A run whose calls
  // have all ended thus keeps its active words between two calls, as long as `busy` is set.
  return (
    <Collapsible
      variant="ghost"
      class="tool-collapsible"
      onOpenChange={() => props.onSizeChange?.()}
    >
      <Collapsible.Trigger>
        <div data-component="tool-trigger">
          <ToolStatusTitle
            active={props.busy === true || props.parts.some(isPending)}
            activeText={props.activeText}
            doneText={props.doneText}
            split={false}
          />
          <span data-slot="tool-group-count">{props.count}</span>
          <Collapsible.Arrow />
        </div>
      </Collapsible.Trigger>
      <Collapsible.Content>
        <div data-slot="tool-group-list">{props.children}</div>
      </Collapsible.Content>
    </Collapsible>
  );
}

export function ContextToolGroup(props: ToolGroupProps) {
  const i18n = useI18n();
  const data = useData();
  const summary = () => contextToolSummary(props.parts);
  // The key picks both the count and the translations, so it has to match a field of the summary
  // and a part of the translation keys.
  const item = (key: "read" | "search" | "list") => ({
    key,
    count: summary()[key],
    one: i18n.t(`ui.messagePart.context.${key}.one`),
    other: i18n.t(`ui.messagePart.context.${key}.other`),
  });

  return (
    <GroupFrame
      {...props}
      activeText={i18n.t("ui.sessionTurn.status.gatheringContext")}
      doneText={i18n.t("ui.sessionTurn.status.gatheredContext")}
      count={<AnimatedCountList items={[item("read"), item("search"), item("list")]} />}
    >
      <For each={props.parts}>
        {(part) => (
          <ToolTitle
            {...contextToolTrigger(part, i18n.t, data.directory)}
            status={part.state.status}
          />
        )}
      </For>
    </GroupFrame>
  );
}

/** As the accounting tools name it, else the tool's own name in words. */
function tolvoMcpToolTitle({ tool, state }: ToolPart): string {
  // Some states carry no metadata, and the type of what it holds isn't known here: presentation
  // and label are each checked before use, and a blank label counts as none.
  const presentation = "metadata" in state ? state.metadata?.presentation : undefined;
  const label = isRecord(presentation) ? presentation.label : undefined;
  if (typeof label === "string" && label.trim()) return label.trim();
  // Turns `mcp-abc_list_entries` into `list entries`. The lookahead asks for at least one
  // character after the prefix, so a name that is nothing but prefix isn't emptied.
  return tool.replace(/^mcp-[^_]+_(?=.)/, "").replaceAll("_", " ");
}

export function TolvoMcpToolGroup(props: ToolGroupProps) {
  // Exactly one call takes the singular, in the title as in the count.
  const isOne = () => props.parts.length === 1;
  return (
    <GroupFrame
      {...props}
      activeText={isOne() ? "Utilise un outil" : "Utilise des outils"}
      doneText={isOne() ? "Outil utilisé" : "Outils utilisés"}
      count={`${props.parts.length} ${isOne() ? "appel" : "appels"}`}
    >
      <For each={props.parts}>
        {(part) => <ToolTitle title={tolvoMcpToolTitle(part)} status={part.state.status} />}
      </For>
    </GroupFrame>
  );
}
