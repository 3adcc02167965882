/*
 * Draws the row of tabs over the side panel, with the review tab first, then the context tab while
 * it is open, then the listed tabs, which can be dragged. Choosing, closing and moving all go
 * through shown.tabs(), while the listed ids and their faces come in as props. Whenever the active
 * tab, the list or its size changes, the chosen tab is scrolled into view. The button at the end
 * opens a file or, once there is something to close, a menu.
 */
import { createEffect, For, type JSX, on, onCleanup, onMount, Show } from "solid-js";
import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { CutName } from "../../kit/cut-name/cut-name";
import { FileIcon } from "../../kit/icons/file-icon";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { DropdownMenu } from "../../kit/menu/menus";
import { fadeSideways } from "../../kit/scroll-fade";
import { DraggedPicture } from "../../kit/sorting/dragged-picture";
import { createSorting } from "../../kit/sorting/sorting";
import { Tabs } from "../../kit/tabs/tabs";
import { TooltipKeybind } from "../../kit/tooltip/tooltip";
import { createFileTabListSync } from "../../state/tabs/tab-strip";
import { SessionContextUsage } from "../../timeline/context/context-usage";
import { useSessionDesk } from "../desk";
import type { TabFace } from "./tab-face";

interface TabStripProps {
  /**
   * Ids in the order in which they are drawn; review and context are drawn apart from these.
   */
  readonly listed: readonly string[];
  readonly faceOf: (tab: string) => TabFace | undefined;
}

/** The tabs over the side panel: the work on the books, then what was opened. */
export function TabStrip(props: TabStripProps) {
  const { t } = useLanguage();
  const { shown, panelTabs, hidesAgentView } = useSessionDesk();
  const sorting = createSorting({
    axis: "x",
    ids: () => props.listed,
    // The target's place is looked up among all tabs and not in the listed ids: the two lists need
    // not match, so an index from one could point at another tab in the other.
    onMove: (tab, over) => shown.tabs().move(tab, shown.tabs().all().indexOf(over)),
  });
  // Set by the ref below while the elements are made, which is before the onMount callbacks read
  // it.
  let list!: HTMLDivElement;
  onMount(() => onCleanup(createFileTabListSync(list, panelTabs.contextOpen)));

  const showChosen = () =>
    list.querySelector("[data-selected]")?.scrollIntoView({ inline: "nearest" });
  createEffect(
    on([panelTabs.activeTab, () => props.listed], () => {
      // Waits for the next frame, when the tab just added or chosen is in the page and marked as
      // selected. If another change comes first, the cleanup cancels this frame, so quick changes
      // end in one scroll.
      const frame = requestAnimationFrame(showChosen);
      onCleanup(() => cancelAnimationFrame(frame));
    }),
  );
  // Tabs that come back with their session are there before the page shows them.
  onMount(() => {
    // An observer reports once when it starts and again when the list's size changes, such as from
    // no width to its real one.
    const sizes = new ResizeObserver(showChosen);
    sizes.observe(list);
    onCleanup(() => sizes.disconnect());
  });

  const files = () => shown.info()?.summary?.files ?? 0;
  // The review tab can't be closed, so it alone leaves the strip counted as empty.
  const hasClosable = () => panelTabs.contextOpen() || props.listed.length > 0;

  return (
    <div data-slot="session-strip">
      <Tabs.List
        data-tolvo-session-tabs-empty={hasClosable() ? undefined : "true"}
        onFocusIn={focusShownTab}
      >
        <PanelTab tab="review">
          <span>{t("session.tab.review")}</span>
          <Show when={hidesAgentView()}>
            <span data-slot="tab-news" role="img" aria-label={t("session.tab.news")} />
          </Show>
          <Show when={files()}>
            <span data-slot="tab-count">{files()}</span>
          </Show>
        </PanelTab>
        <div
          data-slot="session-tabs"
          // Tabs are reached by arrows. A browser also stops at what scrolls, and would not get past it.
          tabIndex={-1}
          ref={(element) => {
            list = element;
            fadeSideways(element);
            sorting.list(element);
          }}
        >
          <Show when={panelTabs.contextOpen()}>
            <PanelTab tab="context" isClosable>
              <SessionContextUsage variant="indicator" />
              <span>{t("session.tab.context")}</span>
            </PanelTab>
          </Show>
          <For each={props.listed}>
            {(tab) => (
              <PanelTab tab={tab} isClosable keys={sorting.keys}>
                <TabVisual face={props.faceOf(tab)} />
              </PanelTab>
            )}
          </For>
        </div>
      </Tabs.List>
      <StripActions hasClosable={hasClosable()} />
      <DraggedPicture sorting={sorting}>
        {(tab) => (
          <div data-component="tabs" data-tolvo-tabs="session-top">
            <div data-slot="tabs-trigger-wrapper">
              <div data-slot="tabs-trigger" data-selected="">
                <TabVisual face={props.faceOf(tab)} />
              </div>
            </div>
          </div>
        )}
      </DraggedPicture>
    </div>
  );
}

