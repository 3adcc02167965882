/*
 * Draws the card of a failed call, with a title and a short cause in its head and the error's body
 * and a copy button inside. `readError` supplies cause, body and the text to copy, while
 * `createOpenState` keeps the card open or closed; no lock is passed to it, so this card can be
 * toggled at any time.
 */
import { Show } from "solid-js";
import type { Translate } from "../../i18n/template";
import { useI18n } from "../../i18n/ui";
import { Card, CardDescription } from "../../kit/card/card";
import { Collapsible } from "../../kit/collapsible/collapsible";
import { Icon } from "../../kit/icons/icon";
import { CopyButton } from "../copy-button";
import { createOpenState } from "./basic-tool";
import { readError } from "./error-text";
import type { CardState } from "./props";
import "./tool-card.css";

/**
 * The first group shares one line because its translation keys are spelled like the tools. The
 * three after it have keys of other names, and an unknown tool is shown under its own id.
 */
function toolName(t: Translate, tool: string): string {
  switch (tool) {
    case "read":
    case "list":
    case "glob":
    case "grep":
    case "task":
    case "webfetch":
    case "websearch":
      return t(`ui.tool.${tool}`);
    case "bash":
      return t("ui.tool.shell");
    case "apply_patch":
      return t("ui.tool.patch");
    case "question":
      return t("ui.tool.questions");
    default:
      return tool;
  }
}

/**
 * `hideDetails` is left out since a failure shows its details regardless; one that a caller
 * spreads in has no effect.
 */
interface ToolErrorCardProps extends Omit<CardState, "hideDetails"> {
  tool: string;
  error: string;
  title?: string | undefined;
  subtitle?: string | undefined;
  href?: string | undefined;
}

/** A call that failed: what, briefly why, and the whole text for whoever opens it. */
export function ToolErrorCard(props: ToolErrorCardProps) {
  const i18n = useI18n();
  const state = createOpenState(props);
  // For the tool `read`, "Error: read File not found: /a.txt" gives the cause "File not found" and
  // the body "/a.txt", while the copied text keeps the tool's name.
  const error = () => readError(props.tool, props.error);
  // The caller's subtitle wins over the cause found in the error; the general wording is left for
  // errors that name no cause before a colon.
  const subtitle = () => props.subtitle ?? error().cause ?? i18n.t("ui.toolErrorCard.failed");

  // The subtitle is a link only if the caller gave both it and `href`; an address alone leaves
  // plain text. The link lies within the trigger, so its click is stopped there, or following it
  // would toggle the card as well.
  return (
    <Card variant="error" data-kind="tool-error-card" data-open={state.isOpen()}>
      <Collapsible
        variant="ghost"
        class="tool-collapsible"
        data-open={state.isOpen()}
        open={state.isOpen()}
        onOpenChange={state.change}
      >
        <Collapsible.Trigger>
          <div data-component="tool-trigger">
            <div data-slot="basic-tool-tool-trigger-content">
              <span data-slot="basic-tool-tool-indicator" data-component="tool-error-card-icon">
                <Icon name="circle-ban-sign" size="small" />
              </span>
              <div data-slot="basic-tool-tool-info">
                <div data-slot="basic-tool-tool-info-main">
                  <span data-slot="basic-tool-tool-title">
                    {props.title ?? toolName(i18n.t, props.tool)}
                  </span>
                  <Show
                    when={props.subtitle && props.href}
                    fallback={<span data-slot="basic-tool-tool-subtitle">{subtitle()}</span>}
                  >
                    <a
                      data-slot="basic-tool-tool-subtitle"
                      class="clickable subagent-link"
                      href={props.href}
                      onClick={(event) => event.stopPropagation()}
                    >
                      {subtitle()}
                    </a>
                  </Show>
                </div>
              </div>
            </div>
            <Collapsible.Arrow />
          </div>
        </Collapsible.Trigger>
        <Collapsible.Content>
          <div data-slot="tool-error-card-content">
            <div data-slot="tool-error-card-copy">
              <CopyButton text={() => error().text} label={i18n.t("ui.toolErrorCard.copyError")} />
            </div>
            <Show when={error().body}>
              <CardDescription>{error().body}</CardDescription>
            </Show>
          </div>
        </Collapsible.Content>
      </Collapsible>
    </Card>
  );
}
