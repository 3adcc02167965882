import { Show } from "solid-js";
import { FileMedia } from "../media/file-media";
import { DiffViewer } from "./diff-viewer";
import type { FileProps } from "./props";
import { TextViewer } from "./text-viewer";

/** The one way to show a file or what changed in it. */
export function File(props: FileProps) {
  return (
    <FileMedia
      media={props.media}
      fallback={() => (
        <Show when={props.mode === "text"} fallback={<DiffViewer {...props} />}>
          <TextViewer {...props} />
        </Show>
      )}
    />
  );
}
