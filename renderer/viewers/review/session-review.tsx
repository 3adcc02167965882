/*
 * Shows changed files as an accordion, under a header that switches the diff style and opens or
 * closes all. The given diffs are filtered and keyed by path, then each path gets its own memo, so
 * news of one file doesn't disturb the other entries. Which files are open is up to the host if it
 * passes a list, and otherwise kept here. A focused comment first opens its file, then is sought
 * frame by frame until it can be centred. One review state is shared by all entries.
 */
import {
  createEffect,
  createMemo,
  createSignal,
  For,
  type JSX,
  on,
  onCleanup,
  Show,
  splitProps,
} from "solid-js";
import { sameList } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { Accordion } from "../../kit/accordion/accordion";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { mergedClasses } from "../../kit/classes";
import { Icon } from "../../kit/icons/icon";
import { RadioGroup } from "../../kit/radio-group/radio-group";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import type { CommentReference } from "../../state/comments/session";
import type { FileChange } from "../diffs/file-diff";
import type { DiffStyle } from "../file/worker-pools";
import { cloneSelectedLineRange, type SelectedLineRange } from "../lines/selected-lines";
import { changedLines, diff, isSameChange } from "./changed-files";
import type { ReviewOptions } from "./entry-diff";
import { ReviewEntry } from "./review-entry";
import { createReviewState } from "./review-state";
import "./session-review.css";

export interface SessionReviewProps extends ReviewOptions {
  /**
   * Taken unchecked: what doesn't pass the diff filter is left out silently.
   */
  diffs: readonly unknown[];
  /** Null for none. */
  title?: JSX.Element;
  /** In place of the list when nothing changed. */
  empty?: JSX.Element;
  onDiffStyleChange?: ((style: DiffStyle) => void) | undefined;
  /**
   * Once given, the host owns it and must apply what onOpenChange reports. An empty list counts as
   * given; only undefined leaves the state to the component.
   */
  open?: readonly string[] | undefined;
  onOpenChange?: ((paths: string[]) => void) | undefined;
  /** To be shown; the host is told null once it is. */
  focusedComment?: CommentReference | null | undefined;
  onFocusedCommentChange?: ((comment: null) => void) | undefined;
  scrollRef?: ((element: HTMLDivElement) => void) | undefined;
  onScroll?: ((event: Event) => void) | undefined;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
  classes?: { root?: string; header?: string; container?: string } | undefined;
}

/**
 * Counted in animation frames, about two seconds at 60 per second.
 */
const REVEAL_TRIES = 120;

