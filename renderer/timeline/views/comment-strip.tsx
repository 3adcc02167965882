/*
 * Lists the comments that messageComments finds among the parts of one message, each with its file
 * name, its lines if it has a selection, and its text.
 */
import { For, Show } from "solid-js";
import { lineSuffix } from "../../composer/request/file-address";
import { FileIcon } from "../../kit/icons/file-icon";
import { useData } from "../../message/data";
import { getFilename } from "../../sync/requests/path-names";
import { messageComments } from "../rows/comments";

/** The comments on files that went along with a question. */
export function CommentStrip(props: { messageID: string }) {
  // The store is read inside the markup, not here, so the list follows parts that arrive later.
  // Until a message has parts, the list is empty.
  const data = useData();
  return (
    <ul data-component="comment-strip">
      <For each={messageComments(data.store.part[props.messageID] ?? [])}>
        {({ path, comment, selection }) => (
          <li>
            <span data-slot="comment-strip-file">
              <FileIcon node={{ path, type: "file" }} />
              <span data-slot="comment-strip-name">{getFilename(path)}</span>
              <Show when={selection}>
                {(lines) => <span data-slot="comment-strip-lines">{lineSuffix(lines())}</span>}
              </Show>
            </span>
            <span data-slot="comment-strip-text">{comment}</span>
          </li>
        )}
      </For>
    </ul>
  );
}
