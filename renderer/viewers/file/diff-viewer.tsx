/*
 * Draws what changed in a file and answers the frame's questions about it. One memo holds the
 * diff, and drawing, selection, comment rows and find read it, so they agree on the lines. The
 * frame calls `draw` inside an effect: a change of the diff, the style, the separators or the
 * narrow state disposes of the view and makes another. Until then the frame reaches the view
 * through the object that `draw` returns.
 */
import {
  DEFAULT_VIRTUAL_FILE_METRICS,
  FileDiff,
  type FileDiffMetadata,
  VirtualizedFileDiff,
} from "@pierre/diffs";
import { createMemo, createSignal, onCleanup } from "solid-js";
import { fileDiffFromContent } from "../diffs/file-diff";
import { HIGHLIGHTER } from "../highlighting/highlighter";
import { CODE_THEME } from "../highlighting/theme";
import { diffRows, fixDiffSelection } from "../lines/diff-rows";
import { VIRTUALIZE_BYTES } from "./cache-key";
import { CodeViewer, type DrawnCode, type SharedOptions } from "./code-viewer";
import type { FileProps } from "./props";
import { acquireVirtualizer, scrollToDrawn, scrollToPlace } from "./virtualizers";
import { getWorkerPool } from "./worker-pools";

const METRICS = {
  ...DEFAULT_VIRTUAL_FILE_METRICS,
  lineHeight: 24,
  hunkSeparatorHeight: 24,
  spacing: 0,
};

const sizeOf = (lines: readonly string[]) => lines.reduce((size, line) => size + line.length, 0);

/**
 * The longer side decides, not the sum of both, and a side of exactly the limit is not large yet.
 * String length is what counts here.
 */
const isLarge = ({ deletionLines, additionLines }: FileDiffMetadata) =>
  Math.max(sizeOf(deletionLines), sizeOf(additionLines)) > VIRTUALIZE_BYTES;

/** Line numbers take too much of a narrow window. */
function createIsNarrow() {
  const query = matchMedia("(max-width: 640px)");
  const [isNarrow, setIsNarrow] = createSignal(query.matches);
  const follow = () => setIsNarrow(query.matches);
  query.addEventListener("change", follow);
  onCleanup(() => query.removeEventListener("change", follow));
  return isNarrow;
}

/** What changed in a file, in one column or side by side. */
export function DiffViewer(props: FileProps) {
  const isNarrow = createIsNarrow();
  const style = () => props.diffStyle ?? "unified";
  // A ready diff wins over the two contents. With neither that nor both sides there is no diff:
  // nothing is drawn and find has nothing to search.
  const diff = createMemo(() => {
    const { fileDiff, before, after } = props;
    if (fileDiff || !before || !after) return fileDiff;
    return fileDiffFromContent(after.name, before.contents, after.contents);
  });

  function draw(mount: HTMLElement, shared: SharedOptions): DrawnCode | undefined {
    const fileDiff = diff();
    if (!fileDiff) return undefined;
    const isPlain = isLarge(fileDiff);
    const options = {
      ...shared,
      theme: CODE_THEME,
      preferredHighlighter: HIGHLIGHTER,
      diffStyle: style(),
      diffIndicators: "bars",
      hunkSeparators: props.hunkSeparators ?? "line-info-basic",
      expansionLineCount: 20,
      disableLineNumbers: isNarrow(),
      ...(isPlain && { tokenizeMaxLength: 0 }),
    } as const;
    // A large diff takes the unified pool even when it is drawn side by side.
    const pool = getWorkerPool(isPlain ? "unified" : style());
    // Only an explicit `false` turns this off. Whatever is acquired here must be released in
    // `dispose`.
    const scrolling = props.virtualize === false ? undefined : acquireVirtualizer(mount);
    const view = scrolling
      ? new VirtualizedFileDiff(options, scrolling.virtualizer, METRICS, pool)
      : new FileDiff(options, pool);
    view.render({ fileDiff, containerWrapper: mount });
    return {
      showSelection: (range) => view.setSelectedLines(range, { notify: false }),
      annotate(annotations) {
        // A row without a side belongs to the new text. The order must stay that of the
        // annotations, since rows and slot names are paired by index.
        const places = annotations.map(({ lineNumber, side = "additions" }) => ({
          lineNumber,
          side,
        }));
        view.setLineAnnotations(places);
        view.rerender();
        return places.map(view.getAnnotationSlotName);
      },
      isHidden: ({ lineNumber, side }) => view.isLineInCollapsedContext(lineNumber, side),
      scrollToLine({ lineNumber, side }) {
        // The line may not be drawn yet, so its computed position is the goal instead of an
        // element.
        if (view instanceof VirtualizedFileDiff) {
          scrollToPlace(mount, view.getLinePosition(lineNumber, side));
        } else scrollToDrawn(mount, lineNumber, side);
      },
      dispose() {
        view.cleanUp();
        scrolling?.release();
      },
    };
  }

  return (
    <CodeViewer
      file={props}
      mode="diff"
      draw={draw}
      isSplit={style() === "split"}
      order={(range) => {
        // Without a diff there is nothing to check the range against, and it passes unchanged.
        const fileDiff = diff();
        return fileDiff ? fixDiffSelection(fileDiff, style() === "split", range) : range;
      }}
      rows={(range) => {
        const fileDiff = diff();
        return fileDiff && diffRows(fileDiff, style() === "split", range);
      }}
      searchable={() => {
        const fileDiff = diff();
        return (
          fileDiff && {
            type: "diff",
            itemId: "",
            fileDiff,
            diffStyle: style(),
            additionsOnly: false,
          }
        );
      }}
    />
  );
}
