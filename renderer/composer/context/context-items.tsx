/*
 * Shows the context items of a prompt as a row of chips, and no list at all when there are none. A
 * chip with a comment opens it and is marked while the shared comments state has it as the active
 * one; a chip without a comment can still be removed. Removal touches both the comments and the
 * prompt's context, as each keeps its own entry.
 */
import { For, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { FileIcon } from "../../kit/icons/file-icon";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { fadeSideways } from "../../kit/scroll-fade";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { useComments } from "../../state/comments/context";
import { usePrompt } from "../../state/prompt/context";
import type { PromptContextItem } from "../../state/prompt/context-items";
import { getFilenameTruncated } from "../../sync/requests/path-names";
import { lineSuffix } from "../request/file-address";
import { useOpenComment } from "./open-comment";
import "./context.css";

/**
 * The limit handed to the truncation; the tooltip still gives the whole path.
 */
const NAME_LENGTH = 14;

/** The lines that go with the prompt, each a chip that leads to them. */
export function PromptContextItems(props: { items: readonly PromptContextItem[] }) {
  return (
    <Show when={props.items.length > 0}>
      <ul class="tolvo-prompt-input-context" ref={fadeSideways}>
        <For each={props.items}>{(item) => <ContextChip item={item} />}</For>
      </ul>
    </Show>
  );
}

function ContextChip(props: { item: PromptContextItem }) {
  const { t } = useLanguage();
  const prompt = usePrompt();
  const comments = useComments();
  const openComment = useOpenComment();
  // Id and file must both match, so the same id in another file marks no second chip.
  const isActive = () => {
    const active = comments.active();
    return active !== null && active.id === props.item.commentID && active.file === props.item.path;
  };

  // Path, id and key are taken out first, so the second removal doesn't depend on what the first
  // did to the item.
  function remove() {
    const { path, commentID, key } = props.item;
    if (commentID) comments.remove(path, commentID);
    prompt.context.remove(key);
  }

  // An undefined attribute is left off the element, while the empty string sets data-opens, so its
  // mere presence tells that the chip leads somewhere. A comment of nothing but spaces is trimmed
  // to an empty string, which counts as false, and gets no slot.
  return (
    <li
      class="tolvo-prompt-input-chip"
      data-active={isActive() ? "true" : undefined}
      data-opens={props.item.commentID ? "" : undefined}
    >
      <Tooltip value={props.item.path} placement="top" openDelay={2_000}>
        <button
          type="button"
          class="tolvo-prompt-input-chip-lines"
          disabled={!props.item.commentID}
          onClick={() => void openComment(props.item)}
        >
          <FileIcon node={{ path: props.item.path, type: "file" }} />
          <span>
            {getFilenameTruncated(props.item.path, NAME_LENGTH)}
            <Show when={props.item.selection}>
              {(selection) => <span data-slot="lines">{lineSuffix(selection())}</span>}
            </Show>
          </span>
          <Show when={props.item.comment?.trim()}>
            {(comment) => <span data-slot="comment">{comment()}</span>}
          </Show>
        </button>
      </Tooltip>
      <button
        type="button"
        class="tolvo-prompt-input-chip-remove"
        aria-label={t("prompt.context.removeFile")}
        onClick={remove}
      >
        <OutlineIcon name="x" size={14} />
      </button>
    </li>
  );
}
