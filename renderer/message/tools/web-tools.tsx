/*
 * Draws the agent's calls to the web as rows on top of `BasicTool`. A fetch shows the address from
 * its input in the title and has no details; a search shows its query, and below it the addresses
 * found in its output.
 */
import { For, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { Icon } from "../../kit/icons/icon";
import { BasicTool, ToolTitle } from "./basic-tool";
import type { ToolRendererProps } from "./props";
import { textIn, webSearchProviderLabel } from "./tool-info";

/** The addresses that a text names, each once. */
export function urls(text: string): string[] {
  // Quotes, brackets that close and white space end an address, so one in a Markdown link comes
  // without the parenthesis after it.
  const found = text.match(/https?:\/\/[^\s<>"'`)\]]+/g) ?? [];
  // The punctuation of a sentence is cut before the set is made: an address ending in "/c." and
  // the same one ending in "/c" count once.
  return [...new Set(found.map((url) => url.replace(/[),.;:!?]+$/, "")))];
}

function WebLink(props: { url: string }) {
  return (
    <a
      class="external-link"
      data-slot="web-tool-link"
      href={props.url}
      target="_blank"
      rel="noopener noreferrer"
    >
      {props.url}
    </a>
  );
}

export function WebFetchTool(props: ToolRendererProps) {
  const i18n = useI18n();
  return (
    <BasicTool
      {...props}
      hideDetails
      trigger={
        <ToolTitle title={i18n.t("ui.tool.webfetch")} status={props.status}>
          <Show when={textIn(props.input, "url")}>
            {(url) => (
              <>
                <WebLink url={url()} />
                <Icon name="square-arrow-top-right" size="small" />
              </>
            )}
          </Show>
        </ToolTitle>
      }
    />
  );
}

/**
 * While there is no output the list of links is simply empty.
 */
export function WebSearchTool(props: ToolRendererProps) {
  return (
    <BasicTool
      {...props}
      trigger={
        <ToolTitle
          title={webSearchProviderLabel(props.metadata.provider)}
          subtitle={textIn(props.input, "query")}
          status={props.status}
        />
      }
    >
      <div data-component="web-tool-links">
        <For each={urls(props.output ?? "")}>{(url) => <WebLink url={url} />}</For>
      </div>
    </BasicTool>
  );
}
