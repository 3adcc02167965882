/*
 * Holds the building blocks for the cards of tool calls: the title line, the collapsible card, its
 * open state, and a plain card for tools without one of their own. The call's status runs through
 * them: while it is running the title shimmers, subtitle and arguments are held back, and the card
 * cannot be toggled.
 */
import { createSignal, For, type JSX, type ParentProps, Show } from "solid-js";
import type { Fields } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { Collapsible } from "../../kit/collapsible/collapsible";
import { TextShimmer } from "../../kit/text-shimmer/text-shimmer";
import { type CardState, isRunning, type ToolStatus } from "./props";
import "./tool-card.css";

interface ToolTitleProps {
  title: string;
  subtitle?: string | undefined;
  args?: readonly string[] | undefined;
  status: ToolStatus;
}

/** A call in one line: its name, then, once it is done, what it was about. */
export function ToolTitle(props: ParentProps<ToolTitleProps>) {
  return (
    <div data-slot="basic-tool-tool-info-main">
      <span data-slot="basic-tool-tool-title">
        <TextShimmer text={props.title} active={isRunning(props.status)} />
      </span>
      <Show when={!isRunning(props.status)}>
        <Show when={props.subtitle}>
          <span data-slot="basic-tool-tool-subtitle">{props.subtitle}</span>
        </Show>
        <For each={props.args}>{(arg) => <span data-slot="basic-tool-tool-arg">{arg}</span>}</For>
        {props.children}
      </Show>
    </div>
  );
}

interface BasicToolProps extends CardState {
  trigger: JSX.Element;
  status: ToolStatus;
}

/** Opens on a click once its call is done. The owner of `open` is told and decides. */
export function createOpenState(props: CardState, isLocked: () => boolean = () => false) {
  // Read once, when the card is created: a later change of `defaultOpen` does not move it.
  const [own, setOwn] = createSignal(props.defaultOpen === true);
  return {
    isOpen: () => props.open ?? own(),
    change(open: boolean) {
      // A locked card ignores the click before the owner hears of it. `isOpen` does not ask for
      // the lock, so a card that starts open stays open while its call runs.
      if (isLocked()) return;
      // With an owner the own signal stays untouched, and the card moves only when `open` comes
      // back changed.
      if (props.open === undefined) setOwn(open);
      props.onOpenChange?.(open);
    },
  };
}

/** The card of a call; its details are drawn when it is opened. */
export function BasicTool(props: ParentProps<BasicToolProps>) {
  const running = () => isRunning(props.status);
  // Asks whether children were passed without reading them, because in Solid reading the prop
  // would already create them. A card without children, such as the generic one, gets neither
  // arrow nor content.
  const hasDetails = () => "children" in props && !props.hideDetails;
  const state = createOpenState(props, () => running() || !hasDetails());

  return (
    <Collapsible
      variant="ghost"
      class="tool-collapsible"
      open={state.isOpen()}
      onOpenChange={state.change}
    >
      <Collapsible.Trigger data-hide-details={props.hideDetails}>
        <div data-component="tool-trigger" data-hide-details={props.hideDetails}>
          <div data-slot="basic-tool-tool-trigger-content">
            <div data-slot="basic-tool-tool-info">{props.trigger}</div>
          </div>
          <Show when={hasDetails() && !running()}>
            <Collapsible.Arrow />
          </Show>
        </div>
      </Collapsible.Trigger>
      <Show when={hasDetails()}>
        <Collapsible.Content>{props.children}</Collapsible.Content>
      </Show>
    </Collapsible>
  );
}

/**
 * In order of preference: the first of these that holds a non-empty string becomes the subtitle.
 * The others are not listed as arguments either.
 */
const TOLD = ["description", "query", "url", "filePath", "path", "pattern", "name"];
const MAX_ARGS = 3;

const namedBy = (input: Fields) =>
  TOLD.map((name) => input[name]).find((value) => typeof value === "string" && value !== "");

/**
 * From `{ query: "tva", tags: [], limit: 5, deep: true }` this makes `limit=5` and `deep=true`:
 * the query is left to the subtitle and the array is dropped, as its type is object.
 */
const argsOf = (input: Fields) =>
  Object.entries(input)
    .filter(([name, value]) => !TOLD.includes(name) && /string|number|boolean/.test(typeof value))
    .slice(0, MAX_ARGS)
    .map(([name, value]) => `${name}=${value}`);

/** For tools that nobody drew a card for. */
export function GenericTool(props: {
  tool: string;
  input: Fields;
  status: ToolStatus;
  hideDetails?: boolean | undefined;
}) {
  const i18n = useI18n();
  return (
    <BasicTool
      status={props.status}
      hideDetails={props.hideDetails}
      trigger={
        <ToolTitle
          title={i18n.t("ui.basicTool.called", { tool: props.tool })}
          subtitle={String(namedBy(props.input) ?? "")}
          args={argsOf(props.input)}
          status={props.status}
        />
      }
    />
  );
}
