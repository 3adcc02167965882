import type { SelectedLineRange } from "@pierre/diffs";
import {
  createEffect,
  createSignal,
  type JSX,
  on,
  onCleanup,
  onMount,
  Show,
  untrack,
} from "solid-js";
import { useI18n } from "../../i18n/ui";
import { mergedClasses } from "../../kit/classes";
import { createFileFind } from "../find/file-find";
import { FileSearchBar } from "../find/find-bar";
import type { Match, Searchable } from "../find/matches";
import { keepBesideLine } from "../lines/beside-line";
import { type CommentedRows, markCommentedRows } from "../lines/commented-rows";
import type { Line } from "../lines/line-at";
import { useLinePress } from "../lines/line-press";
import { CODE_STYLES } from "./code-styles";
import { holdPlace } from "./hold-place";
import { placeRows } from "./place-rows";
import type { FileProps, LineAnnotation } from "./props";
import { setRendererTexts } from "./renderer-texts";
import { createSelection } from "./selection";
import "./code-viewer.css";

/** What a text and a diff have in common once the renderer drew them. */
export interface DrawnCode {
  showSelection(range: SelectedLineRange | null): void;
  /** Makes room for our rows, and says the slot of each. */
  annotate(annotations: readonly LineAnnotation[]): readonly string[];
  isHidden(match: Match): boolean;
  scrollToLine(line: Line): void;
  dispose(): void;
}

/** What the viewer asks the renderer for, whatever it draws. */
export interface SharedOptions {
  readonly enableLineSelection: boolean;
  readonly onLineSelectionStart: (range: SelectedLineRange | null) => void;
  readonly onLineSelectionChange: (range: SelectedLineRange | null) => void;
  readonly onLineSelectionEnd: (range: SelectedLineRange | null) => void;
  readonly onPostRender: () => void;
  readonly overflow: "scroll" | "wrap";
  readonly unsafeCSS: string;
  readonly disableFileHeader: true;
}

interface CodeViewerProps {
  file: FileProps;
  mode: "text" | "diff";
  /** Draws into the element; called again whenever something that it reads changes. */
  draw: (mount: HTMLElement, options: SharedOptions) => DrawnCode | undefined;
  isSplit: boolean;
  /** The range as it is to be shown and told, or null for lines that don't exist. */
  order: (range: SelectedLineRange) => SelectedLineRange | null;
  rows: (range: SelectedLineRange) => CommentedRows | undefined;
  searchable: () => Searchable | undefined;
}

/** The frame around the renderer: selection, comments and find, which outlive each drawing. */
export function CodeViewer(props: CodeViewerProps): JSX.Element {
  const i18n = useI18n();
  const [shell, setShell] = createSignal<HTMLElement>();
  const [mount, setMount] = createSignal<HTMLElement>();
  const [code, setCode] = createSignal<DrawnCode>();
  /** From the first drawn lines on; before them no line has a place. */
  const [isShown, setIsShown] = createSignal(false);

  const host = () => mount()?.querySelector<HTMLElement>("diffs-container") ?? undefined;
  const root = () => host()?.shadowRoot ?? undefined;
  const find = createFileFind({
    shell,
    root,
    searchable: () => props.searchable(),
    isHidden: (match) => code()?.isHidden(match) ?? false,
    scrollToLine: (match) => code()?.scrollToLine(match),
  });

  const selection = createSelection({
    file: props.file,
    order: (range) => props.order(range),
    show: (range) => code()?.showSelection(range),
  });

  useLinePress({
    mount,
    isEnabled: () => props.file.enableLineSelection,
    isDiff: props.mode === "diff",
    onSelect: selection.select,
    onEnd: () => props.file.onLineSelectionEnd?.(selection.last()),
  });

  /** Also after scrolling and when colours arrive: the renderer drew these lines anew. */
  function markDrawn() {
    const drawn = root();
    if (!drawn) return;
    const ranges = (props.file.commentedLines ?? []).map(props.rows);
    markCommentedRows(
      drawn,
      props.isSplit,
      ranges.filter((rows) => rows !== undefined),
    );
    find.paint();
  }

  createEffect(() => setRendererTexts(i18n));

  let focused: HTMLElement | undefined;
  /** From before a drawing is taken away until the next one stands. */
  let release: (() => void) | undefined;
  createEffect(() => {
    const element = mount();
    if (!element) return;
    let frame = 0;
    let isReady = false;
    const drawn = props.draw(element, {
      ...selection.byNumbers,
      enableLineSelection: Boolean(props.file.enableLineSelection),
      overflow: props.file.overflow ?? "wrap",
      unsafeCSS: CODE_STYLES,
      disableFileHeader: true,
      onPostRender() {
        // The first drawing happens within this effect, which is not to follow what is marked in it.
        untrack(markDrawn);
        if (isReady || !root()?.querySelector("[data-line]")) return;
        isReady = true;
        frame = requestAnimationFrame(() => {
          release?.();
          release = undefined;
          code()?.showSelection(selection.last());
          find.refresh({ reset: true });
          setIsShown(true);
          props.file.onRendered?.();
        });
      },
    });
    setCode(drawn);
    onCleanup(() => {
      cancelAnimationFrame(frame);
      setIsShown(false);
      release ??= holdPlace(element);
      const active = document.activeElement;
      focused = active instanceof HTMLElement && element.contains(active) ? active : undefined;
      drawn?.dispose();
      element.replaceChildren();
    });
  });

  createEffect(() => {
    const annotations = props.file.annotations ?? [];
    const slots = code()?.annotate(annotations) ?? [];
    const parent = host();
    if (!parent) return;
    const rows = annotations.map((annotation) => props.file.renderAnnotation?.(annotation));
    placeRows(parent, rows, slots);
    if (focused?.isConnected) focused.focus({ preventScroll: true });
    focused = undefined;
  });

  createEffect(() => {
    const { enableGutterUtility, renderHoverUtility } = props.file;
    const drawn = code() && host();
    if (!drawn || !enableGutterUtility || !renderHoverUtility) return;
    onCleanup(keepBesideLine(drawn, props.mode === "diff", renderHoverUtility));
  });

  createEffect(
    on(
      () => props.file.selectedLines,
      (range) => selection.select(range ?? null),
    ),
  );
  createEffect(() => {
    const lines = props.file.revealedLines;
    if (!lines || !isShown()) return;
    const lineNumber = Math.max(lines.start, lines.end);
    untrack(code)?.scrollToLine({ lineNumber, side: lines.endSide ?? lines.side });
  });
  createEffect(on(() => props.file.commentedLines, markDrawn, { defer: true }));
  createEffect(() => {
    const { search } = props.file;
    search?.register({ focus: find.focus });
    onCleanup(() => search?.register(null));
  });
  onMount(() =>
    setMount(shell()?.querySelector<HTMLElement>("[data-slot=file-code]") ?? undefined),
  );

  /** What was folded away in a diff can be found from now on. */
  function onClick(event: MouseEvent) {
    const isFold = (node: EventTarget) =>
      node instanceof Element && node.matches("[data-separator]");
    if (event.composedPath().some(isFold)) requestAnimationFrame(() => find.refresh());
  }

  return (
    <div
      ref={setShell}
      data-component="file"
      data-mode={props.mode}
      classList={mergedClasses(props.file)}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it, and find belongs to it
      tabIndex={0}
      onFocusIn={find.onUse}
      onPointerDown={find.onUse}
    >
      <Show when={find.open()}>
        <FileSearchBar find={find} />
      </Show>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the renderer's own buttons are in it */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: keys press these buttons */}
      <div data-slot="file-code" onClick={onClick} />
    </div>
  );
}
