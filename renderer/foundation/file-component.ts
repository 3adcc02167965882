import type { FileContents, FileDiffMetadata, HunkSeparators } from "@pierre/diffs";
import type { Component } from "solid-js";
import { createSimpleContext } from "../kit/context";

/** What screens may ask of the file viewer. The viewers, which lie above, add their own by merging. */
export interface FileComponentProps {
  readonly mode: "text" | "diff";
  readonly file?: FileContents;
  /** A parsed diff; without one the two texts are compared. */
  readonly fileDiff?: FileDiffMetadata;
  readonly before?: FileContents;
  readonly after?: FileContents;
  readonly diffStyle?: "unified" | "split";
  readonly hunkSeparators?: Exclude<HunkSeparators, "custom">;
  readonly overflow?: "scroll" | "wrap";
  readonly virtualize?: boolean;
  readonly class?: string;
  readonly onRendered?: () => void;
}

/** Lets screens draw files without loading the viewers before the first one is shown. */
export const { provider: FileComponentProvider, use: useFileComponent } = createSimpleContext({
  name: "FileComponent",
  gate: false,
  init: (props: { component: Component<FileComponentProps> }) => props.component,
});
