/*
 * Shows one changed file of a review as an accordion item whose diff is drawn only when needed.
 * The header gives path, kind of change and counts; the body exists while the item is expanded.
 * Within the body, a large diff first waits for a click, then an observer mounts the diff as it
 * comes near the view and drops it as it leaves, unless the file is focused or in use. A
 * placeholder of the last known height stands in for the diff, so that the page doesn't jump.
 */
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { Accordion, StickyAccordionHeader } from "../../kit/accordion/accordion";
import { IconButton } from "../../kit/button/icon-button";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { FileIcon } from "../../kit/icons/file-icon";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { DiffChanges } from "../diffs/diff-changes";
import {
  changedLines,
  changeKind,
  diffId,
  isTooLarge,
  MAX_DIFF_CHANGED_LINES,
} from "./changed-files";
import { EntryDiff, type EntryDiffProps } from "./entry-diff";

/**
 * Without `area` the browser's viewport takes its place as the frame in which nearness is
 * measured.
 */
interface ReviewEntryProps extends EntryDiffProps {
  isExpanded: boolean;
  /** What scrolls. */
  area: HTMLElement | undefined;
}

/** Diffs are drawn this far beyond the view. */
const REVIEW_MOUNT_MARGIN = 300;
/**
 * In pixels, for a diff that hasn't been measured yet.
 */
const PLACEHOLDER_HEIGHT = 160;

export function ReviewEntry(props: ReviewEntryProps) {
  const path = () => props.change.file;
  // With 0 additions and 0 deletions the entry is still listed, but its item is disabled, has no
  // chevron and gets no body.
  const canRender = () => changedLines(props.change) > 0;
  // Collapsing removes the body along with its observer and measured height; a large diff that was
  // asked for is remembered in `state` instead.
  return (
    <div
      id={diffId(path())}
      data-slot="session-review-accordion-item"
      data-file={path()}
      data-selected={props.review.focusedFile === path() ? "" : undefined}
    >
      {/* Without changed lines there is nothing to open. */}
      <Accordion.Item value={path()} disabled={!canRender()}>
        <EntryHeader {...props} canRender={canRender()} />
        <Accordion.Content>
          <Show when={props.isExpanded && canRender()}>
            <div data-slot="session-review-accordion-content">
              <EntryBody {...props} />
            </div>
          </Show>
        </Accordion.Content>
      </Accordion.Item>
    </div>
  );
}

function EntryHeader(props: ReviewEntryProps & { canRender: boolean }) {
  const { t } = useI18n();
  const path = () => props.change.file;
  // `src/a/b.ts` gives `src/a/`. Without a slash, -1 + 1 = 0 leaves an empty folder, and the whole
  // path is the name.
  const folder = () => path().slice(0, path().lastIndexOf("/") + 1);
  const kind = () => changeKind(props.change);
  // Files ending in `.db` get no button for opening them, though their entry can still be
  // expanded.
  const canOpen = () => props.canRender && !path().endsWith(".db");
  // The marks U+202A and U+202C around the folder keep its parts in left-to-right order whatever
  // direction the style sets. The counts appear beside `added` or where there is no word; for
  // `removed` and `modified` the word stands alone.
  return (
    <StickyAccordionHeader class="review-entry-header">
      {/* Under all that is drawn here, so that the button beside the name is no part of it. */}
      <Accordion.Trigger class="review-entry-trigger" aria-label={path()} />
      <FileIcon node={{ path: path(), type: "file" }} />
      <span class="review-entry-name" title={path()}>
        <Show when={folder()}>
          <span class="review-entry-folder">{`\u202a${folder()}\u202c`}</span>
        </Show>
        <span class="review-entry-file">{path().slice(folder().length)}</span>
      </span>
      <Show when={canOpen() && props.review.onViewFile}>
        {(onViewFile) => (
          <Tooltip value={t("ui.sessionReview.openFile")} placement="top" class="review-entry-open">
            <IconButton
              icon="open-file"
              variant="ghost"
              size="small"
              aria-label={t("ui.sessionReview.openFile")}
              onClick={() => onViewFile()(path())}
            />
          </Tooltip>
        )}
      </Show>
      <span class="review-entry-summary">
        <Show when={kind()}>{(word) => <span>{t(`ui.sessionReview.change.${word()}`)}</span>}</Show>
        <Show when={kind() === "added" || kind() === undefined}>
          <DiffChanges changes={props.change} />
        </Show>
      </span>
      <Show when={props.canRender}>
        <OutlineIcon name={props.isExpanded ? "chevron-down" : "chevron-right"} size={14} />
      </Show>
    </StickyAccordionHeader>
  );
}

