import type { FileComponentProps } from "../../foundation/file-component";
import type { FindHandle } from "../find/file-find";
import type { Line } from "../lines/line-at";
import type { SelectedLineRange, Side } from "../lines/selected-lines";
import type { MediaOptions } from "../media/file-media";

/** A row of ours below a line. */
export interface LineAnnotation<Metadata = unknown> {
  readonly lineNumber: number;
  readonly side?: Side | undefined;
  readonly metadata: Metadata;
}

/** The line under the pointer. */
export type GetHoveredLine = () => Line | undefined;

declare module "../../foundation/file-component" {
  interface FileComponentProps {
    readonly media?: MediaOptions | undefined;
    readonly classList?: Record<string, boolean | undefined> | undefined;
    /** Lines can be selected, by pressing them and by their numbers. */
    readonly enableLineSelection?: boolean | undefined;
    readonly selectedLines?: SelectedLineRange | null | undefined;
    /** Brought into the view, wherever they are; a new record asks for it again. */
    readonly revealedLines?: SelectedLineRange | null | undefined;
    readonly commentedLines?: readonly SelectedLineRange[] | undefined;
    readonly annotations?: readonly LineAnnotation[] | undefined;
    /** Gives the same element for the same row, also when it is drawn anew. */
    readonly renderAnnotation?:
      | ((annotation: LineAnnotation) => HTMLElement | undefined)
      | undefined;
    readonly enableGutterUtility?: boolean | undefined;
    /** What stands beside the hovered line. */
    readonly renderHoverUtility?: ((line: GetHoveredLine) => HTMLElement | undefined) | undefined;
    readonly search?: { register(handle: FindHandle | null): void } | undefined;
    /** Told while lines are selected by their numbers. */
    readonly onLineSelected?: ((range: SelectedLineRange | null) => void) | undefined;
    readonly onLineSelectionEnd?: ((range: SelectedLineRange | null) => void) | undefined;
    /** Told after a drag over several line numbers. */
    readonly onLineNumberSelectionEnd?: ((range: SelectedLineRange) => void) | undefined;
  }
}

export type FileProps = FileComponentProps;