/** What the agent changed, file by file, to be read and commented. */
export function SessionReview(props: SessionReviewProps) {
  const { t } = useI18n();
  const state = createReviewState();
  const [area, setArea] = createSignal<HTMLDivElement>();
  const [ownOpen, setOwnOpen] = createSignal<readonly string[]>([]);
  // Lines of the focused comment, passed only to the entry of their file until the comment is
  // drawn.
  const [revealed, setRevealed] = createSignal<{ file: string; lines: SelectedLineRange }>();

  // Of two changes with the same path the later one wins but keeps the earlier one's position: a,
  // b, a gives the second a, then b.
  const changes = createMemo(() => new Map(props.diffs.filter(diff).map((one) => [one.file, one])));
  /** Entries are known by their paths: news of one file leaves the others as they are. */
  const paths = createMemo(() => [...changes().keys()], [], { equals: sameList });
  const open = () => props.open ?? ownOpen();
  function changeOpen(next: string[]) {
    props.onOpenChange?.(next);
    if (!props.open) setOwnOpen(next);
  }

  /** The host also remembers files that are not in this list. */
  const isAnyOpen = () => paths().some((path) => open().includes(path));
  function toggleAll() {
    // Files without changed lines are left out, as there is nothing in them to open.
    const all = [...changes().values()].filter((change) => changedLines(change) > 0);
    changeOpen(isAnyOpen() ? [] : all.map(({ file }) => file));
  }

  // One handle serves the first step and each retry, so cancelling it stops the whole search, and
  // a new focus replaces the old one.
  let frame = 0;
  onCleanup(() => cancelAnimationFrame(frame));

  /** Its file is opened and drawn first, which takes some frames. */
  function centre({ file, id }: CommentReference, tries: number) {
    const scrolling = area();
    // Paths and ids may hold quotes or backslashes, which would break the selector if they weren't
    // escaped.
    const entry = scrolling?.querySelector(`[data-file="${CSS.escape(file)}"]`);
    const comment = entry?.querySelector(`[data-comment-id="${CSS.escape(id)}"]`);
    const isDrawn = comment && comment.getBoundingClientRect().height > 0;
    // If the comment isn't drawn at the first try, its entry is centred instead, which brings the
    // file near the view. Later tries leave the scroll place alone until the comment has height,
    // or the view would be pulled back in each frame.
    const target = isDrawn ? comment : tries === 0 ? entry : undefined;
    if (scrolling && target) {
      const place = target.getBoundingClientRect();
      const view = scrolling.getBoundingClientRect();
      // Moves by the distance between the two middles: a comment at 900 with height 40 in a view
      // at 100 with height 500 gives 900 + 20 - 100 - 250, so 570 further down. A negative result
      // scrolls up.
      scrolling.scrollTop += place.top + place.height / 2 - view.top - view.height / 2;
    }
    if (isDrawn) setRevealed(undefined);
    else if (tries < REVEAL_TRIES) {
      // The count ends the search for a comment that never appears, such as one that isn't in the
      // file's entry.
      frame = requestAnimationFrame(() => centre({ file, id }, tries + 1));
    }
  }

  createEffect(
    on(
      () => props.focusedComment,
      (focused) => {
        // The null that the host sets after being told runs this effect again. It must return
        // before the cancelling below, or it would stop the search that has just begun.
        if (!focused) return;
        const { file, id } = focused;
        // A comment that isn't in the list still gets its file opened, but no lines are selected
        // or revealed.
        const comment = props.comments?.find((one) => one.id === id && one.file === file);
        const view = state.viewOf(file);
        view.setOpened(id);
        if (comment) {
          // A copy, so that the selection and the comment's record don't share one object.
          view.setSelected(cloneSelectedLineRange(comment.selection));
          setRevealed({ file, lines: comment.selection });
        }
        // Added only if missing, so no path is held twice and the other files stay open.
        if (!open().includes(file)) changeOpen([...open(), file]);
        cancelAnimationFrame(frame);
        frame = requestAnimationFrame(() => {
          centre({ file, id }, 0);
          // Told after the first try, while the search may go on. With the prop back at null, the
          // same comment can be focused again.
          props.onFocusedCommentChange?.(null);
        });
      },
    ),
  );

  // The class props style this component's own frame, so entries get everything but those.
  // Splitting keeps the rest reactive, which destructuring wouldn't.
  const [, entryProps] = splitProps(props, ["class", "classList", "classes"]);
  const styles: readonly DiffStyle[] = ["unified", "split"];
  return (
    <div data-component="session-review" classList={mergedClasses(props)}>
      <div class={props.classes?.header} data-slot="session-review-header">
        <div data-slot="session-review-title">
          {props.title === undefined ? t("ui.sessionReview.title") : props.title}
        </div>
        <Show when={paths().length > 0}>
          <div data-slot="session-review-actions">
            <Show when={props.onDiffStyleChange}>
              {(onDiffStyleChange) => (
                <RadioGroup
                  size="small"
                  options={styles}
                  current={props.diffStyle ?? "unified"}
                  label={(style) => t(`ui.sessionReview.diffStyle.${style}`)}
                  onSelect={(style) => style && onDiffStyleChange()(style)}
                />
              )}
            </Show>
            <TolvoButton variant="ghost" size="small" onClick={toggleAll}>
              <Icon name="chevron-grabber-vertical" size="small" />
              {t(`ui.sessionReview.${isAnyOpen() ? "collapseAll" : "expandAll"}`)}
            </TolvoButton>
          </div>
        </Show>
      </div>
      <ScrollView
        class={props.classes?.root}
        data-slot="session-review-scroll"
        viewportRef={(element) => {
          setArea(element);
          props.scrollRef?.(element);
        }}
        onScroll={(event) => props.onScroll?.(event)}
      >
        <div data-slot="session-review-container" class={props.classes?.container}>
          <Show when={paths().length > 0} fallback={props.empty}>
            <Accordion
              multiple
              value={[...open()]}
              onChange={changeOpen}
              data-slot="session-review-list"
            >
              <For each={paths()}>
                {(path) => {
                  // A new object with the same content counts as the same change, so the entry
                  // isn't updated when the host merely sends its list again.
                  const change = createMemo<FileChange | undefined>(
                    () => changes().get(path),
                    undefined,
                    { equals: isSameChange },
                  );
                  // The map may no longer know the path, so the entry is drawn only while there is
                  // a change for it.
                  return (
                    <Show when={change()}>
                      {(known) => (
                        <ReviewEntry
                          change={known()}
                          review={entryProps}
                          state={state}
                          isExpanded={open().includes(path)}
                          area={area()}
                          revealedLines={revealed()?.file === path ? revealed()?.lines : undefined}
                        />
                      )}
                    </Show>
                  );
                }}
              </For>
            </Accordion>
          </Show>
        </div>
      </ScrollView>
    </div>
  );
}