/** The keyboard comes back to the tab that is shown: another may have opened while it was away. */
function focusShownTab(event: FocusEvent & { currentTarget: HTMLElement; target: Element }) {
  const { currentTarget: list, target, relatedTarget } = event;
  // Focus that moves within the strip is left alone; otherwise the arrow keys could never get away
  // from the shown tab. It also ends the second event, which the focus call below sets off.
  if (relatedTarget instanceof Node && list.contains(relatedTarget)) return;
  // A press of the mouse gives a tab focus without :focus-visible, so pressing another tab isn't
  // turned back to the shown one.
  if (!target.matches("[role=tab]:focus-visible:not([data-selected])")) return;
  list.querySelector<HTMLElement>("[role=tab][data-selected]")?.focus();
}

interface PanelTabProps {
  /**
   * Either "review", "context" or the id of a listed tab; it is also the value by which Tabs tells
   * the triggers apart.
   */
  readonly tab: string;
  /**
   * Gives the tab its close button and lets a middle click close it.
   */
  readonly isClosable?: boolean;
  /** By which it is moved. */
  readonly keys?: string;
  readonly children: JSX.Element;
}

/** Chosen by the user alone: the control kit would also choose while tabs come and go. */
function PanelTab(props: PanelTabProps) {
  const { shown } = useSessionDesk();
  const choose = () => shown.tabs().setActive(props.tab);
  const close = () => shown.tabs().close(props.tab);
  return (
    <Tabs.Trigger
      value={props.tab}
      aria-keyshortcuts={props.keys}
      onClick={choose}
      onKeyDown={(event) => {
        // Only these two keys choose; an arrow key that passes here leaves the active tab as it
        // is.
        if (event.key === "Enter" || event.key === " ") choose();
      }}
      onMiddleClick={props.isClosable ? close : undefined}
      closeButton={props.isClosable && <CloseButton onClick={close} />}
    >
      {props.children}
    </Tabs.Trigger>
  );
}

/**
 * Kept out of the Tab key's way, as the tabs themselves are walked by arrows; the tooltip tells
 * the key binding of tab.close instead.
 */
function CloseButton(props: { onClick: () => void }) {
  const { t } = useLanguage();
  const command = useCommand();
  return (
    <TooltipKeybind
      title={t("common.closeTab")}
      keybind={command.keybind("tab.close")}
      placement="bottom"
      gutter={10}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label={t("common.closeTab")}
        onClick={() => props.onClick()}
      >
        <OutlineIcon name="x" />
      </button>
    </TooltipKeybind>
  );
}

/** A tab's picture and name. */
function TabVisual(props: { face: TabFace | undefined }) {
  // A face has either an icon or a file, so at most one of these two accessors gives a value. With
  // an icon, the name is drawn by the fallback of the second Show; without a face, that fallback
  // is an empty span.
  const icon = () => (props.face && "icon" in props.face ? props.face.icon : undefined);
  const file = () =>
    props.face && "file" in props.face ? { path: props.face.file, type: "file" } : undefined;
  return (
    <>
      <Show when={icon()}>{(name) => <OutlineIcon name={name()} />}</Show>
      <Show when={file()} fallback={<span title={props.face?.label}>{props.face?.label}</span>}>
        {(node) => (
          <>
            <span data-slot="tab-file-icon">
              <FileIcon node={node()} />
              <FileIcon node={node()} mono />
            </span>
            <CutName>{props.face?.label ?? ""}</CutName>
          </>
        )}
      </Show>
    </>
  );
}

/** The button at the strip's end, whichever it is: one takes the other's place, and its focus. */
const ACTIONS = "session-tabs-actions";

/**
 * With nothing to close, opening a file is the only action left, so a plain button does it without
 * a menu. Both forms call the same searchFiles and bear the same id.
 */
function StripActions(props: { hasClosable: boolean }) {
  const { t } = useLanguage();
  const command = useCommand();
  const { shown, searchFiles } = useSessionDesk();

  function closeAll() {
    // Empties the list and then the choice, so that the active tab doesn't go on naming one that
    // is gone.
    shown.tabs().setAll([]);
    shown.tabs().setActive(undefined);
  }

  return (
    <Show
      when={props.hasClosable}
      fallback={
        <TooltipKeybind
          title={t("command.file.open")}
          keybind={command.keybind("file.open")}
          placement="bottom"
          class="session-tabs-actions"
        >
          <TolvoIconButton
            icon="plus"
            id={ACTIONS}
            aria-label={t("command.file.open")}
            onClick={searchFiles}
          />
        </TooltipKeybind>
      }
    >
      <DropdownMenu placement="bottom-end" gutter={4}>
        <DropdownMenu.Trigger
          as={TolvoIconButton}
          icon="ellipsis"
          id={ACTIONS}
          class="session-tabs-actions"
          aria-label={t("common.moreOptions")}
        />
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <DropdownMenu.Item onSelect={searchFiles}>
              <DropdownMenu.ItemLabel>{t("command.file.open")}</DropdownMenu.ItemLabel>
              <span class="tolvo-canon-menu-end">{command.keybind("file.open")}</span>
            </DropdownMenu.Item>
            <DropdownMenu.Item onSelect={closeAll}>{t("command.tab.closeAll")}</DropdownMenu.Item>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </Show>
  );
}
