/*
 * Shows a text file in a side panel tab and ties the viewer to the comments on its lines, to the
 * scroll position kept in the session and to the find shortcut. The contents come from
 * createShownFile and reach the viewer as a string, with the selection and annotations of the
 * comments' controller beside them. The scroll keeper follows the ScrollView around the viewer. A
 * visited tab stays mounted while another one is active, so the key listener and the restoring of
 * the position first ask whether this tab is shown.
 */
import { createEffect, on, onCleanup, Show } from "solid-js";
import { useFileComponent } from "../../foundation/file-component";
import { useLanguage } from "../../foundation/language/context";
import { PlaceState } from "../../kit/place-state/place-state";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import { showToast } from "../../kit/toast/toast";
import { useFile } from "../../state/files/context";
import { createShownFile } from "../../state/files/shown-file";
import { sampledChecksum } from "../../viewers/file/cache-key";
import type { FindHandle } from "../../viewers/find/file-find";
import { ShownFile } from "../../viewers/shown-file";
import { useSessionDesk } from "../desk";
import { createFileComments } from "./file-comments";
import { createScrollKeeper } from "./scroll-keeper";

/** A text file. What one says about its lines goes to the agent with the next prompt. */
export function FileTab(props: { tab: string; path: string }) {
  const file = useFile();
  const Viewer = useFileComponent();
  const { t } = useLanguage();
  const { panelTabs } = useSessionDesk();
  const shown = createShownFile(() => props.path);
  const { content } = shown;
  const text = () => content()?.content ?? "";
  const isShown = () => panelTabs.activeFileTab() === props.tab;
  const { controller, selection, commented, revealed, goOn } = createFileComments(
    props.path,
    text,
    isShown,
  );
  // While lines are revealed, the keeper's restore returns without moving, so that the stored
  // position doesn't pull the reader away from them.
  const keeper = createScrollKeeper(
    () => props.tab,
    () => revealed() !== undefined,
  );

  // Showing the tab, the arrival of its contents and readiness of the file state can come in
  // different orders. The handler takes no value from file.ready, which serves as a trigger alone.
  createEffect(
    on([isShown, content, file.ready], ([shown, read]) => {
      // Triggers that follow each other within a frame end in one restore, as restoreSoon cancels
      // the frame that is still pending.
      if (shown && read) keeper.restoreSoon();
    }),
  );

  // Null until the viewer registers its handle. The key handler reads it at the moment of the
  // press, so a handle that comes later is found too.
  let find: FindHandle | null = null;
  const onKeyDown = (event: KeyboardEvent) => {
    const isFind = event.key.toLowerCase() === "f" && (event.ctrlKey || event.metaKey);
    // Each mounted text tab listens on the window. A hidden one has to return before
    // preventDefault, or it would take the shortcut from the tab in view.
    if (!isFind || event.altKey || event.shiftKey || !isShown()) return;
    event.preventDefault();
    event.stopPropagation();
    find?.focus();
  };
  // Capturing on the window comes before the handlers further down the page. Removal needs the
  // same true, or the listener would outlive the tab.
  window.addEventListener("keydown", onKeyDown, true);
  onCleanup(() => window.removeEventListener("keydown", onKeyDown, true));

  return (
    <ShownFile
      path={props.path}
      file={shown}
      text={() => (
        <ScrollView
          viewportRef={keeper.setViewport}
          onScroll={keeper.onScroll}
          onWheel={goOn}
          onPointerDown={goOn}
          onKeyDown={goOn}
        >
          <Viewer
            mode="text"
            file={{ name: props.path, contents: text(), cacheKey: sampledChecksum(text()) }}
            enableLineSelection
            enableGutterUtility
            selectedLines={selection()}
            commentedLines={commented()}
            revealedLines={revealed()}
            annotations={controller.annotations()}
            renderAnnotation={controller.renderAnnotation}
            renderHoverUtility={controller.renderHoverUtility}
            onLineSelected={controller.onLineSelected}
            onLineSelectionEnd={controller.onLineSelectionEnd}
            onLineNumberSelectionEnd={controller.onLineNumberSelectionEnd}
            onRendered={keeper.restoreSoon}
            search={{
              register: (handle) => {
                find = handle;
              },
            }}
            media={{
              mode: "auto",
              path: props.path,
              current: content(),
              onLoad: keeper.restoreSoon,
              onError: ({ kind }) => {
                // Failures of other kinds end here without a toast.
                if (kind !== "svg") return;
                showToast({ variant: "error", title: t("toast.file.loadFailed.title") });
              },
            }}
          />
        </ScrollView>
      )}
    >
      <Show
        when={shown.state()?.error}
        fallback={<PlaceState state="waiting" message={`${t("common.loading")}...`} />}
      >
        {(error) => <PlaceState state="failed" message={error()} />}
      </Show>
    </ShownFile>
  );
}
