/*
 * Sums up a set of file diffs: a count with the total changes, then an accordion with one entry
 * per file. Long lists start folded, and two buttons share the signal that unfolds them. The
 * accordion reports which paths are open, and that list decides which entries build their diff at
 * all.
 */
import { createSignal, For, Show, Suspense } from "solid-js";
import type { FileDiff } from "../../../platform/agent-server/client";
import { useFileComponent } from "../../foundation/file-component";
import { useI18n } from "../../i18n/ui";
import { Accordion, StickyAccordionHeader } from "../../kit/accordion/accordion";
import { Icon } from "../../kit/icons/icon";
import { getDirectory, getFilename } from "../../sync/requests/path-names";
import { DiffChanges } from "../../viewers/diffs/diff-changes";
import { normalize } from "../../viewers/diffs/file-diff";
import "./diff-summary.css";

/** As many files are listed before the rest is folded away. */
const LISTED_FILES = 10;

/**
 * Draws the diff itself with the viewer component taken from context. Its own Suspense keeps the
 * wait for that viewer inside this box, so the rest of the summary stays visible.
 */
function FileChange(props: { diff: FileDiff }) {
  const File = useFileComponent();
  return (
    <div data-scrollable>
      <Suspense>
        <File mode="diff" fileDiff={normalize(props.diff).fileDiff} virtualize={false} />
      </Suspense>
    </div>
  );
}

/**
 * The path is the accordion value, so two diffs for the same path would open and close together.
 * The diff is mounted only while the entry is open, which spares normalizing and drawing the files
 * nobody looks at.
 */
function ChangedFile(props: { diff: FileDiff; isOpen: boolean }) {
  return (
    <Accordion.Item value={props.diff.file}>
      <StickyAccordionHeader>
        <Accordion.Trigger>
          <Show when={props.diff.file.includes("/")}>
            {/* A long directory loses its beginning, which is farther from the file. */}
            <span data-slot="diff-summary-directory">
              <bdi>{getDirectory(props.diff.file)}</bdi>
            </span>
          </Show>
          <span data-slot="diff-summary-name">{getFilename(props.diff.file)}</span>
          <DiffChanges changes={props.diff} />
          <Icon name="chevron-down" size="small" />
        </Accordion.Trigger>
      </StickyAccordionHeader>
      <Accordion.Content>
        <Show when={props.isOpen}>
          <FileChange diff={props.diff} />
        </Show>
      </Accordion.Content>
    </Accordion.Item>
  );
}

/** The files that a turn changed. */
export function DiffSummary(props: { diffs: readonly FileDiff[] }) {
  const i18n = useI18n();
  const [showsAll, setShowsAll] = createSignal(false);
  // Paths of the open files. The accordion hands over the complete new list on each change, so the
  // setter can serve directly as its handler.
  const [expanded, setExpanded] = createSignal<readonly string[]>([]);
  // How many files lie beyond the limit, whether or not they are shown now: 14 files give 4, and
  // 10 or fewer give 0. Because it ignores the unfolded state, the header button remains there to
  // fold the list again.
  const folded = () => Math.max(0, props.diffs.length - LISTED_FILES);
  const listed = () => (showsAll() ? props.diffs : props.diffs.slice(0, LISTED_FILES));
  // Only exactly one file takes the singular text; zero uses the plural one.
  const title = () =>
    i18n.t(`ui.sessionTurn.diffs.fileChanged.${props.diffs.length === 1 ? "one" : "other"}`, {
      count: props.diffs.length,
    });

  return (
    <div data-component="diff-summary" data-show-all={showsAll() ? "" : undefined}>
      <div data-slot="diff-summary-header">
        <span>{title()}</span>
        <DiffChanges changes={props.diffs} />
        <Show when={folded() > 0}>
          <button type="button" onClick={() => setShowsAll(!showsAll())}>
            {i18n.t(showsAll() ? "ui.sessionTurn.diffs.showLess" : "ui.sessionTurn.diffs.showAll")}
          </button>
        </Show>
      </div>
      <Accordion multiple value={[...expanded()]} onChange={setExpanded}>
        <For each={listed()}>
          {(diff) => <ChangedFile diff={diff} isOpen={expanded().includes(diff.file)} />}
        </For>
      </Accordion>
      <Show when={folded() > 0 && !showsAll()}>
        <button type="button" data-slot="diff-summary-more" onClick={() => setShowsAll(true)}>
          {i18n.t("ui.sessionTurn.diffs.more", { count: folded() })}
        </button>
      </Show>
    </div>
  );
}
