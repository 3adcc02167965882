/*
 * Draws one text and tells the frame which of its lines exist. The memo prepares the contents
 * once, and the line count, drawing and find work on that same text, so their line numbers agree.
 * The frame runs `draw` in an effect, so a changed file disposes of the view and draws another,
 * virtualized or whole according to its size.
 */
import {
  DEFAULT_VIRTUAL_FILE_METRICS,
  type FileContents,
  File as TextFile,
  VirtualizedFile,
} from "@pierre/diffs";
import { createMemo } from "solid-js";
import { HIGHLIGHTER } from "../highlighting/highlighter";
import { CODE_THEME } from "../highlighting/theme";
import { VIRTUALIZE_BYTES } from "./cache-key";
import { CodeViewer, type SharedOptions } from "./code-viewer";
import type { FileProps } from "./props";
import { createVirtualizer, scrollParent, scrollToDrawn, scrollToPlace } from "./virtualizers";
import { getWorkerPool } from "./worker-pools";

/** Longer texts are drawn around the view only: a whole one would hold the page. */
const DRAWN_WHOLE_LINES = 1000;
/** Nobody reads the colours of such a text, and they take seconds and hundreds of megabytes. */
const COLOURED_LINES = 20_000;
const METRICS = { ...DEFAULT_VIRTUAL_FILE_METRICS, lineHeight: 24, spacing: 0 };

/**
 * Counts line breaks plus one without splitting the text: "a\nb" gives 2, and an empty text gives
 * 1.
 */
function countLines(text: string): number {
  let count = 1;
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", end + 1)) count++;
  return count;
}

/** A text or source file. */
export function TextViewer(props: FileProps) {
  // A missing file becomes an empty text. Just one final break is dropped, so "a\n\n" still has
  // two lines.
  const file = createMemo((): FileContents => {
    const { name = "", contents = "", cacheKey } = props.file ?? {};
    // Equal keys of long texts don't prove that the colours kept for one fit the other.
    const isNamed = cacheKey !== undefined && contents.length <= VIRTUALIZE_BYTES;
    // The renderer would number an empty line after the last line break.
    return { name, contents: contents.replace(/\r?\n$/, ""), ...(isNamed && { cacheKey }) };
  });
  const lineCount = createMemo(() => countLines(file().contents));
  const isVirtual = () =>
    lineCount() > DRAWN_WHOLE_LINES || file().contents.length > VIRTUALIZE_BYTES;

  function draw(mount: HTMLElement, shared: SharedOptions) {
    const options = {
      ...shared,
      theme: CODE_THEME,
      preferredHighlighter: HIGHLIGHTER,
      tokenizeMaxLength: COLOURED_LINES,
    } as const;
    const pool = getWorkerPool("unified");
    // Without a scrolling parent the page itself scrolls, and the virtualizer then gets no content
    // element.
    const root = scrollParent(mount) ?? document;
    const content = mount.parentElement ?? undefined;
    const virtualizer = isVirtual()
      ? createVirtualizer(root, root === document ? undefined : content)
      : undefined;
    const view = virtualizer
      ? new VirtualizedFile(options, virtualizer, METRICS, pool)
      : new TextFile(options, pool);
    view.render({ file: file(), containerWrapper: mount });
    return {
      showSelection: (range) => view.setSelectedLines(range, { notify: false }),
      annotate(annotations) {
        // A text has a single column, so the side of an annotation is left out.
        const places = annotations.map(({ lineNumber }) => ({ lineNumber }));
        view.setLineAnnotations(places);
        view.rerender();
        return places.map(view.getAnnotationSlotName);
      },
      isHidden: () => false,
      scrollToLine({ lineNumber }) {
        if (view instanceof VirtualizedFile) scrollToPlace(mount, view.getLinePosition(lineNumber));
        else scrollToDrawn(mount, lineNumber);
      },
      dispose() {
        view.cleanUp();
        // This virtualizer was made for this drawing alone and ends with it, after the view that
        // uses it.
        virtualizer?.cleanUp();
      },
    } satisfies ReturnType<Parameters<typeof CodeViewer>[0]["draw"]>;
  }

  return (
    <CodeViewer
      file={props}
      mode="text"
      draw={draw}
      isSplit={false}
      order={({ start, end }) => {
        // One end outside the text voids the whole range: in 20 lines, 18 to 25 gives null and
        // clears the selection instead of being cut to 20.
        const exists = Math.min(start, end) >= 1 && Math.max(start, end) <= lineCount();
        return exists ? { start, end } : null;
      }}
      rows={({ start, end }) => ({
        first: Math.min(start, end) - 1,
        last: Math.max(start, end) - 1,
      })}
      searchable={() => ({ type: "file", itemId: "", contents: file().contents })}
    />
  );
}