function EntryBody(props: ReviewEntryProps) {
  const { t, locale } = useI18n();
  const [area, setArea] = createSignal<HTMLElement>();
  const [isNear, setIsNear] = createSignal(false);
  const [height, setHeight] = createSignal(PLACEHOLDER_HEIGHT);
  const [isDrawn, setIsDrawn] = createSignal(false);
  const path = () => props.change.file;
  // The request to draw a large diff is kept by path in the shared state, so it survives
  // collapsing and scrolling.
  const isHeldBack = () => isTooLarge(props.change) && !props.state.isForced(path());
  // A focused file, or one in use, stays mounted out of view: unmounting would take away what the
  // user is working on.
  const isPinned = () => props.review.focusedFile === path() || props.state.isInUse(path());
  const isMounted = () => isNear() || isPinned();

  // Runs again when the wrapper or the scrolling area changes. The signals read inside the
  // observer's callback aren't tracked, so scrolling doesn't rebuild the observer.
  createEffect(() => {
    const element = area();
    if (!element) return;
    // Grows the area by 300 pixels above and below and by nothing at the sides, so drawing starts
    // before the diff scrolls into view.
    const margin = { root: props.area ?? null, rootMargin: `${REVIEW_MOUNT_MARGIN}px 0px` };
    const observer = new IntersectionObserver((entries) => {
      // Several changes may arrive in one call, oldest first; the last one tells how things stand
      // now.
      const isVisible = entries.at(-1)?.isIntersecting ?? false;
      // The text below stays where it is when the diff gives way to its placeholder.
      if (!isVisible && isMounted()) setHeight(element.offsetHeight);
      // Has to follow the measuring: a false value can unmount the diff at once. One 900 pixels
      // high thus leaves a gap of 900, not of 160.
      setIsNear(isVisible);
    }, margin);
    observer.observe(element);
    // Belongs to this run of the effect, so the old observer is gone before a new one starts.
    onCleanup(() => observer.disconnect());
  });

  const figure = (count: number) => count.toLocaleString(locale());
  // The wrapper stays in place in both cases, which gives the observer a lasting element to watch.
  // The minimum height holds until the diff reports that it is drawn, and returns when it is
  // unmounted; in between the diff may be lower than its placeholder was.
  return (
    <div ref={setArea} data-slot="session-review-diff-wrapper">
      <Show
        when={!isHeldBack()}
        fallback={
          <div class="review-entry-large">
            <div>
              <div class="review-entry-large-title">{t("ui.sessionReview.largeDiff.title")}</div>
              <div>
                {t("ui.sessionReview.largeDiff.meta", {
                  limit: figure(MAX_DIFF_CHANGED_LINES),
                  current: figure(changedLines(props.change)),
                })}
              </div>
            </div>
            <TolvoButton size="small" onClick={() => props.state.force(path())}>
              {t("ui.sessionReview.largeDiff.renderAnyway")}
            </TolvoButton>
          </div>
        }
      >
        {/* A diff takes its time: without its room the ones below would come near and be drawn too. */}
        <div style={{ "min-height": isDrawn() ? undefined : `${height()}px` }}>
          <Show when={isMounted()}>
            <EntryDiff {...props} onDrawn={setIsDrawn} />
          </Show>
        </div>
      </Show>
    </div>
  );
}
